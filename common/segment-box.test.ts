/*
 * Checks segmentMeetsBox on five segments against one box.
 */
import { expect, test } from 'vitest'
import { segmentMeetsBox } from './segment-box.ts'

test.each([
  ['passes beside it', [0, 0], [10, 1], false],
  ['cuts off a corner', [0, 5], [5, 0], true],
  ['ends before it', [0, 3], [1.9, 3], false],
  ['touches an edge', [0, 4], [10, 4], true],
  ['is a point inside', [3, 3], [3, 3], true],
])('a line that %s', (_case, from, to, meets) => {
  expect(segmentMeetsBox(from, to, [2, 2], [4, 4])).toBe(meets)
  // A third coordinate from 0 to 9, in a box just as deep, must not change the answer.
  expect(segmentMeetsBox([...from, 0], [...to, 9], [2, 2, 0], [4, 4, 9])).toBe(meets)
})
