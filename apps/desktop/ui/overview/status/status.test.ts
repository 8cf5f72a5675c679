/*
 * Tests the wording of saved results, the place each value of the status table leads to, and when
 * a project counts as empty. The cases are tables of input and expected result, built from one
 * sample measurement and one small set of boards.
 */
import type { BoardChecks } from '@orvenix/model/board-checks'
import type { InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import { sharedCheckLabel, sharedModelLabel } from '@orvenix/model/sharing'
import { boardChecksLabel, boardReviewLabel } from './status-labels.ts'
import { projectStatusIsEmpty, projectStatusTarget, type StatusCell } from './status-target.ts'

/**
 * Two checks fail, none of them newly, and the mode isn't strict. The cases below change one or
 * two fields at a time to reach the other labels.
 */
const measured: BoardChecks = {
  used: true,
  state: 'current',
  failing: ['A2', 'A5'],
  baselineFailing: [],
  regressions: [],
  mode: 'no-regression',
}

// The labels are computed while the table is built, so each test is titled with the text that was
// really returned.
test.each([
  [sharedCheckLabel({ state: 'source-unchanged', findingCount: null }), 'PCB-only report · no listed findings'],
  [sharedCheckLabel({ state: 'source-unchanged', findingCount: 1 }), '1 PCB finding'],
  [
    sharedModelLabel({ modelState: 'no-model', model: { contentType: 'model/gltf-binary', dataBase64: '' } }),
    'Saved · unverified',
  ],
  [sharedModelLabel({}), 'No saved model'],
  [boardChecksLabel(measured), 'No new failure; 2 checks failed before the work (A2, A5)'],
  [boardChecksLabel({ ...measured, regressions: ['A5'] }), 'A1-A9: newly failing A5'],
  [boardChecksLabel({ ...measured, mode: 'strict' }), 'A1-A9 failing A2, A5'],
  [boardChecksLabel({ ...measured, failing: [], unmeasured: ['A1', 'A2'] }), 'A1, A2 not measured, the others pass'],
  [boardReviewLabel({ state: 'open' }), 'Review: ? findings open'],
  [boardReviewLabel({ state: 'open', open: 1, mustFix: 1 }), 'Review: 1 finding open (1 must-fix)'],
])('%s', (label, expected) => expect(label).toBe(expected))

const manifestSha256 = 'a'.repeat(64)

/**
 * One design, a, is used twice, as a1 and a2. A single project has neither an assembly nor a
 * manifest hash.
 */
function boards(mode: ProjectBoardSources['mode'], status: InspectedBoardSource['status']): ProjectBoardSources {
  const source = { id: 'a', name: 'A', location: 'project' as const, directory: '.' }
  const instances = ['a1', 'a2'].map((id) => ({ id, sourceId: 'a', name: id }))
  return {
    projectId: 'p',
    mode,
    manifestSha256: mode === 'single' ? null : manifestSha256,
    assembly:
      mode === 'single' ? null : { contract: 'tallvine.assembly.v1', sources: [source], instances, connections: [] },
    sources: [{ source, status }],
    observedAt: '2027-01-01T10:00:00Z',
    editing: 'explicit-source-tools',
  }
}

// The last column is the tab, followed by the chosen instance in an assembly, or null where
// nothing can be opened.
test.each<[ProjectBoardSources, StatusCell, 'pcb' | 'schematic-only', string | null]>([
  [boards('single', 'available'), 'design', 'pcb', 'pcb'],
  [boards('single', 'available'), 'drc', 'pcb', 'drc'],
  [boards('single', 'missing'), 'design', 'schematic-only', 'schematic'],
  [boards('single', 'missing'), 'drc', 'schematic-only', null],
  [boards('assembly', 'available'), '3d', 'pcb', '3d a2'],
  [boards('assembly', 'blocked'), 'design', 'pcb', null],
])('%j: %s of a board with %s leads to %s', (data, cell, sourceState, place) => {
  const board = { id: 'a', sourceState, sourceAvailable: sourceState === 'pcb' }
  // The second instance is the earlier choice, so "3d a2" shows that it is kept instead of the
  // first being taken. Single projects get it as well, and their expected places show that it has
  // no effect there.
  const previous = { projectId: 'p', instanceId: 'a2', sourceId: 'a', manifestSha256 }
  const target = projectStatusTarget('p', board, data, cell, previous)
  // A null target stays null. The filter drops the absent instance of a single project, which
  // leaves the bare tab name.
  expect(target && [target.tab, target.selection?.instanceId].filter(Boolean).join(' ')).toBe(place)
})

// The last path has a backslash and capital letters: separators are normalised and case is
// ignored.
test.each([
  ['NOTES.md', true],
  ['renders/boards.png', true],
  ['renders/pcb-top.png', false],
  ['old\\timer.KICAD_PCB', false],
])('with %s alone nothing can be checked: %s', (path, isEmpty) => {
  expect(projectStatusIsEmpty([{ path }], 'single')).toBe(isEmpty)
  // An assembly doesn't count as empty, whatever files it has.
  expect(projectStatusIsEmpty([{ path }], 'assembly')).toBe(false)
})
