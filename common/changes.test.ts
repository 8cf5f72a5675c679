/*
 * Checks that changes taken from one state can be laid over a newer one without undoing what
 * happened there, first for a single record and then for lists whose items are matched by id.
 */
import { expect, test } from 'vitest'
import { changesBetween, withChanges, withItemChanges } from './changes.ts'

test('changes name only the fields that differ, and leave the others as they are by then', () => {
  const before = { name: 'Lamp', size: { width: 40, height: 30 }, tags: ['a', 'b'], note: null as string | null }
  // An undefined field yields no change, so note keeps its null.
  const after = { ...before, size: { width: 50, height: 30 }, tags: ['b'], note: undefined }
  const changes = changesBetween<object>(before, after)
  expect(changes).toEqual({ size: { width: 50 }, tags: ['b'] })
  const now = { ...before, name: 'Timer', size: { width: 40, height: 99 } }
  expect(withChanges<object>(now, changes)).toEqual({ ...now, size: { width: 50, height: 99 }, tags: ['b'] })
  // Without changes the very same object comes back, not a copy.
  expect(withChanges(now, {})).toBe(now)
})

const item = (id: string, x = 0, visible = true) => ({ id, x, visible })

// In the last case the item has no earlier state, so mine is compared with theirs and its x of 5
// wins.
test.each([
  ['both add', [item('a')], [item('a'), item('b')], [item('a'), item('c')], [item('a'), item('c'), item('b')]],
  ['one moves what the other hides', [item('a')], [item('a', 5)], [item('a', 0, false)], [item('a', 5, false)]],
  ['one removes, one moves another', [item('a'), item('b')], [item('b')], [item('a'), item('b', 5)], [item('b', 5)]],
  ['one moves what the other removes', [item('a')], [item('a', 5)], [], []],
  ['one removes what the other moves', [item('a')], [], [item('a', 5)], []],
  ['both add the same', [], [item('a', 5)], [item('a')], [item('a', 5)]],
])('of two who change a list, both keep what they did: %s', (_case, before, mine, theirs, merged) => {
  expect(withItemChanges(theirs, before, mine)).toEqual(merged)
})
