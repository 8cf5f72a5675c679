import { expect, test } from 'vitest'
import {
  arc,
  boardOutline,
  bounds,
  circle,
  clip,
  edges,
  inside,
  overlap,
  type Point,
  polygonDistance,
  type Polygon,
  rect,
  piecesWithin,
} from './polygons.ts'

const sides = (polygon: Polygon): Point[][] => edges(polygon)
const square = (x: number, y: number, size = 1): Polygon => rect([x, y], [x + size, y + size])

test.each([
  ['identical squares', square(0, 0), square(0, 0), 0, true],
  ['one inside the other', square(0, 0, 4), square(1, 1), 0, true],
  ['a shared edge', square(0, 0), square(1, 0), 0, false],
  ['a shared edge that needs room', square(0, 0), square(1, 0), 0.1, true],
  ['a gap of exactly the clearance', square(0, 0), square(1.1, 0), 0.1, false],
  ['a cross without corners inside', rect([-3, -1], [3, 1]), rect([-1, -3], [1, 3]), 0, true],
  ['boxes that overlap, outlines that do not', circle([0, 0], 1), square(0.8, 0.8), 0, false],
])('%s', (_case, one, other, clearance, expected) => {
  expect([overlap(one, other, clearance), overlap(other, one, clearance)]).toEqual([expected, expected])
})

test('curves get as many points as they need', () => {
  expect([0.01, 1, 10, 100].map((radius) => circle([0, 0], radius).length)).toEqual([24, 24, 50, 158])
  expect(arc([10, 0], [0, 10], [-10, 0])).toHaveLength(26)
  expect(arc([0, 0], [1, 0], [2, 0])).toEqual([
    [0, 0],
    [1, 0],
    [2, 0],
  ])
})

test('an arc goes through its middle point, whichever way round', () => {
  for (const y of [1, -1]) {
    const points = arc([1, 0], [0, y], [-1, 0])
    expect(Math.max(...points.map((point) => point[1] * y))).toBeCloseTo(1)
    expect(Math.min(...points.map((point) => point[1] * y))).toBeCloseTo(0)
  }
})

test('a point on an edge is inside or outside as asked', () => {
  expect([inside([0.5, 0], square(0, 0)), inside([0.5, 0], square(0, 0), false)]).toEqual([true, false])
  expect([inside([0.5, 0.5], square(0, 0)), inside([2, 0.5], square(0, 0))]).toEqual([true, false])
})

test('distance and clipping', () => {
  expect(polygonDistance(square(0, 0), square(4, 5))).toBe(5)
  expect(clip(square(0, 0, 4), 0, 1, -1)).toEqual([
    [0, 0],
    [1, 0],
    [1, 4],
    [0, 4],
  ])
})

test.each<[string, Polygon]>([
  [
    'a comb',
    [
      [0, 0],
      [9, 0],
      [9, 5],
      [6, 5],
      [6, 2],
      [3, 2],
      [3, 5],
      [0, 5],
    ],
  ],
  [
    'a ring with a slit',
    [
      [0, 0],
      [9, 0],
      [9, 5],
      [6, 5],
      [6, 2],
      [3, 2],
      [3, 9],
      [6, 9],
      [6, 5],
      [9, 5],
      [9, 12],
      [0, 12],
    ],
  ],
])('%s that a box cuts through is in pieces, with nothing between them', (_what, polygon) => {
  const pieces = piecesWithin(polygon, { minX: -1, minY: 3, maxX: 10, maxY: 4 })
  expect(pieces.map((piece) => bounds([piece])).toSorted((a, b) => a.minX - b.minX)).toEqual([
    bounds([rect([0, 3], [3, 4])]),
    bounds([rect([6, 3], [9, 4])]),
  ])
  expect([
    piecesWithin(polygon, { minX: 0, minY: 0, maxX: 9, maxY: 12 }),
    piecesWithin(polygon, { minX: 4, minY: 3, maxX: 5, maxY: 4 }),
  ]).toEqual([[polygon], []])
})

test.each<[string, Point[][], { corners: number[]; open: number }]>([
  [
    'a gap that KiCad closes',
    [
      ...sides(square(0, 0, 9)).slice(1),
      [
        [0, 0.0099],
        [9, 0],
      ],
    ],
    { corners: [4], open: 0 },
  ],
  [
    'a gap that it leaves open',
    [
      ...sides(square(0, 0, 9)).slice(1),
      [
        [0, 0.0101],
        [9, 0],
      ],
    ],
    { corners: [], open: 2 },
  ],
  [
    'lines that are shorter than such gaps',
    sides([
      [4.004, 0],
      [4.008, 0],
      [4.012, 0],
      [9, 0],
      [9, 9],
      [0, 9],
      [0, 0],
      [4, 0],
    ]),
    { corners: [8], open: 0 },
  ],
  [
    'a cut-out within an open edge',
    [...sides(square(0, 0, 9)).slice(1), ...sides(square(4, 4))],
    { corners: [], open: 1 },
  ],
  [
    'a stray line on a closed board',
    [
      ...sides(square(0, 0, 9)),
      [
        [4, 4],
        [5, 5],
      ],
    ],
    { corners: [4], open: 1 },
  ],
])('the outline of a board: %s', (_case, lines, expected) => {
  const { loops, open } = boardOutline(lines)
  expect({ corners: loops.map(({ length }) => length), open }).toEqual(expected)
})
