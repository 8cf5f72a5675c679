/*
 * Compares small boards before and after a change and checks the sentences that come of it. Each
 * test draws the same board twice with one thing different, a place, an angle or the outline, and
 * takes the rules from the later one.
 */
import { expect, test } from 'vitest'
import { designRules } from '../../pcb/rules.ts'
import { readBoard } from '../../pcb/scene.ts'
import { newTroubles, troublesAround } from './new-troubles.ts'

/**
 * The courtyard reaches 1 mm from the middle and the pad 0.5, so two such parts 1.1 mm apart
 * overlap by 0.9 and leave 0.1 between their copper.
 */
const part = (ref: string, x: number) =>
  `(footprint "Pad" (layer "F.Cu") (at ${x} 5) (property "Reference" "${ref}") (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net "${ref}"))
    (fp_rect (start -1 -1) (end 1 1) (layer "F.CrtYd") (stroke (width 0.05)) (fill no)))`
/**
 * R3 and R4 are too near to each other in every board drawn here, so they must never be named.
 */
const board = (x: number) =>
  readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (5 "F.CrtYd" user))
    ${part('R1', x)} ${part('R2', 10)} ${part('R3', 30)} ${part('R4', 31.1)})`)

test('what has become worse around a moved part is named, and nothing that was so before', async () => {
  const now = board(8.9)
  const troubles = (x: number) => troublesAround(['R1'], board(x), now, designRules(now.root))
  expect(await troubles(5)).toEqual(['R1 covers R2 now.', 'Copper too near to other copper now: R1 and R2.'])
  expect(await troubles(8.9)).toEqual([])
})

test('a part that lies on another one is named, also where an old design has no courtyards', async () => {
  // The pads lie 3 mm left and right of the middle, so R1 fits between them without touching
  // copper. Only the comparison of boxes finds it.
  const chip = [7, 13].map((x) => `(pad "${x}" smd rect (at ${x - 10} 0) (size 0.5 4) (layers "F.Cu"))`)
  const drawn = (x: number) =>
    readBoard(`(kicad_pcb (version 20171130) (layers (0 F.Cu signal) (31 B.Cu signal))
    (module "Chip" (layer F.Cu) (at 10 5) (fp_text reference U1 (at 0 0) (layer F.SilkS)) ${chip.join(' ')})
    (module "Pad" (layer F.Cu) (at ${x} 5) (fp_text reference R1 (at 0 0) (layer F.SilkS)) (pad 1 smd rect (at 0 0) (size 1 1) (layers F.Cu))))`)
  const now = drawn(10)
  expect(await troublesAround(['R1'], drawn(20), now, designRules(now.root))).toEqual(['U1 covers R1 now.'])
})

test('what has lost its edge is named, connectors first, but not what needs none', async () => {
  const sized = (height: number) =>
    readBoard(`(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (5 "F.CrtYd" user) (25 "Edge.Cuts" user))
    (gr_rect (start 0 0) (end 40 ${height}) (stroke (width 0.1) (type solid)) (fill no) (layer "Edge.Cuts"))
    ${part('C1', 5)} ${part('SW1', 15)} ${part('J1', 25)})`)
  // The parts end at y = 6: 0.5 mm from the lower edge before, 6 mm now, and 4 mm from the upper
  // one. C1 is left out as a capacitor, and J1 goes before SW1 as a connector.
  const now = sized(12)
  expect(await newTroubles(sized(6.5), now, designRules(now.root))).toEqual(['No longer at the edge: J1, SW1.'])
})

test('parts that lay on each other before are no news when one of them is turned', async () => {
  const drawn = (angle: number) =>
    readBoard(`(kicad_pcb (version 20171130) (layers (0 F.Cu signal) (31 B.Cu signal))
    (module "Plate" (layer F.Cu) (at 10 5) (fp_text reference A1 (at 0 0) (layer F.SilkS)) (pad "" smd rect (at 0 0) (size 4 4) (layers F.Mask)))
    (module "Plate" (layer F.Cu) (at 10 5 ${angle}) (fp_text reference A2 (at 0 0) (layer F.SilkS)) (pad "" smd rect (at 0 0 ${angle}) (size 3.5 3.5) (layers F.Mask))))`)
  // Turned by 45 degrees, the plate of 3.5 mm has a box of about 4.95, larger than the other's 4.
  // The pair changes its order, yet has to count as known.
  const now = drawn(45)
  expect(await troublesAround(['A2'], drawn(0), now, designRules(now.root))).toEqual([])
})
