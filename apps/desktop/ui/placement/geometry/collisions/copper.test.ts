/*
 * Checks how many millimetres `missingBetween` and `missingAtEdge` find missing, with footprints
 * parsed from short KiCad texts. Each row of the table puts its first footprint at x 0 and its
 * second at x 2, so the expected numbers follow from the pad sizes and the gaps in `copper.ts`.
 */
import { partFromNode } from '@orvenix/common/kicad/footprint'
import { parse } from '@orvenix/common/kicad/tree'
import { expect, test } from 'vitest'
import { arranged } from '../../../../../../tests/arranged-board.ts'
import { missingAtEdge, missingBetween } from './copper.ts'

/**
 * All stand at y 20, so two footprints are only ever apart along x.
 */
const footprint = (items: string, x: number) =>
  partFromNode(parse(`(footprint F (layer "F.Cu") (at ${x} 20) ${items})`), x)
/**
 * Two pads that both leave `net` out share net A, which halves what is missing and rules out a
 * short circuit.
 */
const pad = (about: string, net = 'A') => `(pad "1" ${about} (net 1 "${net}"))`
const SQUARE = 'smd rect (at 0 0) (size 1 1) (layers "F.Cu" "F.Mask")'
/**
 * Two such openings ask for 0.05 + 0.05 + 0.1 = 0.2, less than the copper gap of 0.3, which
 * therefore decides. A pad with its own margin of 1 asks for 1 + 0.05 + 0.1 = 1.15: with 1 mm
 * between the pads 0.15 is missing.
 */
const MASK = { margin: 0.05, least: 0.1 }
const SHORT = 'short circuit'

/** A polygon of 3 by 0.4 mm around a pad that is hardly there. */
const FREE = `smd custom (at 0 0) (size 0.01 0.01) (layers "F.Cu") (options (anchor circle))
  (primitives (gr_poly (pts (xy -1.5 -0.2) (xy 1.5 -0.2) (xy 1.5 0.2) (xy -1.5 0.2)) (width 0) (fill yes)))`

// The second part stands 2 mm beside the first.
test.each<[string, string, string, number | typeof SHORT]>([
  ['pads with room', pad(SQUARE), pad(SQUARE, 'B'), 0],
  ['a free shape that reaches another pad', pad(FREE), pad(SQUARE, 'B'), SHORT],
  ['the same, turned away', pad(FREE.replace('0 0', '0 0 90')), pad(SQUARE, 'B'), 0],
  ['pads of one net that lie on each other', pad(FREE), pad(SQUARE), 0.15],
  ['too little room', pad(SQUARE.replace('1 1', '2.8 1')), pad(SQUARE, 'B'), 0.2],
  ['round pads whose corners would touch', pad(SQUARE.replace('rect', 'circle')), pad(SQUARE, 'B'), 0],
  [
    'a pad beside its hole',
    pad('thru_hole rect (at 0 0) (size 1 1) (drill 0.8 (offset 1 0))'),
    pad(SQUARE, 'B'),
    SHORT,
  ],
  ['the other side', pad(SQUARE.replaceAll('F.', 'B.')), pad(SQUARE.replace('1 1', '4 1'), 'B'), 0],
  ['pins that reach through', pad('thru_hole rect (at 0 0) (size 1 1)'), pad(SQUARE.replace('1 1', '4 1'), 'B'), SHORT],
  [
    'an opening for paste only',
    pad(SQUARE.replace(/\(layers.*/, '(layers "F.Paste")')),
    pad(SQUARE.replace('1 1', '4 1'), 'B'),
    0,
  ],
  ['wide openings in the solder mask', pad(`${SQUARE} (solder_mask_margin 1)`), pad(SQUARE, 'B'), 0.15],
  [
    'copper that is drawn',
    '(fp_line (start 0 0) (end 2 0) (stroke (width 0.2)) (layer "F.Cu"))',
    pad(SQUARE, 'B'),
    SHORT,
  ],
  ['a hole in the board', '(fp_circle (center 0 0) (end 1.2 0) (layer "Edge.Cuts"))', pad(SQUARE, 'B'), 0.2],
])('what is missing between parts: %s', (_case, one, other, missing) => {
  // Copper that touches adds 1 to the whole gap, 1.3 here, while the other rows stay well below 1.
  // So anything above 1 is read as a short circuit.
  const found = missingBetween(footprint(one, 0), footprint(other, 2), MASK, 3)
  expect(found > 1 ? SHORT : Math.round(found * 1000) / 1000).toBe(missing)
})

test('copper keeps away from the edge, parts without copper needn’t', () => {
  // A footprint with nothing but a courtyard has no copper to measure and gives 0 even across the
  // edge. At x 0.8 the pad begins at 0.3, which leaves 0.2 of the 0.5 missing; at x 0.2 it reaches
  // beyond the edge, which costs 0.5 + 1.
  const at = (items: string, x: number) => missingAtEdge(arranged([]), footprint(items, x))
  expect([at(pad(SQUARE), 25), at('(fp_rect (start -9 -9) (end 9 9) (layer "F.CrtYd"))', 0)]).toEqual([0, 0])
  expect(at(pad(SQUARE), 0.8)).toBeCloseTo(0.2)
  expect(at(pad(SQUARE), 0.2)).toBeGreaterThan(1)
})
