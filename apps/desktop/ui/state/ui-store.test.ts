/*
 * Exercises the UI store through its own actions, with a map in memory standing in for the
 * browser's storage. A test of the stored record seeds or writes a text, then builds another store
 * on the same storage, which plays either a restarted page or a second window. The tests of Back
 * instead wait between actions, because changes made without a wait count as one step. Most
 * expectations are partial matches, so fields that they don't name may have any value.
 */
import { expect, test, vi } from 'vitest'
import type { AssemblySelection } from '../../data/inspections/assembly.ts'
import { createUiStore } from './ui-store.ts'

/**
 * Has to equal the `UI_THEME_STORAGE_KEY` that `readRecord` and `recordWriter` use. Under another
 * key a seeded record would go unnoticed and `storage.getItem(KEY)` would give null.
 */
const KEY = 'orvenix.ui'

/**
 * A string is stored as it is, so that a test can seed text that is no JSON; an object is
 * serialized first. Without a record `getItem` gives null, as a browser does for a missing key.
 */
function storageWith(record?: object | string) {
  const texts = new Map<string, string>()
  if (record) texts.set(KEY, typeof record === 'string' ? record : JSON.stringify(record))
  return {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
  }
}

const loaded = (record: object | string) => createUiStore(storageWith(record)).getState()

/** A store with a project open, at a point where its next change is a step of its own. */
async function openProject(id = 'amp') {
  // The wait ends the step in which the project was opened. Without it the first change of a test
  // would merge with the opening, and Back would have one step less to return to.
  const store = createUiStore(storageWith())
  store.getState().setActiveProject(id)
  await nextStep()
  return store
}

/** Changes made in one go are one step of the history. */
const nextStep = () => Promise.resolve()

/**
 * Two selections of a project differ in their instance alone. The digest has the 64 hex digits of
 * a SHA-256.
 */
const selection = (instanceId: string, projectId = 'amp'): AssemblySelection => ({
  projectId,
  instanceId,
  sourceId: 'main',
  manifestSha256: 'a'.repeat(64),
})

// No timers are needed: the record stays far below `QUICK_RECORD`, so each action has written it
// before the next one runs. The palette is opened to show the opposite case, a page field that is
// not in `FIELDS` and so comes back closed.
test('a restart brings back where the user was and what they were writing', () => {
  const storage = storageWith()
  const before = createUiStore(storage).getState()
  before.setActiveProject('amp')
  before.setBoardTab('drc')
  before.setDraft('__new__:amp', 'Add a fuse.')
  before.setNotesDraft('amp', { base: 'Two layers.', content: 'Four layers.' })
  before.setThemeId('plain-light')
  before.setPaletteOpen(true)

  expect(createUiStore(storage).getState()).toMatchObject({
    activeProjectId: 'amp',
    workspaceArea: 'review',
    boardTab: 'drc',
    workspaceByProject: { amp: { area: 'review', tab: 'drc' } },
    drafts: { '__new__:amp': 'Add a fuse.' },
    notesDrafts: { amp: { base: 'Two layers.', content: 'Four layers.' } },
    themeId: 'plain-light',
    paletteOpen: false,
    navigationHistory: [],
  })
})

test('an output that is kept in one window stays kept, whatever another one remembers', () => {
  const windows = new EventTarget()
  // Both stores must be created while the stub is in place, since it leads the listeners that they
  // add to `windows`, where the test can reach them.
  vi.stubGlobal('addEventListener', windows.addEventListener.bind(windows))
  const storage = storageWith()
  const here = createUiStore(storage)
  const there = createUiStore(storage)
  vi.unstubAllGlobals()
  const choice = { sourceSha256: 'a', artifactSha256: 'b', receiptSha256: 'c', keptAt: '' }
  here.getState().setKeptOutputChoice('drawing', choice)
  // The map sends no storage events, so the test sends one by hand. A plain `Event` has no `key`
  // or `newValue`, hence the assignment.
  windows.dispatchEvent(Object.assign(new Event('storage'), { key: KEY, newValue: storage.getItem(KEY) }))
  // This write covers the whole record. Only the `WRITTEN` fields are merged with what is stored;
  // `keptOutputChoices` comes from this window's own state, so without the event its empty map
  // would replace the choice.
  there.getState().setDraft('t1', 'Hello')
  expect(createUiStore(storage).getState().keptOutputChoices).toEqual({ drawing: choice })
})

