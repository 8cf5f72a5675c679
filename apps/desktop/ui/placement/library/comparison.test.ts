/*
 * Checks the rows of padRows on pads that are read from small footprint texts.
 */
import { expect, test } from 'vitest'
import { footprintChoice } from './footprint-choice.ts'
import { padRows } from './comparison.ts'

/**
 * Each string is the inside of one pad, without its size.
 */
const pads = (...pads: string[]) =>
  footprintChoice('test', `(footprint "test" ${pads.map((pad) => `(pad ${pad} (size 1 1))`).join(' ')})`).part.pads

// Pad 2 comes before 10, so numbers are not sorted as plain text, and the doubled pad 2 gives one
// row.
test('pads are told by their numbers, and holes without copper left out', () => {
  const current = pads('"10" smd rect (net 1 "GND")', '"2" smd rect', '"" smd rect', '"H" np_thru_hole circle')
  expect(padRows(current, pads('"2" smd rect', '"2" smd rect', '"A" smd rect'))).toEqual([
    { number: '2', net: 'Unconnected', isPresent: true },
    { number: '10', net: 'GND', isPresent: false },
    { number: 'A', net: 'Unconnected', isPresent: true },
  ])
})
