/*
 * Checks the schematic focus on two levels: as requests to a fresh UI store, and as direct calls
 * of the functions that fit a focus to a project's boards, compare its files and find it in a
 * tool's result. The builders give a request that is accepted as it stands, and a case changes
 * only what it is about. The clock is held at `NOW`, because the store judges a request by its
 * age. Each built request gets its own id, since the store refuses an id that it has seen.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import { beforeEach, expect, test, vi } from 'vitest'
import {
  schematicFocusChoicesFromResult,
  schematicFocusFilesMatch,
  schematicFocusFromResult,
  schematicFocusScope,
} from './schematic-focus.ts'
import { createUiStore } from './ui-store.ts'

const NOW = 1_800_000_000_000
const MANIFEST = 'a'.repeat(64)
const CORE = 'http://localhost:1'
/**
 * Runs on through the whole file and is never reset, so no two requests share an id. Padding to 12
 * digits keeps the id in the form of a UUID: the first ends in 000000000001.
 */
let requests = 0

/** A request for R1, as the core service makes it. */
const focusOn = (changes: Partial<SchematicFocus> = {}): SchematicFocus => ({
  id: `7a1f0c52-9f1e-4a51-8d0b-${String(++requests).padStart(12, '0')}`,
  projectId: 'amp',
  requestedAt: NOW,
  reference: 'R1',
  value: '10k',
  sourcePath: 'board.kicad_sch',
  sourceSha256: 'b'.repeat(64),
  svgPath: 'renders/schematic.svg',
  svgSha256: 'c'.repeat(64),
  points: [{ x: 1, y: 2, unit: 1 }],
  page: { width: 297, height: 210 },
  ...changes,
})

/**
 * `sources` may stay empty: for a focus without a board, `schematicFocusScope` answers from the
 * mode alone and looks at no row.
 */
const single: ProjectBoardSources = {
  projectId: 'amp',
  mode: 'single',
  assembly: null,
  manifestSha256: null,
  sources: [],
  observedAt: '2026-05-04T12:30:00Z',
  editing: 'single-board-only',
}

/** Boards "main" at the root, "psu" in boards/psu and "spare", which has no schematic. */
const assembly: ProjectBoardSources = {
  ...single,
  mode: 'assembly',
  manifestSha256: MANIFEST,
  assembly: {
    contract: 'tallvine.assembly.v1',
    sources: [],
    instances: ['main', 'psu', 'spare'].map((id) => ({ id: `${id}-1`, sourceId: id, name: id })),
    connections: [],
  },
  sources: ['main', 'psu', 'spare'].map((id) => ({
    source: { id, name: id, location: 'project', directory: id === 'main' ? '.' : `boards/${id}` },
    status: 'available',
    schematicPath: id === 'spare' ? undefined : 'board.kicad_sch',
  })),
}

/**
 * The folder is given apart from the board, so that a case can let them disagree: `onBoard('main',
 * 'boards/psu/')` names one board and the files of another.
 */
const onBoard = (sourceId: string, path: string, manifestSha256 = MANIFEST) =>
  focusOn({ board: { sourceId, manifestSha256 }, sourcePath: `${path}board.kicad_sch`, svgPath: `${path}s.svg` })

// Holds `Date.now()` for the store. The tables of `test.each` are built before this hook runs,
// which is why the builders use the constant and not the clock.
beforeEach(() => void vi.setSystemTime(NOW))

/**
 * The storage returns nothing and keeps nothing, so each store starts from its defaults and no
 * test sees another's state.
 */
function openProject() {
  const store = createUiStore({ getItem: () => null, setItem() {} })
  store.getState().setActiveProject('amp')
  return store
}

test('a request shows the component once, and the way back leads to where the user was', async () => {
  const { getState } = openProject()
  getState().setWorkspaceArea('parts')
  // Lets waiting microtasks run, so that this move and the request don't fall into one synchronous
  // step.
  await Promise.resolve()
  const first = focusOn()
  getState().requestSchematicFocus(first, CORE, single)
  expect(getState()).toMatchObject({ boardTab: 'schematic', schematicFocus: { focus: first, endpoint: CORE } })
  await Promise.resolve()
  // The second request comes while the first is shown and takes over its `returnTo`. Otherwise the
  // way back would lead to the sheet of R1 and not to the parts.
  getState().requestSchematicFocus(focusOn({ reference: 'R2' }), CORE, single)
  expect(getState().schematicFocus?.focus.reference).toBe('R2')

  getState().clearSchematicFocus()
  expect(getState()).toMatchObject({ workspaceArea: 'parts', boardTab: 'bom', schematicFocus: null })
  // Still fresh, as the clock stands still, and refused only because its id was seen.
  getState().requestSchematicFocus(first, CORE, single)
  expect(getState().schematicFocus).toBeNull()
})

test('moving on ends the focus, going back does not', async () => {
  const { getState } = openProject()
  getState().requestSchematicFocus(focusOn(), CORE, single)
  await Promise.resolve()
  // Going back changes the tab but must leave the focus in place; choosing a tab afterwards must
  // end it.
  getState().navigateBack()
  expect(getState()).toMatchObject({ boardTab: 'pcb', schematicFocus: { endpoint: CORE } })
  getState().setBoardTab('cad')
  expect(getState().schematicFocus).toBeNull()
})