// No storage event is sent here, so the merge in `recordWriter` does all the work: a window
// applies only the entries that it changed itself to the record that it finds.
test('what is written in one window outlasts whatever is done in another', () => {
  const storage = storageWith()
  const here = createUiStore(storage).getState()
  const there = createUiStore(storage).getState()
  here.setNotesDraft('amp', { base: '', content: 'Four layers.' })
  here.setDraft('t1', 'Add a fuse.')
  there.setDraft('t2', 'Hello')
  there.setBoardTab('drc')
  // The other window has written since, so the stored text is no longer this window's last one and
  // is read again. Only `t1` differs from what this window had saved; `t2`, which it has never
  // seen, stays.
  here.setDraft('t1', '')
  expect(createUiStore(storage).getState()).toMatchObject({
    drafts: { t2: 'Hello' },
    notesDrafts: { amp: { content: 'Four layers.' } },
  })
})

test('the stored record has the form that other versions read', () => {
  const storage = storageWith()
  createUiStore(storage).getState().setDraft('t1', 'Hello')
  const record = JSON.parse(storage.getItem(KEY)!)
  expect(Object.keys(record)).toEqual(['state', 'version'])
  expect(record.version).toBe(7)
  // The order is that of `INITIAL_PERSISTED_FIELDS`. All fields are there after a single change,
  // because each write puts the whole state together. A field that is added, removed or moved
  // there must be changed here too.
  expect(Object.keys(record.state).join(' ')).toBe(
    'themeId canvasMode assistantOpen keptOutputChoices workspaceArea workspaceByProject workspaceTabsByProject ' +
      'assemblyBoardByProject assemblyMapLayouts boardComparisonByProject sidebarOpen boardOpen activeThreadId ' +
      'activeProjectId pinnedProjectIds recentProjectsByEndpoint sidebarListTab boardTab stencilThicknessByProject ' +
      'drafts draftBoardContexts attachments whatsNewSeenId notesDrafts',
  )
})

// In the first case a write fails twice, with the long drafts and without them, and both errors
// are swallowed. In the second, reading fails as well, and the store starts from the initial
// values.
test.each([
  ['refuses a write', { getItem: () => null, setItem: () => fail('QuotaExceededError') }],
  ['may not be read', { getItem: () => fail('SecurityError'), setItem: () => fail('SecurityError') }],
])('the page works on when its storage %s', (_case, storage) => {
  const store = createUiStore(storage)
  store.getState().setDraft('t1', 'Hello')
  expect(store.getState().drafts).toEqual({ t1: 'Hello' })
})

test('a draft that is too long for the storage hinders no short one, and long ones only while it is there', () => {
  vi.useFakeTimers()
  const storage = storageWith()
  const { setItem } = storage
  // Plays a quota of five million characters. A record with `t0` alone fits; one with `t1`
  // doesn't, since the draft itself has that length and the rest of the record comes on top.
  storage.setItem = (key, text) => (text.length > 5e6 ? fail('QuotaExceededError') : setItem(key, text))
  const { setDraft } = createUiStore(storage).getState()
  const long = 'x'.repeat(2e5)
  setDraft('t0', long)
  // Written at once, as the record before it had about 200,000 characters. The storage refuses it,
  // and the second try leaves out every draft from `LONG_DRAFT` up, so `t0` goes too. The refused
  // length still counts, which makes the next write wait.
  setDraft('t1', 'x'.repeat(5e6))
  setDraft('t2', 'Hello')
  // The write of `t2` waits for `REST_MS`, because the last record was longer than `QUICK_RECORD`.
  vi.runAllTimers()
  expect(createUiStore(storage).getState().drafts).toEqual({ t2: 'Hello' })
  // With `t1` gone everything fits again. `t0` returns although nobody touched it: the writer
  // remembers as saved only what the storage took, so `t0` counts as changed.
  setDraft('t1', '')
  vi.runAllTimers()
  vi.useRealTimers()
  expect(createUiStore(storage).getState().drafts).toEqual({ t0: long, t2: 'Hello' })
})

/**
 * Returns `never`, so that it can stand wherever an expression of another type is expected.
 */
function fail(message: string): never {
  throw new Error(message)
}

