/*
 * Pins down the wording of counts and places, and which part an item's description is assigned to.
 */
import { expect, test } from 'vitest'
import { normalizeReport } from '../../../data/inspections/check-reports.ts'
import { findingCounts, partOfItem, placeText, severityOptions } from './finding-words.ts'

const findings = (...violations: object[]) => normalizeReport({ violations }, 'drc')

test('severities are counted however they are written', () => {
  // The finding without a severity counts as an error, which makes two. The empty one gets no
  // option but is still among the five.
  const list = findings({ severity: 'warning' }, { severity: 'Error' }, {}, { severity: 'info' }, { severity: '' })
  expect(severityOptions(list).map(({ label }) => label)).toEqual(['Errors · 2', 'info · 1', 'Warnings · 1'])
  expect(findingCounts(list, 3)).toBe('3 of 5 saved findings · 2 errors · 1 warning')
  // Excluded findings stay in the total and in the errors.
  const excluded = findings({ excluded: true }, {})
  expect(findingCounts(excluded, 2)).toBe('2 of 2 saved findings · 2 errors · 0 warnings · 1 of them excluded')
})

test('a place on the board is told to the micrometre', () => {
  expect(placeText({ x: 12.5, y: -3.25 })).toBe('X 12.500 · Y -3.250 mm')
  expect(placeText(undefined)).toBe('No position recorded')
})

// Bracketed text is cut before the match, so C9 in a net name isn't taken for the part. "R?" has
// no number and gives none.
test.each([
  ['Pad 1 [Net of C9 x] of R5 on F.Cu', 'R5'],
  ['PTH pad B9 [VBUS] of J20', 'J20'],
  ['Symbol U1 Pin 3 [VCC, Power input, Line]', 'U1'],
  ['Symbol R3 pin 1', 'R3'],
  ['Footprint SW1', 'SW1'],
  ['Track [GND] on F.Cu, length 4 mm', undefined],
  ['Symbol R? [1k]', undefined],
])('"%s" belongs to %s', (description, part) => expect(partOfItem(description)).toBe(part))
