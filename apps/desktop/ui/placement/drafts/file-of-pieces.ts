/** So many pieces are taken together: when one of them has changed, all are copied anew. */
const TOGETHER = 50

let last: { pieces: string[]; blob: Blob }[] = []

/**
 * A file of these pieces of text. The page stops for several frames while megabytes are copied into one, so what is as it was
 * in the last file is taken from there.
 */
export function fileOfPieces(pieces: readonly string[]): Blob {
  const next: typeof last = []
  for (let at = 0; at < pieces.length; at += TOGETHER) {
    const own = pieces.slice(at, at + TOGETHER)
    const known = last[next.length]
    const isKnown = known?.pieces.length === own.length && own.every((piece, index) => piece === known.pieces[index])
    next.push(isKnown ? known : { pieces: own, blob: new Blob(own) })
  }
  last = next
  return new Blob(next.map(({ blob }) => blob))
}
