/*
 * Checks with tiny films on a board of 100 by 50 how old copper is, where the camera looks, and
 * how bounds, canvas and enlargement map onto each other. The films are built from bare vias, so
 * that the expected numbers can be worked out by hand.
 */
import type { CinemaShape, RouteFrame, RouteMeta } from '@orvenix/model/routing'
import { expect, test } from 'vitest'
import { type CinemaRun, emptyRun } from './cinema-run.ts'
import { recentShapeAges } from './frame-changes.ts'
import {
  activityBounds,
  computeBounds,
  computeTransform,
  enlarged,
  enlargedTransform,
  NOT_ENLARGED,
} from './run-bounds.ts'
import { toCanvas } from './run-drawing.ts'

const board = { x1: 0, y1: 0, x2: 100, y2: 50 }
const meta: RouteMeta = { kind: 'meta', runId: 'r', router: '', bounds: board, layers: [], unitsPerMm: 1 }
/**
 * One unit wide around its centre, and on no single layer, which the -1 says.
 */
const via = (id: number, x: number, y: number): CinemaShape => ({
  k: 'via',
  id,
  layer: -1,
  net: 0,
  pts: [x - 0.5, y - 0.5, x + 0.5, y + 0.5],
})
/**
 * Each argument is the copper of one whole frame, not what it adds.
 */
const run = (...frames: CinemaShape[][]): CinemaRun => ({
  ...emptyRun('r'),
  meta,
  frames: frames.map((shapes, seq): RouteFrame => ({
    kind: 'frame',
    runId: 'r',
    seq,
    event: { kind: 'attempt' },
    elapsedMs: 0,
    shapes,
  })),
})

test('the age of copper counts from when it has appeared last', () => {
  const [a, b, c] = [via(1, 0, 0), via(2, 1, 1), via(3, 2, 2)]
  // The second via comes, goes and comes back, so at cursor 3 its age is 0 and not 2. At cursor 4
  // the first via is gone, and it drops out although it appeared within the window.
  const film = run([a], [a, b], [a], [a, b, c], [b, c])
  const ages = (cursor: number) => [...recentShapeAges(film, cursor)].toSorted(([one], [other]) => one - other)
  expect(ages(0)).toEqual([[1, 0]])
  expect(ages(2)).toEqual([[1, 2]])
  expect(ages(3)).toEqual([
    [1, 3],
    [2, 0],
    [3, 0],
  ])
  expect(ages(4)).toEqual([
    [2, 1],
    [3, 1],
  ])
  expect(ages(-1)).toEqual([])
})

test('copper is new for seven frames', () => {
  // The via appears in frame 1. At cursor 7 it is six frames old, the last age that counts; at
  // cursor 8 it is seven.
  const film = run([], ...Array.from({ length: 8 }, () => [via(1, 0, 0)]))
  expect([7, 8].map((cursor) => recentShapeAges(film, cursor).size)).toEqual([1, 0])
})

test.each<[string, CinemaRun, number, object]>([
  ['nothing is laid', run([]), 0, board],
  ['there is no frame', run([via(1, 20, 20)]), 3, board],
  ['a via is laid', run([], [via(1, 40.7, 25)]), 1, { x1: 33, y1: 19, x2: 47, y2: 33 }],
  ['it lies at the edge', run([], [via(1, 99, 1)]), 1, { x1: 86, y1: 0, x2: 100, y2: 14 }],
  ['the copper reaches across the board', run([via(1, 1, 1), via(2, 99, 49)]), 0, board],
])('the camera when %s', (_case, film, cursor, seen) => {
  // For the via at 40.7 the middle goes to the nearest even number, 40, and the least view of 14
  // reaches from 33 to 47. At the edge the middle is 100, and the view is pushed back to 86 to
  // 100.
  expect(activityBounds(film, cursor, board)).toEqual(seen)
})

test('the camera shows both ends of the connection that is tried', () => {
  const film = run([], [])
  const event = { kind: 'attempt', airline: { from: { x: 10, y: 10 }, to: { x: 50, y: 14 } } } as const
  const trying = { ...film, frames: [{ ...film.frames[0]!, event }] }
  // The ends are 40 apart, which with a quarter more makes 50 around 30. The height of 4 would
  // make 5, so the least view of 14 applies.
  expect(activityBounds(trying, 0, board)).toEqual({ x1: 5, y1: 5, x2: 55, y2: 19 })
})

test('a board lies in the middle of the canvas, with y growing upwards', () => {
  // The scale is 2, the smaller of 200 / 100 and 200 / 50, so the board is 100 high and leaves 50
  // free above and below.
  const transform = computeTransform(board, 200, 200, 1)
  expect([toCanvas(transform, 0, 0), toCanvas(transform, 100, 50)]).toEqual([
    [0, 150],
    [200, 50],
  ])
})

test('without a word about the board its size follows from what lies there', () => {
  const unknown = { ...run([via(1, 5, 5)]), meta: null }
  expect(computeBounds(unknown)).toEqual({ x1: 4.5, y1: 4.5, x2: 5.5, y2: 5.5 })
  const line: CinemaShape = { k: 'trace', id: 1, layer: 0, net: 0, pts: [0, 0, 9, 0] }
  // A level trace has no height, and a box without an area gives no bounds.
  expect(computeBounds({ ...unknown, frames: [], statics: [line] })).toBeNull()
})

test('what lies between two fingers stays there, and the picture always covers the canvas', () => {
  const near = enlarged(NOT_ENLARGED, 4, { x: 0.5, y: 0.25 }, { x: 0.5, y: 0.25 })
  expect(near).toEqual({ factor: 4, x: -1.5, y: -0.75 })
  const transform = { scale: 2, ox: 10, oy: 90 }
  expect(enlargedTransform(transform, near, 200, 100)).toEqual({ scale: 8, ox: 40 - 300, oy: 360 - 75 })
  // The fingers would move the picture to 7.5, which uncovers the left edge, so x stops at 0. For
  // y nothing is in the way: 0.1 - 0.75.
  expect(enlarged(near, 1, { x: 0, y: 0 }, { x: 9, y: 0.1 })).toEqual({ factor: 4, x: 0, y: -0.65 })
  expect(enlarged(near, 0.1, { x: 0.5, y: 0.5 }, { x: 0.9, y: 0.9 })).toEqual({ factor: 1, x: 0, y: 0 })
})
