/*
 * Checks which net names count as mains, and that wide clearances silence the note.
 */
import { expect, test } from 'vitest'
import { mainsNote } from './mains.ts'

// L and N count only as a pair, and the line comes first whatever the order given.
test.each([
  [['MAINS_L', '230V', 'GND'], 0.2, 'MAINS_L, 230V'],
  [['L', 'N', 'GND'], 0.2, 'L, N'],
  [['GND', 'NEUTRAL', 'LIVE'], 0.2, 'LIVE, NEUTRAL'],
  [['L', 'N', 'GND'], 3, undefined],
  [['L', 'R', 'LINE', 'MAINS_DETECT', '+12V', '24V', 'GND'], 0.2, undefined],
])('of %j with %d mm around them, mains is told', (nets, clearance, said) => {
  const notes = mainsNote(
    nets,
    (name) => `/${name}`,
    () => clearance,
  )
  expect(notes.map((note) => note.split(':')[0])).toEqual(said === undefined ? [] : [said])
})
