import { expect, test } from 'vitest'
import { paleBoardSvg } from '../draw/board-svg.ts'
import { placeParts } from '../pcb/file/place.ts'
import { readBoard } from '../pcb/scene.ts'
import { revisionReader } from './revision-reader.ts'

const part = (ref: string, value: string, text = 'a') =>
  `(footprint "R" (layer F.Cu) (at 10 10) (property Reference ${ref}) (property Value ${value})
    (fp_text user "${text}" (at 0 2) (layer F.SilkS) (effects (font (size 1 1) (thickness 0.1))))
    (pad 1 smd rect (at 0 0) (size 1 1) (layers F.Cu)))`
const board = (about: string, ...lists: string[]) =>
  `(kicad_pcb (version 20240108) (layers (0 F.Cu signal) (2 B.Cu signal) (5 F.SilkS user)) ${about} ${lists.join(' ')})`

const quoting = part('R2', '2k', '${R1:VALUE} ${NOTE}')
const note = (text: string) => `(property NOTE "${text}")`
const track = '(segment (start 0 0) (end 5 0) (width 0.2) (layer F.Cu))'

test('a revision is drawn as if it were read alone, whatever it has in common with the one before', () => {
  const reader = revisionReader()
  const read = (text: string) => reader(Buffer.from(text))
  const revisions = [
    board(note('a'), part('R1', '1k'), quoting, track),
    board(note('a'), part('R1', '4k7'), quoting),
    board(note('b'), track, part('R1', '4k7'), quoting, part('R3', '1k')),
  ]
  for (const text of revisions) expect(paleBoardSvg(read(text))).toBe(paleBoardSvg(readBoard(text)))
  expect(() => read(board('', track).slice(0, -1))).toThrow('Incomplete KiCad file.')
})

test('a board whose parts move one after another stays what its file says', () => {
  const reader = revisionReader()
  let data: Buffer = Buffer.from(board(note('a'), part('R1', '1k'), quoting, track, part('R3', '1k')))
  for (const [reference, x] of [['R1', 20] as const, ['R3', 30] as const, ['R1', 40] as const]) {
    reader(data)
    data = placeParts(data, [{ reference, position: { x, y: 10 }, rotation: 90 }]).data
    expect(paleBoardSvg(reader(data))).toBe(paleBoardSvg(readBoard(data.toString())))
  }
  expect(reader(data).parts.map(({ ref, x, angle }) => [ref, x, angle])).toEqual([
    ['R1', 40, 90],
    ['R2', 10, 0],
    ['R3', 30, 90],
  ])
})
