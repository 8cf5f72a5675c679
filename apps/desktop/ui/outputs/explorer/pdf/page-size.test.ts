import { expect, test } from 'vitest'
import { fitScale, pixelRatio, typedPage, zoomStep } from './page-size.ts'

const A4 = { width: 595, height: 842 }

test('a page fits by its width or as a whole, within limits', () => {
  const view = { width: 627, height: 453 }
  expect(fitScale(A4, view, 'width')).toBe(1)
  expect(fitScale(A4, view, 'page')).toBe(0.5)
  expect(fitScale({ width: 10, height: 10 }, view, 'width')).toBe(3)
  expect(fitScale({ width: 100_000, height: 10 }, view, 'width')).toBe(0.05)
})

test.each([
  [0.83, 1, 1.08],
  [0.3, -1, 0.25],
  [2.9, 1, 3],
] as const)('from %f a step of %i leads to %f', (from, direction, to) => expect(zoomStep(from, direction)).toBe(to))

test('no canvas grows beyond what browsers draw', () => {
  expect(pixelRatio(A4, 3)).toBe(2)
  expect(4000 ** 2 * pixelRatio({ width: 4000, height: 4000 }, 2) ** 2).toBeCloseTo(12_000_000)
  expect(10_000 * pixelRatio({ width: 10_000, height: 100 }, 1)).toBeCloseTo(8192)
})

test.each([
  ['3', 3],
  [' 1 ', 1],
  ['0', null],
  ['2.5', null],
  ['4', null],
  ['', null],
  ['two', null],
])('of three pages "%s" names %s', (text, page) => expect(typedPage(text, 3)).toBe(page))
