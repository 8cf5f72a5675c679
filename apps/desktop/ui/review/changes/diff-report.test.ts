/*
 * Checks how unchecked JSON is read into reports and revision lists, and how revisions are named.
 */
import { expect, test } from 'vitest'
import { asReport, revisionsFrom, shortRef } from './diff-report.ts'

// `abc123` stays whole because a hash needs at least 7 digits; `constructor` would find an
// inherited property if the labels were looked up without `hasOwn`.
test.each([
  ['worktree', 'Current files'],
  ['HEAD', 'Latest commit'],
  ['saved:0123456789ab', 'Saved point · 01234567'],
  ['0123456789ABCDEF0123456789abcdef01234567', '01234567'],
  ['abc123', 'abc123'],
  ['constructor', 'constructor'],
])('the revision %s is called %s', (ref, label) => expect(shortRef(ref)).toBe(label))

// Fields of the wrong shape, such as `files: 'all'`, are dropped without failing the report.
test('any object is a report, of which only what can be shown is read', () => {
  const summary = { added: 1, removed: 0, changed: 0, moved: 0, netsAdded: 0, netsRemoved: 0, netsChanged: 0 }
  expect(asReport({ summary, diff: { components: [] }, files: 'all', by: 'somebody' })).toEqual({ summary })
  expect([[], 'text', 1, null, undefined].map(asReport)).toEqual([null, null, null, null, null])
})

// An answer may be bare or wrapped under `json`.
test.each([
  [{ revisions: [{ ref: 'HEAD', title: 'Latest', by: 'Mira' }] }, 1],
  [{ text: '', json: { revisions: [{ ref: 'HEAD', title: 'Latest' }] } }, 1],
  [{ revisions: 'none' }, 0],
  [undefined, 0],
])('the answer %j lists %d revisions', (result, count) => expect(revisionsFrom(result)).toHaveLength(count))
