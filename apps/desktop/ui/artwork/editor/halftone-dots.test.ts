/*
 * Pins the outcome of the halftone formula: the number of dots, the reach of the columns and the
 * extremes of the radius.
 */
import { expect, test } from 'vitest'
import { HALFTONE_DOTS } from './halftone-dots.ts'

test('the halftone keeps the points of the grid that lie within its circle', () => {
  const columns = HALFTONE_DOTS.map(({ x }) => x)
  const radii = HALFTONE_DOTS.map(({ radius }) => radius)
  expect(HALFTONE_DOTS).toHaveLength(69)
  expect([Math.min(...columns), Math.max(...columns)]).toEqual([52, 108])
  // The largest dots are at x = 66, with 2.9 − 3/18 ≈ 2.733, the smallest at x = 108, with 2.9 −
  // 39/18 ≈ 0.733.
  expect(Math.max(...radii)).toBeCloseTo(2.733, 3)
  expect(Math.min(...radii)).toBeCloseTo(0.733, 3)
})
