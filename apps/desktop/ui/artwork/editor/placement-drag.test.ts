/*
 * Checks how a drag moves and turns an image, with the pointer taking hold at a fixed point and
 * the result compared with plain arithmetic.
 */
import { expect, test } from 'vitest'
import { draggedPlacement, type Grip } from './placement-drag.ts'

/**
 * The grip at (50, 25) lies level with the centre and right of it, at 0°, so the pointer's final
 * angle is the whole turn.
 */
const start = { centerXmm: 40, centerYmm: 25, widthMm: 40, heightMm: 20, rotationDeg: 350 }
const drag = (grip: Grip, to: { x: number; y: number }, snap = false) =>
  draggedPlacement({ grip, start, from: { x: 50, y: 25 } }, to, { lock: true, snap })

test('an image moves as far as the pointer, wherever it was taken hold of', () => {
  expect(drag('move', { x: 53, y: 21 })).toEqual({ ...start, centerXmm: 43, centerYmm: 21 })
})

// 0.1 rad is about 5.73°: 355.73° snaps to 360° and becomes 0.
test.each([
  ['freely', 40 + 10 * Math.cos(0.2), 25 + 10 * Math.sin(0.2), false, 350 + (0.2 * 180) / Math.PI - 360],
  ['in steps of 15°, of which the last is 0', 40 + 10 * Math.cos(0.1), 25 + 10 * Math.sin(0.1), true, 0],
  ['past the left side', 30, 25 - 0.001, true, 165],
])('an image turns %s', (_case, x, y, snap, degrees) => {
  expect(drag('rotate', { x, y }, snap).rotationDeg).toBeCloseTo(degrees, 6)
})
