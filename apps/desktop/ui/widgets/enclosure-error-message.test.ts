/*
 * Checks the sentence a user reads for each kind of failure: a schema error, an answer of the core
 * service, a known text inside a plain error, and a value that is no error at all.
 */
import { MechanicalDesignSchema } from '@orvenix/model/enclosure'
import { expect, test } from 'vitest'
import { CoreHttpError } from '../../data/connection/http-error.ts'
import { defaultEnclosureDesign } from '../enclosure/geometry/default-design.ts'
import { enclosureErrorMessage } from './enclosure-error-message.ts'

/**
 * Hands back what `run` throws, so that a row of the table can hold a real schema error.
 */
const failure = (run: () => unknown): unknown => {
  try {
    return run()
  } catch (error) {
    return error
  }
}
const design = defaultEnclosureDesign(null)
/**
 * Copies the levels it changes, so `design` itself stays whole; a wall of 0 lies below the 0.5
 * that the expected sentence names.
 */
const wrong = { ...design, space: { ...design.space, wall: 0 } }

test.each<[string, unknown, string]>([
  [
    'a value out of its range',
    failure(() => MechanicalDesignSchema.parse(wrong)),
    'Check space → wall: Use a number from 0.5 to 20',
  ],
  [
    'what the core service has answered',
    new CoreHttpError(409, '/tools/cad_fit', JSON.stringify({ error: 'The enclosure was changed elsewhere.' })),
    'The enclosure was changed elsewhere.',
  ],
  [
    'a service that edits boards and is not there',
    new Error('502: PCB bridge unreachable at port 1'),
    'The PCB editing service is not connected. Connect the Tallvine PCB backend before editing the board. Your saved PCB was preserved.',
  ],
  ['anything else', 'Choose a case.', 'Choose a case.'],
])('tells of %s in a sentence', (_case, error, message) => expect(enclosureErrorMessage(error)).toBe(message))

// This body is no JSON, so there are no words of the service to show and the error's own message
// is used.
test('an answer that nobody can read is explained', () => {
  const error = new CoreHttpError(500, '/tools/cad_fit', '<html>')
  expect(enclosureErrorMessage(error)).toBe(error.message)
})
