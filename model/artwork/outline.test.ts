/*
 * Checks the geometry of the three board shapes: their width at a height, what clipping keeps of a
 * mark, the chain of edge lines and the copper fill. Coordinates start at the top left, with y
 * growing downwards.
 */
import { expect, test } from 'vitest'
import type { ArtLine, ArtPrimitive } from './artwork.ts'
import { chordAt, clipToOutline, filledBoardRect, outlinePrimitives } from './outline.ts'

const rounded = { outline: 'rounded', widthMm: 80, heightMm: 50, minFeatureMm: 0.2 } as const
const circle = { outline: 'circle', widthMm: 50, heightMm: 50, minFeatureMm: 0.2 } as const
const rectangle = { ...rounded, outline: 'rectangle' } as const

// A rounded board has a corner radius of 0.08 * 50 = 4, so at y 2 the inset is 4 - sqrt(16 - 4) =
// 0.5359. On the circle at y 1, sqrt(25² - 24²) = 7 to each side of 25 gives 18 to 32.
test.each([
  [rounded, 0, [4, 76]],
  [rounded, 2, [0.5359, 79.4641]],
  [rounded, 46, [0, 80]],
  [rounded, 48, [0.5359, 79.4641]],
  [circle, 0, [25, 25]],
  [circle, 1, [18, 32]],
  [circle, 25, [0, 50]],
  [rectangle, -1e-10, [0, 80]],
  [rectangle, -1e-8, undefined],
])('%o reaches from side to side at %d mm', (board, y, chord) =>
  expect(chordAt(y, board)?.map((x) => Math.round(x * 1e4) / 1e4)).toEqual(chord),
)

const line = (x1: number, y1: number, x2: number, y2: number): ArtLine => ({ kind: 'line', x1, y1, x2, y2, w: 2 })
// An empty object stands for a mark kept as it is, null for one left out.
test.each<[string, ArtPrimitive, object | null]>([
  ['a dot in the middle', { kind: 'circle', x: 25, y: 25, d: 50 }, null],
  ['a dot whose square fits', { kind: 'circle', x: 25, y: 25, d: 35 }, {}],
  ['a bar at the top', { kind: 'rect', x: 0, y: 1, w: 50, h: 1 }, { x: 18, w: 14 }],
  ['a bar that hardly touches the board', { kind: 'rect', x: 0, y: 1, w: 18.1, h: 1 }, null],
  ['a bar that begins above the board', { kind: 'rect', x: 20, y: -1, w: 10, h: 5 }, null],
  ['a line from right to left, with its round ends', line(60, 2, 10, 2), { x1: 19, x2: 31 }],
  ['a slanting line', line(20, 20, 30, 30), {}],
  ['a slanting line that leaves the board', line(20, 20, 48, 48), null],
])('a round board keeps of %s what fits', (_case, mark, kept) => {
  expect(clipToOutline([mark], circle)).toEqual(kept ? [{ ...mark, ...kept }] : [])
  expect(clipToOutline([mark], rectangle)).toEqual([mark])
})

test.each([
  [rectangle, 4, [0, 0]],
  [circle, 72, [50, 25]],
  [rounded, 36, [76, 0]],
])('the edge of %o is closed and runs clockwise', (board, count, first) => {
  const chain = outlinePrimitives(board)
  expect(chain).toHaveLength(count)
  expect([chain[0]!.x1, chain[0]!.y1]).toEqual(first)
  for (const [index, { x1, y1 }] of chain.entries()) {
    const { x2, y2 } = chain.at(index - 1)!
    expect([x2, y2]).toEqual([x1, y1])
  }
  // With y pointing down, this sum is positive for a clockwise chain. The polygons only come near
  // the true curves, so a precision of -1 allows them to differ by up to 5 mm².
  const area = chain.reduce((sum, { x1, y1, x2, y2 }) => sum + (x1 * y2 - x2 * y1) / 2, 0)
  const corners = board === rounded ? 4 ** 2 * (4 - Math.PI) : 0
  expect(area).toBeCloseTo(board === circle ? Math.PI * 25 ** 2 : 4000 - corners, board === rectangle ? 9 : -1)
})

test('copper fills a rounded board to its corners', () => {
  expect(filledBoardRect(rounded)).toEqual({ kind: 'rect', x: 0, y: 0, w: 80, h: 50 })
  expect(filledBoardRect(circle)).toEqual({ kind: 'circle', x: 25, y: 25, d: 50 })
})
