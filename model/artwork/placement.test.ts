/*
 * Checks image placement against worked numbers: the first fit, the drag of a corner and the move
 * to another board. `place` builds a placement from a short tuple and `numbers` flattens a result
 * back into one, so both sides of a table row read alike. Lengths are millimetres, angles degrees.
 */
import { expect, test } from 'vitest'
import { fitArtPlacement, placementAfterBoardResize, resizeArtwork, type ArtPlacement } from './placement.ts'

type Numbers = [x: number, y: number, width: number, height: number, rotation?: number]
const place = (...[centerXmm, centerYmm, widthMm, heightMm, rotationDeg = 0]: Numbers): ArtPlacement => ({
  centerXmm,
  centerYmm,
  widthMm,
  heightMm,
  rotationDeg,
})
/**
 * Relies on the key order of the placement: centre, size, rotation. `|| 0` turns a rounded -0 into
 * 0, as `toEqual` tells the two apart.
 */
const numbers = (placement: ArtPlacement) =>
  Object.values(placement).map((value) => Math.round(value * 1000) / 1000 || 0)

test.each<[string, Parameters<typeof fitArtPlacement>, Numbers]>([
  ['wide', [{ width: 200, height: 100 }, 80, 50], [40, 25, 76, 38, 0]],
  ['standing on its side', [{ width: 200, height: 100 }, 80, 50, 90], [40, 25, 46, 23, 90]],
  ['round and turned', [{ width: 200, height: 100 }, 80, 50, 45, 2, 'circle'], [40, 25, 32.527, 32.527, 45]],
])('fits an image that is %s', (_case, given, expected) => expect(numbers(fitArtPlacement(...given))).toEqual(expected))

const start = place(40, 25, 40, 20)
// In proportion, the free size of 60 by 15 is projected onto the old diagonal: (60 * 40 + 15 * 20)
// / (40² + 20²) = 1.35, hence 54 by 27. For the hair the 1 mm minimum wins over the 800 mm limit,
// so it grows tenfold to 4000.
test.each<[string, Parameters<typeof resizeArtwork>, Numbers]>([
  ['freely', [start, 80, 30, 1, 1, false], [50, 22.5, 60, 15, 0]],
  ['in proportion', [start, 80, 30, 1, 1, true], [47, 28.5, 54, 27, 0]],
  ['past the opposite corner, which stays', [start, 0, 0, 1, 1, false], [20.5, 15.5, 1, 1, 0]],
  ['on a turned image', [place(40, 25, 40, 20, 90), 20, 55, 1, 1, false], [35, 30, 50, 30, 90]],
  ['on a strip, not longer than 800 mm', [place(0, 0, 400, 1), 5000, 90, 1, 1, true], [200, 0.5, 800, 2, 0]],
  ['on a hair, not thinner than 1 mm', [place(0, 0, 400, 0.1), -200, 0, 1, 1, true], [1800, 0.45, 4000, 1, 0]],
])('drags a corner %s', (_case, given, expected) => expect(numbers(resizeArtwork(...given))).toEqual(expected))

// In the last row the half diagonal is 5 and the free radius 23, so the centre may lie 18 from the
// middle: 25 - 18 / √2 = 12.272.
test.each<[string, Parameters<typeof placementAfterBoardResize>, Numbers]>([
  ['half as wide', [start, 80, 50, 40, 50], [20, 25, 20, 10, 0]],
  ['no larger than its margins allow', [place(40, 25, 80, 40), 80, 50, 80, 50], [40, 25, 76, 38, 0]],
  ['back from the edge', [place(0, 0, 20, 10, 90), 80, 50, 80, 50], [7, 12, 20, 10, 90]],
  ['towards the middle of a round one', [place(10, 25, 6, 8), 50, 50, 50, 50, 'circle'], [10, 25, 6, 8, 0]],
  ['out of the corner of a round one', [place(5, 5, 6, 8), 50, 50, 50, 50, 'circle'], [12.272, 12.272, 6, 8, 0]],
])('takes the image along to a board: %s', (_case, given, expected) =>
  expect(numbers(placementAfterBoardResize(...given)!)).toEqual(expected),
)
