/*
 * Checks the arithmetic between board millimetres and canvas pixels: fitting, zooming about a
 * point and wheel steps.
 */
import { expect, test } from 'vitest'
import { fittedView, toBoard, toCanvas, wheelFactor, zoomedView } from './view.ts'

test('a frame is fitted into the middle, and a small one counts as 10 mm', () => {
  const view = fittedView({ minX: 50, minY: 20, maxX: 52, maxY: 22 }, { width: 400, height: 300 })
  // The 2 mm frame counts as 10 mm, so the height decides: (300 - 64) / 10 = 23.6, less than the
  // 33.6 across.
  expect(view.scale).toBeCloseTo(23.6)
  expect(toCanvas(view, [51, 21])).toEqual([200, 150])
})

test('zooming keeps what lies under the pointer, within its limits', () => {
  const view = { x: 10, y: -20, scale: 8 }
  const under = toBoard(view, [130, 70])
  const closer = zoomedView(view, 1.25, [130, 70])
  expect(closer.scale).toBe(10)
  expect(toBoard(closer, [130, 70]).map((value) => Number(value.toFixed(9)))).toEqual(under)
  expect([zoomedView(view, 100, [0, 0]).scale, zoomedView(view, 0.001, [0, 0]).scale]).toEqual([160, 0.05])
})

// The exponent is tested: three lines count 48 pixels, and -9000 is held at -200, giving 0.4.
test.each([
  ['100 pixels down', { deltaY: 100, deltaMode: 0 }, -0.2],
  ['3 lines up', { deltaY: -3, deltaMode: 1 }, 0.096],
  ['a whirl', { deltaY: -9000, deltaMode: 0 }, 0.4],
])('the wheel by %s', (_case, event, power) => expect(Math.log(wheelFactor(event))).toBeCloseTo(power))
