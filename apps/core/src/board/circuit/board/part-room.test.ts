/*
 * Checks the room that footprints take, from small ones written out as text: the extent of their
 * drawings and pads, when two boxes meet, and which boxes stand for a courtyard.
 */
import { parse } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { courtyard, extent, meet } from './part-room.ts'

test('a round body takes room on all sides, not only where its pads are', () => {
  const buzzer = parse(`(footprint "Buzzer" (layer "F.Cu") (fp_circle (center 3 0) (end 9 0) (layer "F.Fab"))
    (pad "1" thru_hole circle (at 0 0) (size 2 2) (drill 1) (layers "*.Cu")))`)
  // The radius is 6 around x = 3, which gives -3 to 9 across and -6 to 6 down.
  expect(extent(buzzer, '.Fab', '.Cu')).toEqual([-3, -6, 9, 6])
})

test('pads that are turned reach as far as they are long', () => {
  const plug = parse(`(footprint "SMA" (layer "F.Cu") (at 9 9 90)
    (pad "1" smd rect (at 0 0 180) (size 1.5 5) (layers "F.Cu")))`)
  // Pad angles include the footprint's: 180 less 90 leaves a quarter turn, so the 5 mm lie across.
  expect(extent(plug, '.Cu').map((far) => Math.round(far * 100) / 100)).toEqual([-2.5, -0.75, 2.5, 0.75])
})

test('parts may touch, and no more', () => {
  // An overlap of 0.05 is more than the 0.004 that still counts as touching.
  const beside = (left: number) => meet([0, 0, 1, 1], [left, 0, 3, 1])
  expect([beside(0.95), beside(1)]).toEqual([true, false])
})

test('between the rows of pins of an old chip without a courtyard stands its body, but not in a frame', () => {
  const pins = [0, 2, 4].flatMap((x, pin) =>
    [0, 8].map((y) => `(pad "${pin}-${y}" thru_hole rect (at ${x} ${y}) (size 1 1) (drill 0.6) (layers "*.Cu"))`),
  )
  const chip = parse(
    `(footprint "DIP" (layer "F.Cu") (fp_line (start -1 -1) (end 5 9) (layer "F.SilkS")) ${pins.join(' ')})`,
  )
  expect(courtyard(chip)).toEqual([[-1, -1, 5, 9]])
  // The drawn frame takes 6 by 10, so 60, which is over the limit of 50.
  expect(courtyard(chip, 50).length).toBeGreaterThan(1)
})

test('a courtyard with a small gap takes room all the same', () => {
  const holder = parse(`(footprint "Holder" (layer "F.Cu") (fp_line (start -5 0) (end 5 0) (layer "F.CrtYd"))
    (fp_arc (start -5 0.01) (mid 0 5) (end 5 0.01) (layer "F.CrtYd")) (fp_circle (center 0 2) (end 1 2) (layer "F.Fab")))`)
  // The body alone would give only -1 to 1 across; the open courtyard's lines widen it.
  expect(courtyard(holder)[0]!.map(Math.round)).toEqual([-5, 0, 5, 5])
})
