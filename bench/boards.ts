const prepared = import.meta.glob<string>('./boards/*', { query: '?url', import: 'default', eager: true })

/** KiCad's demo boards when prepare.js has fetched them, otherwise one made here. */
export async function boards(): Promise<{ name: string; text: string }[]> {
  const files = Object.entries(prepared).map(async ([path, url]) => ({
    name: path.replace('./boards/', ''),
    text: await (await fetch(url)).text(),
  }))
  return files.length > 0 ? Promise.all(files) : [madeBoard()]
}

export const madeBoard = () => ({ name: 'a board made for this', text: makeBoard(4_000) })

function makeBoard(parts: number): string {
  const pads = Array.from(
    { length: 16 },
    (_, pad) =>
      `    (pad "${pad + 1}" smd roundrect (at ${pad * 0.5} 1.65) (size 0.3 1.2) (layers "F.Cu" "F.Paste" "F.Mask") (net ${pad} "/BUS${pad}"))\n`,
  ).join('')
  const footprints = Array.from(
    { length: parts },
    (_, part) =>
      `  (footprint "Package_SO:TSSOP-16" (layer "F.Cu") (at ${part % 200} ${part / 200})\n    (property "Reference" "U${part}" (at 0 -3.45) (layer "F.SilkS"))\n${pads}  )\n`,
  )
  return `(kicad_pcb (version 20240108) (generator "pcbnew")\n${footprints.join('')})\n`
}

/** The same board with its items repeated until the text has about this many characters. */
export function enlarge(board: string, characters: number): string {
  const firstItem = board.indexOf('(', 1)
  const items = board.slice(firstItem, board.lastIndexOf(')'))
  return `${board.slice(0, firstItem)}${items.repeat(Math.round(characters / items.length))})`
}
