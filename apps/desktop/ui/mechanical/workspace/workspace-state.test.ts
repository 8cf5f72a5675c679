/*
 * Checks the part search and the insets around the panels as plain functions, without rendering.
 * The inset cases run a partial state through `shownPanels` and then `stageInsets`.
 */
import { expect, test } from 'vitest'
import { mechanicalItem } from '../assembly/assembly-items.ts'
import {
  AT_ASSEMBLY,
  matchingParts,
  partCount,
  shownPanels,
  stageInsets,
  type WorkspaceState,
} from './workspace-state.ts'

const foot = mechanicalItem('cad/imports/1-foot.stl', 'import', 'Foot')
const base = mechanicalItem('exports/enclosure.stl', 'base', 'Enclosure base')

// Blank input is trimmed to nothing and gives the plain count; "import" finds the foot by its kind
// as well as its path.
test.each([
  ['  ', 2, '2 parts'],
  ['ENCLOSURE', 1, '1 / 2'],
  ['import', 1, '1 / 2'],
  ['lid', 0, '0 / 2'],
])('parts are found by name, path and kind: "%s"', (search, count, text) => {
  expect(matchingParts([foot, base], search)).toHaveLength(count)
  expect(partCount([foot, base], search)).toBe(text)
})

// At 1400 both side panels fit, at 320 each; 900 is under the limit of 1100, so the left falls
// back to 24.
test.each<[string, Partial<WorkspaceState>, typeof foot | undefined, number, object]>([
  ['the ways to add a model', {}, undefined, 1400, { left: 24, right: 356, top: 24 }],
  ['the parts and a case', { panel: 'assembly', selected: base.id }, base, 1400, { left: 320, right: 320 }],
  ['the same in a narrow view', { panel: 'assembly', selected: base.id }, base, 900, { left: 24, right: 320 }],
  ['an import with its tools', { panel: 'assembly', selected: foot.id }, foot, 1400, { left: 24, right: 24, top: 170 }],
  ['the review', { report: 'review' }, undefined, 1400, { left: 24, right: 320 }],
])('what is shown keeps clear of %s', (_case, state, current, width, insets) => {
  const shown = shownPanels({ ...AT_ASSEMBLY, ...state }, current)
  expect(stageInsets(shown, true, width)).toMatchObject(insets)
})
