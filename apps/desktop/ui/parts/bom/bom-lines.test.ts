/*
 * Pins down the rules of the list's pure functions: merging edited hardware, filtering, keys and
 * the limits of a batch.
 */
import type { BomLine } from '@orvenix/model/bill-of-materials'
import { expect, test } from 'vitest'
import { filterLines, listedLines, readBatch, withHardware } from './bom-lines.ts'

const lines: BomLine[] = [
  { source: 'schematic', kind: 'pcb', refs: ['R1', 'R2'], name: '10k', footprint: 'R_0603', qty: 2, sku: 'C25804' },
  { source: 'offboard', lineId: 'a', kind: 'motor', refs: ['M1'], name: 'Servo', qty: 1, mpn: 'SG90' },
  { source: 'offboard', lineId: 'b', kind: 'fastener', refs: ['H1'], name: 'Screw', qty: 4 },
]

// The file holds three servos, no screw and a new nut: line a takes the new quantity, b drops out
// and c goes to the end.
test('the hardware stands in the list as it was edited last', () => {
  const servo = { id: 'a', ref: 'M1', name: 'Servo', kind: 'motor', qty: 3 } as const
  const nut = { id: 'c', ref: 'H2', name: 'Nut', kind: 'fastener', qty: 8 } as const
  expect(withHardware(lines, { schema: 1, parts: [servo, nut] })).toEqual([
    lines[0],
    { ...lines[1], qty: 3 },
    { source: 'offboard', lineId: 'c', kind: 'fastener', refs: ['H2'], name: 'Nut', qty: 8 },
  ])
})

// In the last case "sg" is found in the servo's part number, but the kinds let only the screw
// through, so nothing is left.
test.each([
  ['r2', [], [1]],
  [' 0603 ', [], [1]],
  ['c258', [], [1]],
  ['', ['motor', 'fastener'], [2, 3]],
  ['sg', ['fastener'], []],
])('"%s" in %j finds the lines %j by their old numbers', (query, kinds, numbers) => {
  expect(filterLines(listedLines(lines), query, kinds).map(({ number }) => number)).toEqual(numbers)
})

// The board line's key is "line-0", so a handwritten id of "0" can't collide with its index.
test('hardware that somebody has numbered by hand is not taken for another line', () => {
  const [board, servo] = lines
  const keys = listedLines([board!, { ...servo!, lineId: '0' }]).map(({ key }) => key)
  expect(new Set(keys).size).toBe(2)
  expect(keys[1]).toBe('0')
})

// An empty field becomes the number 0, which is below the minimum.
test.each([
  ['1', 1],
  ['10000', 10_000],
  ['10001', null],
  ['0', null],
  ['2.5', null],
  ['', null],
])('a build quantity of "%s"', (typed, batch) => {
  expect(readBatch(typed)).toBe(batch)
})
