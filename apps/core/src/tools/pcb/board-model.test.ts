/*
 * Pins how shapeNotes sorts parts into three messages: SW1 is undrawn, so its entry in missing
 * isn't told a second time.
 */
import { expect, test } from 'vitest'
import { shapeNotes } from './board-model.ts'

test('parts that show as plain bodies are told from those that are not there', () => {
  expect(shapeNotes({ undrawn: ['SW1', 'SW1'], real: ['U1'], missing: ['SW1', 'U1', 'R1', 'R2'] })).toEqual([
    'Could not add 3D model for SW1.',
    'Some 3D models are missing in the shapes of U1.',
    'Shown as plain bodies, for want of 3D models: R1 and R2.',
  ])
})
