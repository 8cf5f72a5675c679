import { partFromNode } from '@orvenix/common/kicad/footprint'
import { children, parse, serialize } from '@orvenix/common/kicad/tree'
import { boards, enlarge } from '../boards.ts'
import { compare, type Peers } from '../compare.ts'

/** KiCad texts as trees, and back. */
export default async function readBoards(peers: Peers) {
  const files = (await boards()).toSorted((a, b) => a.text.length - b.text.length)
  const largest = files.at(-1)!
  const huge = { name: `${largest.name}, repeated`, text: enlarge(largest.text, 20_000_000) }
  for (const { name, text } of [...files, huge]) {
    const json = JSON.stringify(parse(text))
    await compare(`Reading ${name}, ${(text.length / 1e6).toFixed(2)} M characters`, {
      floor: { 'JSON.parse of the same tree': () => JSON.parse(json) },
      ours: { 'common/kicad/tree': () => parse(text) },
      peers: peers['readers']?.(text),
      rounds: text.length > 10_000_000 ? 5 : 7,
    })
  }
  const tree = parse(largest.text)
  const json = JSON.stringify(tree)
  await compare(`Reading the parts of ${largest.name}, with pads and outlines`, {
    floor: { 'JSON.parse of the tree': () => JSON.parse(json) },
    ours: { 'common/kicad/footprint': () => children(parse(largest.text), 'footprint').map(partFromNode) },
  })
  await compare(`Writing ${largest.name}`, {
    floor: { 'JSON.stringify of the same tree': () => JSON.stringify(tree) },
    // Text put together from pieces is copied into one only when somebody reads it.
    ours: { 'common/kicad/tree': () => serialize(tree).charCodeAt(0) },
  })
}
