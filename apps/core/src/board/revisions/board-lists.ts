const [QUOTE, BACKSLASH, OPEN, CLOSE] = ['"', '\\', '(', ')'].map((mark) => mark.charCodeAt(0))
/** Of a list, with the bracket before it. */
const LONGEST_NAME = 16

/**
 * Everything that a board's file holds, as it stands there. Revisions have most of it in common, and finding that out is much
 * less work than reading it. With `wanted`, only lists that begin like this are given: the text of the others is never made.
 */
export function boardLists(data: Buffer, wanted?: RegExp): string[] {
  if (!/^\s*\(kicad_pcb\s/.test(data.toString('utf8', 0, 64))) throw new Error('This file is not a KiCad board.')
  const found: string[] = []
  let [depth, start] = [0, 0]
  for (let at = 0; at < data.length; at++) {
    const code = data[at]
    if (code === QUOTE) at = endOfQuote(data, at)
    else if (code === OPEN && ++depth === 2) start = at
    else if (code === CLOSE && depth-- === 2) {
      const isWanted = !wanted || wanted.test(data.toString('latin1', start, start + LONGEST_NAME))
      if (isWanted) found.push(data.toString('utf8', start, at + 1))
    }
  }
  if (depth !== 0) throw new Error('Incomplete KiCad file.')
  return found
}

function endOfQuote(data: Buffer, start: number): number {
  let at = start + 1
  while (at < data.length && data[at] !== QUOTE) at += data[at] === BACKSLASH ? 2 : 1
  return at
}
