/*
 * Pins down how the timeline picks, steps through and names revisions, and the words used for
 * changes. The step tests rest on one rule: step `index` compares an entry with the one before it,
 * so the first real step is 1.
 */
import type { PartChange, TimelineEntry } from '@orvenix/model/board-workspace'
import { expect, test } from 'vitest'
import { changeDescription } from './history-labels.ts'
import {
  changeSummary,
  defaultTimelineIndex,
  timelineEntryLabel,
  timelineIndexForCard,
  timelineIndexOf,
  timelinePair,
  timelineStep,
} from './timeline.ts'

const NO_CHANGES = { added: 0, removed: 0, moved: 0, changed: 0, renamed: 0 }
/**
 * Without an argument the entry has no `changes`, which is how the oldest revision looks. The ref
 * comes from the count, so tests that look entries up by ref set their own.
 */
const entry = (added?: number): TimelineEntry => ({
  ref: `r${added}`,
  kind: 'git',
  title: 'A commit',
  ...(added !== undefined && { changes: { ...NO_CHANGES, added } }),
})

test('begins with the newest step in which a part has changed', () => {
  expect(defaultTimelineIndex([entry(), entry(4), entry(0), entry(2), entry(0)])).toBe(3)
  // With no changes anywhere the last step is taken, here 3 − 1 = 2.
  expect(defaultTimelineIndex([entry(), entry(0), entry(0)])).toBe(2)
  // The same fallback gives 0 − 1 for an empty history, so callers meet −1 and not null.
  expect(defaultTimelineIndex([])).toBe(-1)
})

test('steps stay within the history, and every card leads to one', () => {
  const entries = [entry(), entry(1), entry(2)]
  // Back from step 1 would be 0, which has nothing before it, and 3 is past the end.
  expect([timelineStep(entries, 1, -1), timelineStep(entries, 1, 1), timelineStep(entries, 2, 1)]).toEqual([
    null,
    2,
    null,
  ])
  // The oldest card cannot be the newer side, so it shares step 1 with the second card.
  expect([0, 1, 2].map((position) => timelineIndexForCard(entries, position))).toEqual([1, 1, 2])
  // A lone entry gives 0, for which `timelinePair` has no pair.
  expect(timelineIndexForCard([entry()], 0)).toBe(0)
  expect([timelinePair(entries, 2), timelinePair([entry()], 0)]).toEqual([{ from: 'r1', to: 'r2' }, null])
})

test('a chosen step stays on show when a revision is saved, also where the oldest drops out', () => {
  const listed = (...refs: string[]) => refs.map((ref) => ({ ...entry(), ref }))
  const indexIn = (entries: TimelineEntry[]) =>
    ['a b', 'b c', 'c worktree'].map((pair) => {
      // The defaults only satisfy the type, as each string holds two names.
      const [from = '', to = ''] = pair.split(' ')
      return timelineIndexOf(entries, { from, to })
    })
  expect(indexIn(listed('a', 'b', 'c', 'worktree'))).toEqual([1, 2, 3])
  // The pair "c worktree" is found by its older side, so step 3 now compares `c` with `saved`.
  expect(indexIn(listed('a', 'b', 'c', 'saved', 'worktree'))).toEqual([1, 2, 3])
  // `a` is gone, so "a b" is found by `b` at position 0 and raised to step 1, the same as "b c".
  expect(indexIn(listed('b', 'c', 'saved', 'worktree'))).toEqual([1, 1, 2])
  expect(indexIn(listed('other', 'history'))).toEqual([null, null, null])
})

test.each([
  ['git', 'exports/v2/main.kicad_pcb', 'exports/v2/main.kicad_pcb'],
  ['export', 'exports/v2/main.kicad_pcb', 'main'],
  ['export', 'mechanical-0a1b2c3d-board', 'Export 0a1b2c3d'],
])('a revision of kind %s titled %s is called %s', (kind, title, label) => {
  expect(timelineEntryLabel({ kind, title })).toBe(label)
})

test('a card counts what has changed', () => {
  expect([entry(), entry(0), entry(3)].map(changeSummary)).toEqual(['First revision', 'No part changes', '+3'])
  const changes = { added: 2, removed: 1, moved: 2, changed: 1, renamed: 1 }
  // The last count joins changed and renamed parts: 1 + 1.
  expect(changeSummary({ ...entry(), changes })).toBe('+2 −1 ↔2 ~2')
})

// A rename is told before any move, even where the part has a distance as well.
test.each<[string, Partial<PartChange>]>([
  ['Moved 1.5 mm · value', { kind: 'moved', distance: 1.5, reasons: ['moved', 'value'] }],
  ['Moved 0.13 mm', { kind: 'moved', distance: 0.1251, reasons: ['moved'] }],
  ['turned 90°', { kind: 'moved', reasons: ['turned 90°'] }],
  ['Changed', { kind: 'changed', distance: 0, reasons: [] }],
  ['Was R1', { kind: 'renamed', fromRef: 'R1', distance: 3, reasons: ['moved'] }],
])('says "%s" of a part', (text, change) => {
  expect(changeDescription({ reasons: [], ...change } as PartChange)).toBe(text)
})
