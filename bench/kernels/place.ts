import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { children, parse } from '@orvenix/common/kicad/tree'
import { placeParts } from '../../apps/core/src/board/pcb/file/place.ts'
import { referenceOf } from '../../apps/core/src/board/pcb/scene.ts'
import { staleCopper } from '../../apps/core/src/board/pcb/copper/stale-copper.ts'
import { revisionReader } from '../../apps/core/src/board/revisions/revision-reader.ts'
import { madeBoard } from '../boards.ts'
import { compare } from '../compare.ts'

const folder = join(import.meta.dirname, '../boards')
const boards = existsSync(folder)
  ? readdirSync(folder).map((name) => ({ name, text: readFileSync(join(folder, name), 'utf8') }))
  : [madeBoard()]

/** A part is moved: the board's new file, and what the part has left and touches now. */
export default async function placeOnBoards() {
  for (const { name, text } of boards) {
    const data = Buffer.from(text)
    const tree = parse(text)
    const references = children(tree, 'footprint').map(referenceOf)
    const reference = references.find((one) => one && references.indexOf(one) === references.lastIndexOf(one))
    if (!reference) continue
    const read = revisionReader()
    const json = JSON.stringify(tree)
    const placements = [{ reference, position: { x: 100, y: 100 }, rotation: 90 }]
    await compare(`Moving ${reference} of ${name}, ${(text.length / 1e6).toFixed(2)} M characters`, {
      floor: { 'JSON.parse of the same tree': () => JSON.parse(json) },
      ours: {
        'board/pcb/place': () => {
          const before = read(data)
          return staleCopper(before, read(placeParts(data, placements).data), [reference])
        },
      },
    })
  }
}