// Text that can't be parsed gives the initial values. Version 7 is taken as it stands, without a
// check of its tab. Any other version goes through `migrate`, a newer one too, but only an older
// one has its layout reset: 6 turns `canvasMode` on, 8 leaves it off. The area is derived from the
// stored tab before an unknown tab becomes `schematic`, which is why `gerbers` ends in `boards`.
test.each<[string, object | string, object]>([
  ['no JSON', '{"state":', { boardTab: 'pcb', themeId: null }],
  ['no record', '[1]', { boardTab: 'pcb' }],
  ['an unknown theme', { state: { themeId: 'dark', boardTab: 'cad' }, version: 7 }, { themeId: null, boardTab: 'cad' }],
  [
    'an older version: the canvas opens in the area of the stored view',
    { state: { boardTab: 'drc', canvasMode: false, assistantOpen: true, sidebarOpen: false }, version: 6 },
    { boardTab: 'drc', workspaceArea: 'review', canvasMode: true, assistantOpen: false, sidebarOpen: false },
  ],
  [
    'an older version with a view that is gone',
    { state: { boardTab: 'gerbers' }, version: 6 },
    { boardTab: 'schematic', workspaceArea: 'boards' },
  ],
  [
    'a newer version keeps its layout',
    { state: { boardTab: 'x', sidebarListTab: 'y', canvasMode: false, workspaceArea: 'parts' }, version: 8 },
    { boardTab: 'schematic', sidebarListTab: 'projects', canvasMode: false, workspaceArea: 'parts' },
  ],
  [
    'the one new-chat draft of earlier versions goes to the project that was open',
    { state: { activeProjectId: 'amp', drafts: { __new__: 'Hi', t1: 'Yes' } }, version: 5 },
    { drafts: { '__new__:amp': 'Hi', t1: 'Yes' } },
  ],
  [
    'unless the project has a draft of its own',
    { state: { activeProjectId: 'amp', drafts: { __new__: 'Hi', '__new__:amp': 'Ho' } }, version: 5 },
    { drafts: { __new__: 'Hi', '__new__:amp': 'Ho' } },
  ],
])('reads a stored record: %s', (_case, record, expected) => expect(loaded(record)).toMatchObject(expected))

test('Back walks through the steps, each action being one', async () => {
  const store = await openProject()
  const { setBoardTab, setWorkspaceArea, setAssemblyBoard, navigateBack } = store.getState()
  const location = () => {
    const { workspaceArea, boardTab, assemblyBoardByProject } = store.getState()
    return [workspaceArea, boardTab, assemblyBoardByProject['amp']?.instanceId ?? null]
  }

  // These three calls are one step, so Back never stops at `review`: choosing the schematic has
  // already led on to `boards`.
  setWorkspaceArea('review')
  setBoardTab('schematic') // the same action goes on
  setAssemblyBoard(selection('left'))
  await nextStep()
  setAssemblyBoard(selection('right'))
  await nextStep()
  setWorkspaceArea('overview')
  await nextStep()
  store.getState().rememberProjectFile('amp', 'README.md') // no step
  await nextStep()

  navigateBack()
  expect(location()).toEqual(['boards', 'schematic', 'right'])
  navigateBack()
  expect(location()).toEqual(['boards', 'schematic', 'left'])
  navigateBack()
  expect(location()).toEqual(['boards', 'pcb', null])
  // Three steps were made and three were taken back. Opening the project left none, and a further
  // Back changes nothing.
  expect(store.getState().navigationHistory).toEqual([])
  navigateBack()
  expect(location()).toEqual(['boards', 'pcb', null])
})

test('Back shows the file that was selected, and the history keeps 40 steps', async () => {
  const store = await openProject()
  store.getState().setWorkspaceArea('files')
  store.getState().rememberProjectFile('amp', 'notes/power.md')
  await nextStep()
  store.getState().setWorkspaceArea('parts')
  store.getState().navigateBack()
  expect(store.getState()).toMatchObject({
    workspaceArea: 'files',
    fileToReveal: { projectId: 'amp', path: 'notes/power.md' },
  })
  // Each round waits first and then switches to the other area, so that all 45 are real steps of
  // their own, more than the history holds.
  for (let step = 0; step < 45; step++) {
    await nextStep()
    store.getState().setWorkspaceArea(step % 2 ? 'parts' : 'review')
  }
  expect(store.getState().navigationHistory).toHaveLength(40)
})

