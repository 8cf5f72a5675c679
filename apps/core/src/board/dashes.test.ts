import { expect, test } from 'vitest'
import { readBoard } from './pcb/scene.ts'

const drawn = (shape: string, type: string, layer = 'F.SilkS') =>
  readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (5 "F.SilkS" user) (25 "Edge.Cuts" user))
    (${shape} (stroke (width 0.2) (type ${type})) (layer "${layer}")))`).drawings.map(({ points }) =>
    points.map((point) => point.map((value) => Number(value.toFixed(2))).join(' ')),
  )

test.each<[type: string, starts: string[], end: string]>([
  ['solid', ['10 0'], '20 0'],
  ['dash', ['10 0', '13 0', '16 0', '19 0'], '20 0'],
  ['dash_dot', ['10 0', '13 0', '13.84 0', '16.84 0', '17.68 0'], '19.88 0'],
])('draws a line as KiCad plots it: %s', (type, starts, end) => {
  const dashes = drawn('gr_line (start 10 0) (end 20 0)', type)
  expect([dashes.map(([start]) => start), dashes.at(-1)?.at(-1)]).toEqual([starts, end])
})

test('begins the dashes anew on each side, and leaves the edge of the board whole', () => {
  const rectangle = 'gr_rect (start 0 0) (end 2 1)'
  expect(drawn(rectangle, 'dash').map((dash) => dash.at(-1))).toEqual(['2 0', '2 1', '0 1', '0 0'])
  expect(drawn(rectangle, 'dash', 'Edge.Cuts')).toHaveLength(1)
})

test('a hair has no dashes that anybody could see or count', () => {
  const [start, end] = ['(start 0 0)', '(end 100 0)']
  const { drawings } = readBoard(`(kicad_pcb (version 20241229) (layers (5 "F.SilkS" user))
    (gr_line ${start} ${end} (stroke (width 0.000001) (type dash)) (layer "F.SilkS")))`)
  expect(drawings.map(({ points }) => points)).toEqual([
    [
      [0, 0],
      [100, 0],
    ],
  ])
})

test('thousands of hairs fill no memory either', () => {
  const hair = '(gr_line (start 0 0) (end 100 0) (stroke (width 0.02) (type dot)) (layer "F.SilkS"))'
  const { drawings } = readBoard(`(kicad_pcb (layers (5 "F.SilkS" user)) ${hair.repeat(2000)})`)
  expect(drawings.length).toBeLessThan(250_000)
})
