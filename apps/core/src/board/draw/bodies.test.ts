/*
 * Checks how footprints are judged as fitted, how large their bodies become and which holes take
 * wires. Each case writes a small footprint as KiCad text and sends it through readBoard, so the
 * reader is exercised along with the functions under test. Positions and sizes are in millimetres.
 */
import { bounds } from '@orvenix/common/polygons'
import { expect, test } from 'vitest'
import { wirePads } from '../pcb/pads.ts'
import { type BoardPart, readBoard } from '../pcb/scene.ts'
import { isFitted, partBody } from './bodies.ts'

const LAYERS = '(layers (0 "F.Cu" signal) (2 "B.Cu" signal) (13 "F.Paste" user) (35 "F.Fab" user))'

/**
 * Wraps the items in a front-side footprint at the origin without rotation, so pad positions in
 * the board equal those written in the items.
 */
function partOf(...items: string[]): BoardPart {
  const footprint = `(footprint "Own:Part" (layer "F.Cu") (at 0 0) (property "Reference" "X1") ${items.join(' ')})`
  return readBoard(`(kicad_pcb ${LAYERS} ${footprint})`).parts[0]!
}

const surface = (number: string, layers = '"F.Cu" "F.Mask" "F.Paste"', place = '0 0', size = '1 1') =>
  `(pad "${number}" smd rect (at ${place}) (size ${size}) (layers ${layers}))`
/**
 * The copper is 0.4 wider than the drill, which leaves a ring of 0.2 all round; a bare hole would
 * not count as a pad.
 */
const drilled = (number: string, place: string, drill: number) =>
  `(pad "${number}" thru_hole circle (at ${place}) (size ${drill + 0.4} ${drill + 0.4}) (drill ${drill}) (layers "*.Cu"))`
/**
 * Without F.Paste nothing is soldered here, which is what separates the jumper from the chip
 * resistor below.
 */
const PRINTED = '"F.Cu" "F.Mask"'

// A mark such as dnp wins over a model, and a model wins over exclude_from_bom. Without either, a
// single pad is never fitted, and several pads need paste, a drill or a drawing on F.Fab.
test.each<[string, string[], boolean]>([
  ['a chip resistor without a model', [surface('1'), surface('2')], true],
  ['a test point that has a model', ['(attr exclude_from_bom)', '(model "keystone.step")', surface('1')], true],
  ['a chip without openings in the stencil', ['(fp_line (start 0 0) (end 1 1) (layer "F.Fab"))', surface('1', PRINTED), surface('2', PRINTED)], true], // prettier-ignore
  ['a test point', [surface('1', PRINTED)], false],
  ['a jumper of solder', [surface('1', PRINTED), surface('2', PRINTED)], false],
  ['a hole with copper and vias around it', ['(attr exclude_from_pos_files)', drilled('1', '0 0', 3.2), drilled('1', '2 0', 0.5)], false], // prettier-ignore
  ['printed copper of KiCad 5', ['(attr virtual)', surface('1'), surface('2')], false],
  [
    'a part that is left out of this build',
    ['(attr smd dnp)', '(model "chip.step")', surface('1'), surface('2')],
    false,
  ],
  ['a pin header without a model', [drilled('1', '0 0', 1), drilled('2', '0 2.54', 1)], true],
])('%s', (_case, items, isThere) => expect(isFitted(partOf(...items))).toBe(isThere))

// Only the small circle closes. Its box of about 0.6 by 0.6, taken four times, is far below the 12
// by 12 around all lines, so it is treated as a mark and the larger box is used.
test('a body whose line has gaps at the pads is as large as that line', () => {
  const line = (from: string, to: string) => `(fp_line (start ${from}) (end ${to}) (layer "F.Fab"))`
  const sides = [line('-6 -6', '6 -6'), line('-6 6', '6 6'), '(fp_circle (center -4 4) (end -3.7 4) (layer "F.Fab"))']
  const { outline = [] } = partBody(partOf(...sides, surface('1'), surface('2'))) ?? {}
  expect(bounds([outline])).toEqual({ minX: -6, minY: -6, maxX: 6, maxY: 6 })
})

// The holes of 0.3 at 1 1 and 2 2 lie in the flat pad and have its number or none. The equally
// narrow one at 1 -1 has a number of its own, so it stays a leg.
test('vias that cool a pad and holes for screws are filled by no wire, but a leg goes through a flat pad', () => {
  const cooled = [surface('1', PRINTED, '0 0', '6 6'), drilled('1', '1 1', 0.3), drilled('', '2 2', 0.3)]
  const wires = [drilled('1', '0 0', 1), drilled('2', '1 -1', 0.3), drilled('3', '9 0', 0.4), drilled('4', '9 9', 3.2)]
  const { pads } = partOf(...cooled, ...wires)
  expect(wirePads(pads).map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [1, -1],
    [9, 0],
  ])
})
