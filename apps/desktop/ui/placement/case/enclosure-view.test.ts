/*
 * Checks how replies and failures of the case tool are read, and how the form's texts are judged.
 * No core is needed: the replies are plain objects, and the failures are errors built by hand.
 */
import { expect, test } from 'vitest'
import { CoreHttpError } from '../../../data/connection/http-error.ts'
import { enclosureDimensionError, enclosureDraftChanged, DEFAULT_ENCLOSURE_DRAFT } from './enclosure-draft.ts'
import { enclosureFailure, enclosureFromTool, enclosureSizeLabel } from './enclosure-view.ts'

test('the data of a case are found at every level, and a refusal is none', () => {
  const data = {
    stl: 'a.stl',
    board: { holes: 4 },
    alignment: { ok: false, stale: true, issues: [{ message: 'Low' }] },
  }
  // The stale flag and the one issue come from alignment, the holes from board, as there are no
  // features.
  const view = { exists: true, ok: false, stale: true, issues: ['Low'], holes: 4, files: ['a.stl'], summary: 'Made.' }
  expect(enclosureFromTool({ text: '\nMade.\nMore.', json: data })).toMatchObject(view)
  // The same data lie one level deeper here, and in the next reply directly beside the text.
  expect(enclosureFromTool({ text: 'Made.', json: { json: data } })).toMatchObject(view)
  expect(enclosureFromTool({ ...data, text: 'Made.' })).toMatchObject(view)
  // A file alone proves a case, and without an alignment nothing speaks against ok.
  expect(enclosureFromTool({ json: { stl: 'a.stl' } })).toMatchObject({ exists: true, ok: true, summary: 'Enclosure' })
  expect(enclosureFromTool({ json: { exists: false } })).toMatchObject({ exists: false, summary: 'No enclosure yet.' })
  expect(() => enclosureFromTool({ isError: true, text: 'No outline.' })).toThrow('No outline.')
})

// A size needs three positive numbers. The tiny width would round to 0 at three decimals, so it is
// written out in full.
test.each([
  [{ width: 62.5, depth: 40.25, height: 18.1234 }, '62.5 × 40.25 × 18.123 mm'],
  [{ width: 80, depth: 50, height: 0 }, undefined],
  [{ width: 0.0000005, depth: 1, height: 1 }, '0.0000005 × 1 × 1 mm'],
  [[1, 2, 3], undefined],
])('the size of %j', (outerMm, label) => expect(enclosureSizeLabel(outerMm)).toBe(label))

test('a failure tells the answer in it, or else its words', () => {
  const failure = (body: unknown) => enclosureFailure(new CoreHttpError(500, '/tools', JSON.stringify(body)))
  // A body with a json record counts as an answer, even though the call failed with 500.
  expect(failure({ json: { exists: true } })).toEqual({ result: { json: { exists: true } }, message: '' })
  expect(failure({ error: 'No disk.' })).toEqual({ message: 'No disk.' })
  expect(enclosureFailure(new Error('No board.'))).toEqual({ message: 'No board.' })
})

test('the form is checked as it was typed, and an empty field stands for its default', () => {
  // A comma is read as a decimal point, and the limit of 40 itself is allowed.
  const errors = ['', ' 0,5', '40', '40.5', '-1', 'x'].map((value) => enclosureDimensionError(value, 40, 'Offset'))
  const refused = 'Offset must be between 0 and 40 mm.'
  expect(errors).toEqual([null, null, null, refused, refused, refused])
  const changed = (clearanceMm: string) =>
    enclosureDraftChanged({ ...DEFAULT_ENCLOSURE_DRAFT, clearanceMm }, DEFAULT_ENCLOSURE_DRAFT)
  // The empty text and '1.0' both mean the default of 1, so only '2' is a change.
  expect(['', '1.0', '2'].map(changed)).toEqual([false, false, true])
})
