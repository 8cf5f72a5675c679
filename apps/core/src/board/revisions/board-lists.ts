/**
 * Everything that a board's text holds, as it stands there. Revisions have most of it in common, and finding that out is much
 * less work than reading it.
 */
export function boardLists(text: string): string[] {
  if (!/^\s*\(kicad_pcb\s/.test(text)) throw new Error('This file is not a KiCad board.')
  const [quote, backslash, open, close] = ['"', '\\', '(', ')'].map((mark) => mark.charCodeAt(0))
  const found: string[] = []
  let [depth, start, quoted] = [0, 0, false]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (quoted && code === backslash) at++
    else if (code === quote) quoted = !quoted
    else if (quoted) continue
    else if (code === open && ++depth === 2) start = at
    else if (code === close && depth-- === 2) found.push(text.slice(start, at + 1))
  }
  if (depth !== 0) throw new Error('Incomplete KiCad file.')
  return found
}
