/*
 * Drives the reducer by its events and checks the resulting pair, history and option labels.
 */
import { expect, test } from 'vitest'
import { FIRST_CHOICE, hasNoHistory, reduceRevisions, type RevisionChoice, revisionOptions } from './revision-choice.ts'

const point = { ref: 'saved:5e0c71d2-9', title: 'Main board · before next edit' }
const commit = { ref: '0123456789abcdef0123456789abcdef01234567', title: 'Move the light' }
const current = { ref: 'worktree', title: 'Current worktree' }
/**
 * Applies one listing to a choice, as when the core service has answered.
 */
const listed = (choice: RevisionChoice, ...revisions: { ref: string; title: string }[]) =>
  reduceRevisions(choice, { type: 'listed', revisions })

// The listing starts with the current files, which are skipped: the next entry, the saved point,
// becomes `from`. After a choice, a listing leaves `from` alone.
test('the newest revision is compared with the current files, unless somebody has chosen another', () => {
  expect(listed(FIRST_CHOICE, current, point, commit)).toMatchObject({ from: point.ref, to: 'worktree' })
  const chosen = reduceRevisions(FIRST_CHOICE, { type: 'chosen', from: commit.ref })
  expect(listed(chosen, current, point, commit)).toMatchObject({ from: commit.ref })
})

// Before any listing the history is unknown, not empty, hence `false` and then `true`.
test('a first saved point makes a history', () => {
  const empty = listed(FIRST_CHOICE)
  expect([hasNoHistory(FIRST_CHOICE), hasNoHistory(empty)]).toEqual([false, true])
  const saved = reduceRevisions(empty, { type: 'saved', revision: point })
  expect(hasNoHistory(saved)).toBe(false)
  expect(saved).toMatchObject({ from: point.ref, to: 'worktree' })
  expect(revisionOptions(saved)).toEqual([
    { ref: 'worktree', label: 'Current files' },
    { ref: point.ref, label: 'Saved point · 5e0c71d2 · Main board · before next edit' },
  ])
})

// The commit is listed twice but offered once, and `HEAD` is offered because it is chosen, though
// not listed.
test('what is chosen can be told in the selectors, also when it is listed no more', () => {
  const choice = reduceRevisions(listed(FIRST_CHOICE, current, commit, commit), { type: 'chosen', from: 'HEAD' })
  expect(revisionOptions(choice).map(({ label }) => label)).toEqual([
    'Current files',
    '01234567 · Move the light',
    'Latest commit',
  ])
})