// Each row spoils one thing in an acceptable request. The two times lie just past their limits: an
// age of 31,000 ms against 30,000, and 6,000 ms ahead against 5,000.
test.each<[string, (state: ReturnType<typeof openProject>) => void, Partial<SchematicFocus>]>([
  ['31 s old', () => {}, { requestedAt: NOW - 31_000 }],
  ['6 s ahead of the clock', () => {}, { requestedAt: NOW + 6000 }],
  ['of another project', () => {}, { projectId: 'radio' }],
  ['over the settings', ({ getState }) => getState().setSettingsOpen(true), {}],
  ['over the inventory', ({ getState }) => getState().setInventoryOpen(true), {}],
  ['from another core service', ({ getState }) => getState().setNavigationEndpoint('http://b'), {}],
  [
    'during an unfinished edit',
    ({ getState }) => getState().setProjectExitBlock('notes', { projectId: 'amp', message: 'Save.' }),
    {},
  ],
])('a request is refused for good when it comes %s', (_case, prepare, changes) => {
  const store = openProject()
  prepare(store)
  const focus = focusOn(changes)
  store.getState().requestSchematicFocus(focus, CORE, single)
  expect(store.getState().schematicFocus).toBeNull()
  // A refused request is entered too, so it can't come through later, say once the settings are
  // closed. The entry holds the time of the request, not that of its arrival.
  expect(store.getState().schematicFocusSeen).toEqual({ [`${CORE}/${focus.id}`]: focus.requestedAt })
})

// The last column is the expected instance. Null means that the focus fits and has no board,
// undefined that it doesn't fit.
test.each<[string, SchematicFocus, ProjectBoardSources, string | null | undefined]>([
  ['the only board', focusOn(), single, null],
  ['a board of its own', onBoard('psu', 'boards/psu/'), assembly, 'psu-1'],
  ['the board at the root', onBoard('main', ''), assembly, 'main-1'],
  ['no board named in an assembly', focusOn(), assembly, undefined],
  ['a board named in a project without', onBoard('main', ''), single, undefined],
  ['an assembly that has changed', onBoard('main', '', 'd'.repeat(64)), assembly, undefined],
  ["another board's file", onBoard('main', 'boards/psu/'), assembly, undefined],
  ['a folder that begins alike', onBoard('psu', 'boards/psu2/'), assembly, undefined],
  ['a board without a schematic', onBoard('spare', 'boards/spare/'), assembly, undefined],
])('a focus fits %s', (_case, focus, sources, instanceId) => {
  const scope = schematicFocusScope(focus, sources)
  // Gives null both for no scope and for a scope without a board, so the next line has to tell
  // these two apart.
  expect(scope && (scope.board?.instanceId ?? null)).toBe(instanceId === undefined ? null : instanceId)
  expect(scope === null).toBe(instanceId === undefined)
})

test('the marks hold only on the files in which the component was found', async () => {
  const digest = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad' // of "abc"
  const focus = focusOn({ sourceSha256: digest, svgSha256: digest })
  expect(await schematicFocusFilesMatch(focus, 'abc', 'abc')).toBe(true)
  // Only the drawing differs here: one file that doesn't match is enough to refuse.
  expect(await schematicFocusFilesMatch(focus, 'abc', 'abcd')).toBe(false)
})

/**
 * Equal but for their ids, by which the cases tell which of the two was picked.
 */
const found = focusOn()
const other = focusOn()

// Several rows hold two candidates to fix the order of search. A failed part is skipped and the
// search goes on to `json`, but inside `result` failed content also rules out the object around
// it.
test.each<[string, unknown, SchematicFocus | null]>([
  ['itself', { focus: found, json: { focus: other } }, found],
  ['its content before its JSON', { json: { focus: other }, structured_content: { focus: found } }, found],
  ['the content of an inner result', { result: { structuredContent: { focus: found } } }, found],
  ['not a failure', { isError: true, focus: found }, null],
  ['not a failed part', { structuredContent: { isError: true, focus: found }, json: { focus: other } }, other],
  ['not a result whose content failed', { result: { focus: found, structuredContent: { isError: true } } }, null],
  ['not a list', [{ focus: found }], null],
  ['not something else', { focus: { ...found, points: [] } }, null],
])('a tool result holds the focus in %s', (_case, output, expected) =>
  expect(schematicFocusFromResult(output)).toEqual(expected),
)

// The choices are found one level deeper than a focus would be, in the structured content within
// `json`. Failed content discards them although the outer result reports no failure itself.
test('a tool result holds the sheets to choose from', () => {
  const sheet = { identity: 'i', hierarchyPath: '/', sourcePath: 'board.kicad_sch' }
  const focusChoices = {
    projectId: 'amp',
    reference: 'R1',
    expectedHierarchyRevision: MANIFEST,
    sheets: [sheet, sheet],
  }
  expect(schematicFocusChoicesFromResult({ json: { structuredContent: { focusChoices } } })).toEqual(focusChoices)
  expect(schematicFocusChoicesFromResult({ structuredContent: { isError: true, focusChoices } })).toBeNull()
})