test('a history belongs to one project on one core service', async () => {
  const store = await openProject()
  const { setNavigationEndpoint, setBoardTab, closeProject } = store.getState()
  setNavigationEndpoint('http://a')
  setBoardTab('drc')
  await nextStep()
  setNavigationEndpoint('http://a')
  expect(store.getState().navigationHistory).toHaveLength(1)
  setNavigationEndpoint('http://b')
  expect(store.getState().navigationHistory).toEqual([])
  // Without a change here the history would still be empty from the new endpoint, and closing
  // would prove nothing.
  setBoardTab('cad')
  closeProject()
  expect(store.getState().navigationHistory).toEqual([])
})

test('another project opens only after the first was closed, which an unfinished edit prevents', async () => {
  const store = await openProject()
  const { setActiveProject, setProjectExitBlock, closeProject, setActiveThread } = store.getState()
  store.getState().setBoardTab('notes')

  expect(setActiveProject('amp')).toBe(true)
  expect(store.getState().projectExitRequested).toBe(false)
  expect(setActiveProject('radio')).toBe(false)
  expect(store.getState()).toMatchObject({ activeProjectId: 'amp', projectExitRequested: true })
  setActiveThread('t1') // the question comes first
  expect(store.getState().activeThreadId).toBeNull()

  setProjectExitBlock('editor', { projectId: 'amp', message: 'Save the notes.' })
  // A block counts only for its own project: this one doesn't keep `amp` from closing, nor `radio`
  // from being opened later.
  setProjectExitBlock('elsewhere', { projectId: 'radio', message: 'Save.' })
  expect(closeProject()).toBe(false)
  setProjectExitBlock('editor', null)
  expect(closeProject()).toBe(true)
  expect(store.getState()).toMatchObject({
    activeProjectId: null,
    projectExitRequested: false,
    workspaceArea: 'boards',
  })

  expect(setActiveProject('radio')).toBe(true)
  expect(store.getState()).toMatchObject({ activeProjectId: 'radio', boardTab: 'pcb' })
  // Otherwise `radio` could not be closed, and `amp` would not open again.
  setProjectExitBlock('elsewhere', null)
  closeProject()
  setActiveProject('amp')
  expect(store.getState()).toMatchObject({ workspaceArea: 'files', boardTab: 'notes' })
})

test('an area opens with the view that it showed last', async () => {
  const { getState } = await openProject()
  const views = (steps: () => void) => {
    steps()
    return [getState().workspaceArea, getState().boardTab]
  }
  expect(views(() => getState().setWorkspaceArea('review'))).toEqual(['review', 'updates'])
  expect(views(() => getState().setWorkspaceTab('comments'))).toEqual(['review', 'comments'])
  // The overview has no view of its own, so the tab of the area before it stays.
  expect(views(() => getState().setWorkspaceArea('overview'))).toEqual(['overview', 'comments'])
  expect(views(() => getState().setBoardTab('3d'))).toEqual(['boards', '3d'])
  expect(views(() => getState().setWorkspaceArea('outputs'))).toEqual(['outputs', 'renders'])
  expect(views(() => getState().setWorkspaceArea('review'))).toEqual(['review', 'comments'])
})

test('a new chat asks where it goes, and opens where its project was left', () => {
  const { getState } = createUiStore(storageWith())
  getState().startNewChatInProject(null)
  expect(getState()).toMatchObject({ activeProjectId: null, projectPickerOpen: true, assistantOpen: true })
  getState().startNewChatInProject('amp')
  // The nonce went up once for the chat without a project and once for this one. The refused
  // request below leaves it at 2.
  expect(getState()).toMatchObject({ activeProjectId: 'amp', projectPickerOpen: false, composerFocusNonce: 2 })
  getState().startNewChatInProject('radio')
  expect(getState()).toMatchObject({ activeProjectId: 'amp', projectExitRequested: true, composerFocusNonce: 2 })
})

