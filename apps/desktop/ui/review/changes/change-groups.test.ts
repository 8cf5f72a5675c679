/*
 * Checks the list of changes and the line of status against two small diffs, one empty and one
 * with parts and nets. Groups are reduced to their title and labels, so that a whole list can be
 * compared at once.
 */
import type { BoardDiff } from '@orvenix/model/board-diff'
import { expect, test } from 'vitest'
import { changeGroups, comparisonStatus } from './change-groups.ts'

const none: BoardDiff = {
  components: { added: [], removed: [], changed: [] },
  nets: { added: [], removed: [], changed: [] },
}
/**
 * R7 has a value and H1 has none, which gives both forms of a part's label. The empty removed
 * lists must leave no group behind.
 */
const diff: BoardDiff = {
  components: {
    added: [{ ref: 'R7', value: '1k' }, { ref: 'H1' }],
    removed: [],
    changed: [{ ref: 'C2', reasons: ['moved', 'value'] }],
  },
  nets: {
    added: [{ name: 'LED', nodes: [{ ref: 'R7' }, { ref: 'D3' }] }],
    removed: [],
    changed: [
      {
        name: 'GND',
        addedNodes: [{ ref: 'D3' }],
        removedNodes: [],
        before: { nodes: [{ ref: 'U1' }] },
        after: { nodes: [{ ref: 'D3' }] },
      },
    ],
  },
}

test('changes are listed by what has happened, each with what it marks in the drawing', () => {
  const groups = changeGroups(diff).map(({ title, items }) => [title, ...items.map(({ label }) => label)])
  expect(groups).toEqual([
    ['Added', 'R7 1k', 'H1'],
    ['Changed', 'C2 (moved, value)'],
    ['Nets added', 'LED'],
    ['Nets changed', 'GND (+1/−0)'],
  ])
  // U1 is on the net only before and D3 only after; both are marked, the older ones first.
  expect(changeGroups(diff).at(-1)?.items[0]?.target).toEqual({ kind: 'net', id: 'GND', refs: ['U1', 'D3'] })
})

// The PCB is named only because there are problems as well as a false flag. The last line takes
// its figures from the summary, not from the diff.
test.each([
  [null, 'Compare a saved point or Git revision with current files.'],
  [{ diff: none }, 'No part or net changes in this saved comparison.'],
  [
    { diff: none, documents: { pcb: false, schematic: true }, problems: ['The PCB can’t be read.'] },
    'No part or net changes in this saved comparison. The PCB wasn’t compared.',
  ],
  [
    { diff, summary: { added: 2, removed: 0, changed: 1, moved: 4, netsAdded: 1, netsRemoved: 0, netsChanged: 1 } },
    'Saved comparison · +2 / −0 / ~1 parts · 4 moved · nets +1/−0/~1',
  ],
])('a comparison in one line', (report, line) => expect(comparisonStatus(report)).toBe(line))
