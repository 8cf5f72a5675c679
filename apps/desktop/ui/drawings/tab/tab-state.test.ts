import { expect, test } from 'vitest'
import { type TabFacts, type TabState, tabState } from './tab-state.ts'

const answered = <T>(data: T) => ({ data, isError: false })
const pending = { data: undefined, isError: false }
const failed = { data: undefined, isError: true }

const facts: TabFacts = {
  projectId: 'p',
  project: answered({ files: [{ path: 'board.kicad_pcb', size: 1, mtime: '' }] }),
  boards: answered({ mode: 'single' }),
  saved: answered(null),
  sheet: null,
  scopeReady: true,
  drawing: null,
  source: 'board.kicad_pcb',
}

test.each<[TabState, Partial<TabFacts>]>([
  ['no-project', { projectId: null, project: pending }],
  ['loading', { project: pending }],
  ['project-failed', { project: failed, boards: failed }],
  ['boards-failed', { boards: failed }],
  ['assembly', { boards: answered({ mode: 'assembly' as const }), drawing: '<svg/>' }],
  ['drawing-failed', { saved: failed }],
  ['sheet-failed', { sheet: failed, drawing: '<svg/>' }],
  ['loading', { sheet: pending, drawing: '<svg/>' }],
  ['drawing', { sheet: pending, drawing: '<svg/>', scopeReady: false }],
  ['drawing', { drawing: '<svg/>', source: 'board.kicad_sch' }],
  ['drawing', { drawing: '<svg/>', project: { ...facts.project, isError: true } }],
  ['missing-source', { source: 'board.kicad_sch' }],
  ['preparing', {}],
])('%s with %j', (state, changed) => expect(tabState({ ...facts, ...changed })).toBe(state))