test('what is meant for another project changes nothing', async () => {
  const { getState } = await openProject()
  const finding = {
    selection: selection('left'),
    reportFingerprint: '{}',
    reportRowIndex: 0,
    reportItemIndex: 0,
    sourceSha256: 'b'.repeat(64),
    point: { x: 1, y: 2 },
    description: 'Clearance',
    itemDescription: 'Track',
  }
  getState().openAssemblyFinding(finding)
  expect(getState()).toMatchObject({ assemblyFinding: finding, assemblyBoardByProject: { amp: selection('left') } })

  const before = getState()
  getState().setAssemblyBoard(selection('right', 'radio'))
  getState().setAssemblyMapPosition('map', 'radio', 'left', { units: 'canvas-px', sourceId: 'main', x: 0, y: 0 })
  getState().setAssemblyMapPosition('map', 'amp', 'left', { units: 'canvas-px', sourceId: '', x: 0, y: 0 })
  getState().rememberProjectFile('radio', 'README.md')
  expect(getState()).toEqual(before)

  // The finding belongs to the instance `left`, so choosing another one ends it.
  getState().setAssemblyBoard(selection('right'))
  expect(getState()).toMatchObject({ assemblyFinding: null, assemblyBoardByProject: { amp: selection('right') } })
})

test('memories that grow with use drop their oldest entries', () => {
  const { getState } = createUiStore(storageWith())
  const names = (map: object) => Object.keys(map)
  // Fills both maps to their limit of 64. The letter in the keys matters: JavaScript lists
  // integer-like keys in ascending order, not in the order in which they were added.
  for (let view = 0; view < 64; view++) {
    getState().rememberPartsView(`p${view}`, { query: 'usb' })
    getState().setSchematicPage(`s${view}`, 'root')
  }
  getState().rememberPartsView('p0', { scrollTop: 9 })
  expect(getState().partsViewByProject['p0']).toMatchObject({ query: 'usb', scrollTop: 9, buildQuantity: '5' })
  getState().rememberPartsView('new', {})
  expect(names(getState().partsViewByProject)).not.toContain('p0') // made first, although just used

  // Unlike a parts view, a sheet that is set again moves to the end. That leaves `s1` as the
  // oldest, which `new` pushes out, and `s2` comes first.
  getState().setSchematicPage('s0', 'power')
  getState().setSchematicPage('new', 'root')
  expect(names(getState().schematicPageBySource).slice(0, 1)).toEqual(['s2'])

  // The limit is 20, so the 21st service pushes out `core0`. The visit to `radio` then moves
  // `core1` to the end, while repeating the latest visit leaves `core2` in front.
  for (let core = 0; core < 21; core++) getState().recordProjectVisit(`core${core}`, 'amp')
  getState().recordProjectVisit('core1', 'radio')
  getState().recordProjectVisit('core2', 'amp') // was the last one there, too
  const recent = getState().recentProjectsByEndpoint
  expect([names(recent).at(0), names(recent).at(-1), recent['core1']]).toEqual(['core2', 'core1', ['radio', 'amp']])
  expect(names(recent)).toHaveLength(20)
})

test('a sketch brings the message along that was begun before it had a project', () => {
  const { getState } = createUiStore(storageWith())
  const picture = { path: 'a.png', mime: 'image/png', label: 'a.png' }
  getState().setDraft('__new__', 'Like this')
  getState().addAttachment('__new__', picture)
  getState().adoptSketchProject('idea')
  // Changes nothing, because a project is open by now.
  getState().adoptSketchProject('late')
  expect(getState()).toMatchObject({
    activeProjectId: 'idea',
    drafts: { '__new__:idea': 'Like this', __new__: '' },
    attachments: { '__new__:idea': [picture], __new__: [] },
  })
})

test('opening one screen closes the others', () => {
  const { getState } = createUiStore(storageWith())
  const open = () => [getState().activeOpenSourceId, getState().inventoryOpen, getState().orderFlowOpen]
  getState().setInventoryOpen(true)
  getState().setOrderFlowOpen(true)
  expect(open()).toEqual([null, false, true])
  getState().setActiveOpenSourceId('lamp')
  expect(open()).toEqual(['lamp', false, false])
  getState().setActiveThread('t1')
  expect(open()).toEqual([null, false, false])

  // The section `auth` is shown in the profile window, so the settings stay closed.
  getState().setSettingsOpen(true, 'auth')
  expect(getState()).toMatchObject({ settingsOpen: false, profileOpen: true })
  // A source path is not kept in the `upload` mode.
  getState().setSketchOpen(true, 'upload', 'sketches/a.png')
  expect(getState()).toMatchObject({ sketchOpen: true, sketchSourcePath: null })
})
