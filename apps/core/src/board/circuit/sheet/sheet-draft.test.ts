/*
 * Checks what SheetDraft takes off a small sheet, two resistors with named upper pins and a joined
 * lower pair, when first one part and then the other is removed.
 */
import { expect, test } from 'vitest'
import { readSchematic } from '../../schematic/schematic.ts'
import { SheetDraft } from './sheet-draft.ts'

/**
 * A library's y points up, a sheet's down: pin 1 at 5.08 of a part at 50 ends at 50 - 5.08 =
 * 44.92.
 */
const pin = (number: number, y: number, angle: number) =>
  `(pin passive line (at 0 ${y} ${angle}) (length 2.54) (name "~") (number "${number}"))`
const resistor = (ref: string, x: number) =>
  `(symbol (lib_id "R") (at ${x} 50 0) (unit 1) (uuid "${ref}") (property "Reference" "${ref}"))`
const wire = (...ends: string[]) => `(wire (pts ${ends.map((end) => `(xy ${end})`).join(' ')}))`
const sheet = `(kicad_sch (version 20250114) (uuid "root")
  (lib_symbols (symbol "R" (symbol "R_1_1" ${pin(1, 5.08, 270)} ${pin(2, -5.08, 90)})))
  ${resistor('R1', 50)} ${resistor('R2', 70)}
  ${wire('50 44.92', '50 40')} (hierarchical_label "IN" (at 50 40 0))
  ${wire('70 44.92', '70 40')} (label "ALONE" (at 70 40 0))
  ${wire('50 55.08', '60 55.08')} ${wire('60 55.08', '70 55.08')}
)`

test('with a part go its wires and the names that nothing else needs, but no way to another sheet', async () => {
  const [page] = (await readSchematic(() => Promise.resolve(sheet))).sheets
  const draft = new SheetDraft(page!)
  draft.remove('R2')
  // Both lower wires go: the first one's far end, 60 55.08, is loosened in turn.
  expect(draft.text(sheet)).not.toMatch(/ALONE|\(xy 60/)
  draft.remove('R1')
  expect(draft.text(sheet)).toContain('hierarchical_label "IN"')
})
