import type { Point } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { boardCopper } from '../copper/copper.ts'
import { readBoard } from '../scene.ts'
import { lacksGap, thermalPads, thermalSpokes } from './thermals.ts'

test('a pad of which only a part is in view gets no spokes between its own', () => {
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
    (footprint "F" (layer "F.Cu") (at 10 10) (pad 1 smd circle (at 0 0) (size 2 2) (layers "F.Cu") (net "GND")))
    (zone (net "GND") (layer "F.Cu") (polygon (pts (xy 0 0) (xy 20 0) (xy 20 20) (xy 0 20)))))`)
  const pads = thermalPads(scene.zones[0]!, boardCopper(scene))
  const isBelowRight = ([x, y]: Point) => x > 9.9 && y > 9.9
  const count = (isHidden: (place: Point) => boolean) => thermalSpokes(pads, isBelowRight, () => true, isHidden).length
  // One to the corner, and to both sides of it where nothing else can be there.
  expect(count(() => false)).toBe(3)
  expect(count((place) => !isBelowRight(place))).toBe(1)
})

test('pads that face each other are joined, but not closer than their spokes are long, nor on a larger one that covers them', () => {
  const never = () => false
  const count = (more: string, distance = 1.6) => {
    const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal))
      (footprint "F" (layer "F.Cu") (at 10 10) (pad 1 thru_hole rect (at 0 0) (size 1 1) (layers "*.Cu") (net "GND"))
        (pad 1 thru_hole rect (at ${distance} 0) (size 1 1) (layers "*.Cu") (net "GND")) ${more})
      (zone (net "GND") (layer "F.Cu") (polygon (pts (xy 0 0) (xy 20 0) (xy 20 20) (xy 0 20)))))`)
    const pads = thermalPads(scene.zones[0]!, boardCopper(scene))
    return thermalSpokes(pads, never, () => true, never).length
  }
  expect([1.6, 1.15, 1.1].map((distance) => count('', distance))).toEqual([2, 2, 0])
  expect(count('(pad 1 smd rect (at 0 0) (size 8 8) (layers "F.Cu") (net "GND"))')).toBe(0)
})

test('the spokes of a pad in a shape of its own reach over the gap around that, not around its anchor', () => {
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal))
    (footprint "F" (layer "F.Cu") (at 10 10) (pad 1 smd custom (at 0 0) (size 0.5 0.5) (layers "F.Cu") (net "GND")
      (options (anchor rect)) (primitives (gr_poly (pts (xy -2 -1) (xy 2 -1) (xy 2 1) (xy -2 1))))))
    (zone (net "GND") (layer "F.Cu") (fill (thermal_gap 0.5)) (polygon (pts (xy 0 0) (xy 20 0) (xy 20 20) (xy 0 20)))))`)
  const pads = thermalPads(scene.zones[0]!, boardCopper(scene))
  const isBeyondGap = ([x, y]: Point) => Math.abs(x - 10) > 2.5 || Math.abs(y - 10) > 1.5
  expect(
    thermalSpokes(
      pads,
      isBeyondGap,
      () => true,
      () => false,
    ).length,
  ).toBe(4)
})

test.each([
  ['without any gap around it', 1, 0],
  ['though a damaged file makes it thousands of kilometres wide', 1e10, 0.4],
])('a pad may lie in an area %s', (_how, width, gap) => {
  const scene = readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal))
    (footprint "F" (layer "F.Cu") (at 10 10) (pad 1 smd rect (at 0 0) (size ${width} 2) (layers "F.Cu") (net "GND")))
    (zone (net "GND") (layer "F.Cu") (fill (thermal_gap ${gap})) (polygon (pts (xy 0 0) (xy 20 0) (xy 20 20) (xy 0 20)))))`)
  const isBesidePad = ([x, y]: Point) => Math.abs(x - 10) > width / 2 || Math.abs(y - 10) > 1 + gap
  const pads = thermalPads(scene.zones[0]!, boardCopper(scene))
  expect(pads.map((pad) => lacksGap(pad, isBesidePad))).toEqual([false])
})
