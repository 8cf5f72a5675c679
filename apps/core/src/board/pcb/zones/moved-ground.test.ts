import { encloses, type Point } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { revisionReader } from '../../revisions/revision-reader.ts'
import { flatten } from '../../shapes.ts'
import { withMovedGround } from './moved-ground.ts'
import { placeParts } from '../file/place.ts'
import { designRules } from '../rules.ts'

const pad = (ref: string, net: string, x: number, y: number) =>
  `(footprint "Test:Pad" (layer "F.Cu") (at ${x} ${y}) (property "Reference" "${ref}" (at 0 0) (layer "F.SilkS"))
    (pad "1" smd rect (at 0 0) (size 2 2) (layers "F.Cu") (net "${net}")))`
const wall = (from: number, to: number) =>
  `(segment (start ${from} 10) (end ${to} 10) (width 0.5) (layer "F.Cu") (net "A"))`
const corners = (points: Point[]) => `(pts ${points.map(([x, y]) => `(xy ${x} ${y})`).join(' ')})`

/** Tracks cut the board in two, but for a gap in their middle that P1 shuts. Ground is filled above them, where its pad is. */
const board = ({
  mode = '',
  version = 20241229,
  lowest = 0,
} = {}) => `(kicad_pcb (version ${version}) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
  ${pad('P1', 'A', 10, 10)} ${pad('P2', 'GND', 3, 3)} ${wall(-1, 9)} ${wall(11, 21)}
  (zone (net "GND") (layer "F.Cu") (min_thickness 0.25) (filled_areas_thickness no) (connect_pads yes (clearance 0.2))
    (fill yes ${mode} (thermal_gap 0.5) (thermal_bridge_width 0.5))
    (polygon ${corners([
      [0, 0],
      [20, 0],
      [20, 20],
      [0, 20],
    ])})
    (filled_polygon (layer "F.Cu") ${corners([
      [0, lowest],
      [20, lowest],
      [20, 9.5],
      [11.2, 9.5],
      [11.2, 8.8],
      [8.8, 8.8],
      [8.8, 9.5],
      [0, 9.5],
    ])})))`

async function moveTo(x: number, y: number, kind?: Parameters<typeof board>[0]) {
  const read = revisionReader()
  const data = Buffer.from(board(kind))
  const before = read(data)
  const placed = placeParts(data, [{ reference: 'P1', position: { x, y }, rotation: 0 }]).data
  const scenes = { before, after: read(placed) }
  const ground = await withMovedGround(placed, scenes, ['P1'], designRules(before.root))
  const fills = read(ground.data).zones.flatMap((zone) => zone.fills)
  return { ...ground, isFilled: (place: Point) => fills.some(({ points }) => encloses(flatten(points), place)) }
}

test('ground gives way to a part, closes behind it, and flows on where the part has shut the way', async () => {
  const { isFilled, unfilled } = await moveTo(15, 5)
  const places: Point[] = [
    [15, 5],
    [16.1, 5],
    [16.4, 5],
    [10, 8.9],
    [10, 10],
    [2, 18],
    [2, 10],
  ]
  expect(places.map(isFilled)).toEqual([false, false, true, true, true, true, false])
  expect(unfilled).toEqual([])
})

test('hatched ground is hatched anew as a whole', async () => {
  const { isFilled, unfilled } = await moveTo(15, 5, { mode: '(mode hatch) (hatch_thickness 1) (hatch_gap 1)' })
  expect([isFilled([15, 5]), [0.5, 17.5].every((y) => isFilled([0.5, y])), unfilled]).toEqual([false, true, []])
})

test('ground of boards before KiCad 6 stays as it is, which is told', async () => {
  const { isFilled, unfilled } = await moveTo(15, 5, { version: 20171130 })
  expect([isFilled([15, 5]), isFilled([2, 18]), unfilled]).toEqual([true, false, ['GND']])
})

test('ground that ends farther from its edge than the rules ask for does so still where nothing has moved', async () => {
  const { isFilled } = await moveTo(10, 3.5, { lowest: 3 })
  const places: Point[] = [[10, 5], [2, 2], [18, 2]] // prettier-ignore
  expect(places.map(isFilled)).toEqual([true, false, false])
})
