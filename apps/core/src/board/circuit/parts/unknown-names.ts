import type { AskedPart } from '../asked.ts'
import { findParts, type LibraryEntry, libraryNote, withOwn } from './find-parts.ts'
import type { FootprintLibrary } from './footprint-library.ts'
import { KINDS } from './own-symbols.ts'
import type { SymbolLibrary } from './symbol-library.ts'

/**
 * Refuses symbols and footprints that nobody knows: all at once, each with the nearest that there are. Parts that are `drawn` have
 * a footprint already; for others counts the one that their symbol names.
 */
export async function refuseUnknownNames(
  parts: AskedPart[],
  drawn: ReadonlySet<string>,
  symbols: SymbolLibrary,
  footprints: FootprintLibrary,
  entries: () => Promise<LibraryEntry[]>,
): Promise<void> {
  const wrong: { ref: string; kind: LibraryEntry['kind']; id: string }[] = []
  for (const { ref, symbol, footprint: asked } of parts) {
    const found = symbol && !KINDS[symbol.toLowerCase()] ? await symbols.find(symbol) : undefined
    if (symbol && !KINDS[symbol.toLowerCase()] && !found) wrong.push({ ref, kind: 'symbol', id: symbol })
    const footprint = asked ?? (drawn.has(ref) ? undefined : found?.footprint)
    if (footprint && !(await footprints.find(footprint))) wrong.push({ ref, kind: 'footprint', id: footprint })
  }
  if (wrong.length === 0) return
  const known = await entries()
  const all = withOwn(known)
  const sentences = wrong.map(({ ref, kind, id }) => {
    const own = all.filter((entry) => entry.kind === kind)
    const nearest = [...new Set([...beginningLike(id, own), ...findParts(own, id)])].slice(0, 3)
    const others = nearest.length > 0 ? `Nearest: ${nearest.map((entry) => entry.id).join(', ')}.` : 'None is like it.'
    const way = kind === 'symbol' && nearest.length === 0 ? ' Leave it out to have a plain box with the pins.' : ''
    return `${ref}: there is no ${kind} ${id}. ${others}${way}`
  })
  throw new Error([...sentences, libraryNote(known)].filter(Boolean).join('\n'))
}

/** Names that differ only towards their end, where sizes stand: the nearest first. */
function beginningLike(id: string, entries: LibraryEntry[]): LibraryEntry[] {
  const sameIn = (entry: LibraryEntry) => {
    let length = 0
    while (length < id.length && entry.id[length] === id[length]) length++
    return length
  }
  return entries.filter((entry) => sameIn(entry) > id.length * 0.7).toSorted((a, b) => sameIn(b) - sameIn(a))
}
