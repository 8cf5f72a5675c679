/*
 * Checks that snapping and nudging give exact decimals on the 0.1 mm grid and on the fine one of
 * 0.01 mm.
 */
import { expect, test } from 'vitest'
import { nudgeNativePoint, snapNativePoint } from './native-point.ts'

test('points lie on a grid, without the dust of binary fractions', () => {
  expect(snapNativePoint({ x: 1.234, y: -0.05 }, false, { x: 0.03, y: 0 })).toEqual({ x: 1.23, y: 0 })
  // 1.005 * 100 comes out just below 100.5, so without rounding it first x would snap to 1.
  expect(snapNativePoint({ x: 1.005, y: -0.05 }, true)).toEqual({ x: 1.01, y: -0.05 })
  expect(nudgeNativePoint({ x: 0.2, y: 7 }, 'right')).toEqual({ x: 0.3, y: 7 })
  expect(nudgeNativePoint({ x: 0.2, y: 7 }, 'up', true)).toEqual({ x: 0.2, y: 6.99 })
})
