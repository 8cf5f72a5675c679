/*
 * Checks the placing functions with plain numbers in a window of 1000 × 600, so no menu or label
 * has to be drawn.
 */
import { expect, test } from 'vitest'
import { anchoredMenuPlace, labelPlace, menuPlaceAt } from './popup.ts'

const window = { width: 1000, height: 600 }
const box = (left: number, top: number, width: number, height: number) => new DOMRect(left, top, width, height)

// At the lower edge, 596 + 20 + 16 is more than 600, so the label goes above: 560 - 20 - 8 = 532.
test.each([
  ['below its tool, centred', box(100, 50, 40, 36), { left: 80, top: 94 }],
  ['above a tool at the lower edge', box(100, 560, 40, 36), { left: 80, top: 532 }],
  ['inside the right edge', box(960, 50, 40, 36), { left: 912, top: 94 }],
])('a label stands %s', (_case, tool, place) => {
  expect(labelPlace(tool, { width: 80, height: 20 }, window)).toEqual(place)
})

test('a menu that is higher than the window starts at its top', () => {
  expect(menuPlaceAt(995, 300, { width: 200, height: 900 }, window)).toEqual({ left: 792, top: 8 })
})

// The low button has 488 free above and 58 below; the high one has 268 and 278, so its menu is cut
// to 278.
test.each([
  ['above a low button', box(700, 500, 100, 30), { left: 500, top: 194, maxHeight: 440 }],
  ['below a high one, scrolling', box(40, 280, 100, 30), { left: 8, top: 316, maxHeight: 278 }],
])('a menu of 300 × 300 opens %s', (_case, anchor, place) => {
  const limits = { reserve: 12, maxHeight: 440, align: 'end' } as const
  expect(anchoredMenuPlace(anchor, { width: 300, height: 300 }, window, limits)).toEqual(place)
})
