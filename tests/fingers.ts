import { expect } from 'vitest'
import { cdp } from 'vitest/browser'

/** Two fingers touch the page one after the other, on both sides of a place, and move as far apart as told. */
export async function spreadFingers({ x, y }: { x: number; y: number }, apart: number, then: number): Promise<void> {
  const { left, top } = window.frameElement!.getBoundingClientRect()
  const places = (distance: number) =>
    [-1, 1].map((side, id) => ({ id, x: left + x + (side * distance) / 2, y: top + y }))
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: ReturnType<typeof places>) =>
    cdp().send('Input.dispatchTouchEvent', { type, touchPoints })
  await touch('touchStart', places(apart).slice(0, 1))
  await touch('touchStart', places(apart))
  await touch('touchMove', places((apart + then) / 2))
  await touch('touchMove', places(then))
  await touch('touchEnd', [])
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
  const { scale } = window.parent.visualViewport!
  await cdp().send('Emulation.resetPageScaleFactor') // or later tests could not reach what lies outside
  expect(scale, 'two fingers enlarge the whole page').toBe(1)
}
