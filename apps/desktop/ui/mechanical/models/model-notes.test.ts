/*
 * Checks how part names are read from export warnings, and which summary and warning flag follow
 * from the facts about a model.
 */
import { expect, test } from 'vitest'
import { boardModelStatus, missingModelReferences } from './model-notes.ts'

test('the maker’s own sentence names the parts without a body', () => {
  const named = (ref: string) => `Could not add 3D model for ${ref}.`
  expect(missingModelReferences([named('R7'), ` ${named('R7')} `, named('U2')])).toEqual(['R7', 'U2'])
  // None match: a name can't begin with a digit or contain a dot, the full stop at the end is
  // required, and nothing may precede the sentence.
  expect(missingModelReferences([named('7R'), named('R.7'), named('R7').slice(0, -1), 'c' + named('R7')])).toEqual([])
})

const facts = { updating: false, state: 'source-unchanged', isFetching: false, hasFailed: false, missing: 2 } as const

// The third row still warns because of its 2 missing models, though the summary tells of the
// update instead of the count.
test.each([
  [facts, '3D model · 2 models missing', true],
  [{ ...facts, missing: 1 }, '3D model · 1 model missing', true],
  [{ ...facts, updating: true }, 'Updating 3D model…', true],
  [{ ...facts, state: 'source-changed' as const }, 'PCB changed · Review or update this model', true],
  [{ ...facts, state: 'untracked' as const, missing: 0 }, 'Saved model · Source unverified', false],
  [{ ...facts, state: undefined, isFetching: true, missing: 0 }, 'Checking model source…', false],
])('a model in words: %o', (model, summary, isWarning) => {
  expect(boardModelStatus(model)).toMatchObject({ summary, isWarning })
})
