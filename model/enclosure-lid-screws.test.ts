/*
 * Checks where the four lugs of a screwed lid may stand, how large the case becomes with them, and
 * which places are chosen. The candidates are the basis: footprints, print limits and the choice
 * among places are all worked out from them, so their order matters. The last test covers sizes
 * worked out without candidates, from the lugs' diameter and the print area.
 */
import { expect, test } from 'vitest'
import {
  chooseLidScrews,
  enclosureFitsSizeLimit,
  enclosureHardwareDimensions,
  enclosureInteriorLimits,
  fitsEnclosureSizeLimit,
  lidScrewCandidates,
  lidScrewFootprint,
} from './enclosure-lid-screws.ts'

const closure = {
  kind: 'screws' as const,
  screwDiameter: 3,
  screwLength: 12,
  pilotDiameter: 2.5,
  clearanceDiameter: 3.4,
  bossDiameter: 8,
}
const inside = (width: number, depth: number) => ({
  space: { x: 0, y: 0, width, depth, height: 20, wall: 2, floor: 2, lid: 2, clearance: 1 },
  closure,
})
/**
 * Offsets are sums of fractions, so they are compared to six decimals.
 */
const rounded = (points: number[][]) => points.map((point) => point.map((value) => Math.round(value * 1e6) / 1e6))

test('lugs stand on two opposite walls, from the corners to the middle', () => {
  const sets = lidScrewCandidates(inside(60, 40)).map(rounded)
  expect(sets).toHaveLength(18)
  // Centres lie 2 + 4 - 0.8 = 5.2 outside the inner walls. Along the depth of 40 the offset grows
  // from 5 to 15 in eight steps, along the width of 60 from 5 to 25. Sets 0 to 8 are on the left
  // and right, 9 to 17 on the front and back.
  expect([0, 8, 9, 17].map((index) => sets[index])).toEqual([
    [
      [-5.2, 5],
      [-5.2, 35],
      [65.2, 5],
      [65.2, 35],
    ],
    [
      [-5.2, 15],
      [-5.2, 25],
      [65.2, 15],
      [65.2, 25],
    ],
    [
      [5, -5.2],
      [55, -5.2],
      [5, 45.2],
      [55, 45.2],
    ],
    [
      [25, -5.2],
      [35, -5.2],
      [25, 45.2],
      [35, 45.2],
    ],
  ])
  const sizes = [0, 9].map((index) => lidScrewFootprint(inside(60, 40), lidScrewCandidates(inside(60, 40))[index]!))
  expect(sizes).toMatchObject([
    { minX: expect.closeTo(-9.2), width: expect.closeTo(78.4), depth: 44 },
    { width: 64, depth: expect.closeTo(58.4) },
  ])
})

test('a case that is too small for lugs never fits, nor does one that is too large to print', () => {
  // Two lugs need a wall of 2 * 8 + 4 = 20, so a depth of 19 leaves only the nine sets along the
  // width.
  expect(lidScrewCandidates(inside(60, 19))).toHaveLength(9)
  expect([inside(60, 19), inside(19, 19)].map(enclosureFitsSizeLimit)).toEqual([true, false])
  // The lugs fit beside the longer walls only.
  const limits = [
    { width: 64, depth: 59 },
    { width: 64, depth: 58 },
  ]
  expect(limits.map((layoutLimit) => enclosureFitsSizeLimit({ ...inside(60, 40), layoutLimit }))).toEqual([true, false])
  const sizes = [100.000005, 100.0001].map((width) => ({ width, depth: 80 }))
  expect(sizes.map((size) => fitsEnclosureSizeLimit({ layoutLimit: { width: 100, depth: 80 } }, size))).toEqual([
    true,
    false,
  ])
})

test('lugs go where they are least in the way, but not out of what can be printed', () => {
  const port = { x: -4, y: 2, z: 5, width: 4, depth: 6, height: 5 }
  const design = inside(60, 40)
  const free = chooseLidScrews(design, [port])
  expect(free.conflicts).toBe(0)
  // The port ends at y 8. At offset 11.25 the lug still begins at 7.25; at 12.5 it begins at 8.5
  // and is clear.
  expect(rounded(free.points)[0]).toEqual([-5.2, 12.5])
  const whole = { ...port, depth: 36 }
  expect(rounded(chooseLidScrews(design, [whole]).points)[0]).toEqual([5, -5.2])
  // Lugs at the front and back make the case 58.4 deep, too much for 50. Every set left has two
  // conflicts, and the first of equals is kept.
  const printable = chooseLidScrews({ ...design, layoutLimit: { width: 100, depth: 50 } }, [whole])
  expect(printable.conflicts).toBe(2)
  expect(rounded(printable.points)[0]).toEqual([-5.2, 5])
  // The lid's top is at 2 + 20 + 2 = 24, so this box only touches it and counts for nothing.
  expect(chooseLidScrews(design, [{ ...whole, z: 24, height: 10 }]).points).toEqual(lidScrewCandidates(design)[0])
  expect(chooseLidScrews(inside(19, 19), [])).toEqual({ points: [], conflicts: Infinity })
})

test('proposes sizes with room for lugs, and those that fill the print area', () => {
  // The first pair gives a wall the bare 20, the second 2 * 8 + 2 + 9.8 = 27.8 to fit the opening
  // between the lugs.
  expect(enclosureHardwareDimensions(inside(60, 40), 30, 12, 9.8)).toEqual([
    [30, 20],
    [30, 12],
    [30, expect.closeTo(27.8)],
    [30, 12],
  ])
  const limited = { ...inside(60, 40), layoutLimit: { width: 100, depth: 80 } }
  // Walls take 4 from each side of the print area, and lugs another 2 * 7.2 = 14.4 from one of
  // them.
  expect(rounded(enclosureInteriorLimits(limited))).toEqual([
    [81.6, 76],
    [96, 61.6],
  ])
  expect(enclosureInteriorLimits({ ...limited, closure: { ...closure, kind: 'lift-off' } })).toEqual([[96, 76]])
})
