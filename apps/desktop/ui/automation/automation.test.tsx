import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { composerHandlers } from '../chat/composer/composer-handlers.ts'
import { SCREENS } from '../state/screens.ts'
import { partScopeKey, usePartSelection } from '../drawings/selection/part-selection.ts'
import { useCinemaStore } from '../routing/playback/playback.ts'
import { useUiStore } from '../state/ui-store.ts'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { automationApi } from './automation-api.ts'

const { __invoke: invoke, find } = automationApi
const page = document.createElement('main')

// Passing true replaces the whole UI state instead of merging, so keys set by an earlier test
// don't survive.
beforeEach(() => {
  document.body.append(page)
  delete document.body.dataset['testid'] // left by earlier test files that rendered something
  useUiStore.setState(useUiStore.getInitialState(), true)
})
// Handlers and runtime are globals; a leftover send function would make the composer look mounted
// to the next test.
afterEach(() => {
  page.remove()
  Object.assign(composerHandlers, { send: null, canSend: null, canSelectAgent: null, setAgent: null })
  delete window.__orvenixRuntime
})

test('what people would click comes first, in reading order', () => {
  page.innerHTML = `
    <h2>Send settings</h2>
    <button disabled>Send</button>
    <button>Send</button> <button>Send</button>
    <button hidden>Send</button>
    <label>Sending <input type="checkbox"></label>
    <div role="group" aria-label="Resend everything"></div>`
  // An enabled button gets 90 for its exact text, 10 for being short and 3 for being interactive:
  // 103. Being disabled costs 5, hence 98. The checkbox matches by the start of its label, 72 + 10
  // + 3 = 85, and the heading and label get 65 + 10 = 75. The hidden button and the empty group
  // have no area and drop out.
  const found = find('send ', 20).map(
    ({ score, role, text, disabled }) => `${score} ${role} ${text}${disabled ? '!' : ''}`,
  )
  expect(found).toEqual([
    '103 button Send',
    '103 button Send',
    '98 button Send!',
    '85 checkbox on',
    '75 heading Send settings',
    '75 label Sending',
  ])
  // A blank query finds nothing, a limit of 0 still gives one match, and regex characters are
  // taken as plain text.
  expect([find(' '), find('send', 0).length, find('[.*').length]).toEqual([[], 1, 0])
})

// Covers the order in which names are looked up and how texts are shortened: a title wins over a
// placeholder, the unknown id x is skipped, a password's value is left out, and 300 characters
// become 199 plus an ellipsis.
test.each([
  ['<input placeholder="Board name" title="Name">', { name: 'Name', role: 'textbox' }],
  ['<p id="a">Name  of</p><p id="b">board</p><input aria-labelledby="a x b">', { name: 'Name of board' }],
  [
    '<label for="n">Name</label><input id="n" type="number" value="4">',
    { name: 'Name', text: '4', role: 'spinbutton' },
  ],
  ['<select aria-label="Name"><option>One<option selected>Two</select>', { text: 'Two', role: 'combobox' }],
  ['<input type="password" aria-label="Name" value="secret">', { text: '', role: 'textbox' }],
  [`<button data-testid="name">${'x'.repeat(300)}</button>`, { text: `${'x'.repeat(199)}…`, testid: 'name' }],
])('%s is described', (html, description) => {
  page.innerHTML = html
  // The label element is a candidate too and matches the same query, so it is passed over to reach
  // the control.
  expect(find('name').find(({ role }) => role !== 'label')).toMatchObject(description)
})

test('a selector begins at the nearest element with a name of its own', () => {
  page.innerHTML = `
    <div data-testid='a "b"'><p><a href="#x">Alpha</a></p><p><a href="#x">Beta</a></p></div>
    <ul id="list"><li data-testid="row">Gamma</li><li data-testid="row">Delta</li></ul>
    <button data-testid="go">Omega</button>`
  // Beta's link has no name of its own, so its path climbs to the div, whose quotes must be
  // escaped. Both rows share a testid, which therefore can't serve as an anchor, and Delta is
  // counted from the list's id instead.
  const refs = ['Beta', 'Delta', 'Omega'].map((text) => find(text)[0]?.ref ?? '')
  expect(refs).toEqual([
    '[data-testid="a \\"b\\""] > p:nth-of-type(2) > a',
    '#list > li:nth-of-type(2)',
    '[data-testid="go"]',
  ])
  // Reading the selectors back through the document shows that each leads to the element it was
  // made for.
  expect(refs.map((ref) => document.querySelector(ref)?.textContent)).toEqual(['Beta', 'Delta', 'Omega'])
})

// The second project is named "1", like the id of the first, so a lookup by name first would open
// the wrong one.
test('projects are found by id before name, and by name in any case', async () => {
  const project = (id: string, name: string) => ({ id, name, path: `/projects/${id}` })
  const { client } = coreThat(() => [project('1', 'Lamp'), project('2', '1'), project('3', 'Radio')])
  window.__orvenixRuntime = { client, coreInfo: null }
  await expect(invoke('selectProject', ['Clock'])).rejects.toThrow(
    'project not found: Clock (known: Lamp [1], 1 [2], Radio [3])',
  )
  await expect(invoke('selectProject')).rejects.toThrow('known: Lamp [1]')
  expect(await invoke('selectProject', ['1'])).toMatchObject({ name: 'Lamp', activeProjectId: '1' })
  // With Lamp already open, choosing Radio only requests leaving it: the answer names project 3
  // while project 1 is still active.
  expect(await invoke('selectProject', ['radio'])).toMatchObject({ projectId: '3', activeProjectId: '1' })
  expect(useUiStore.getState().projectExitRequested).toBe(true)
})

test('only the selection of the open project is cleared', async () => {
  const [open, other] = ['p', 'q'].map((projectId) => partScopeKey({ endpoint: 'http://localhost:1', projectId }))
  useUiStore.setState({ activeProjectId: 'p' })
  // The snapshot reports no selected component in both cases, so the store itself is read to tell
  // a cleared selection from one belonging to another project.
  const cleared = async (scope: string) => {
    usePartSelection.getState().select(scope, 'R1')
    expect(await invoke('clearSelection')).toMatchObject({ projectId: 'p', selectedComponent: null })
    return usePartSelection.getState().selection === null
  }
  expect([await cleared(open!), await cleared(other!)]).toEqual([true, false])
})

test('settings open only where there are any', async () => {
  const open = async (section?: string) => {
    await invoke('openSettings', [section])
    const { settingsOpen, settingsSection, profileOpen } = useUiStore.getState()
    return [settingsOpen, settingsSection, profileOpen]
  }
  const { settings, profile } = SCREENS
  // SCREENS is shared by the whole module graph, so the entries are put back even when an
  // expectation fails.
  onTestFinished(() => void Object.assign(SCREENS, { settings, profile }))
  SCREENS.settings = SCREENS.profile = null
  // With no screens registered, both calls succeed but leave everything closed.
  expect([await open('voice'), await open('auth')]).toEqual(Array(2).fill([false, null, false]))
  SCREENS.settings = SCREENS.profile = () => null
  expect(await open('auth')).toEqual([false, null, true])
  // The profile stays open from the call before; opening settings doesn't close it.
  expect(await open('voice')).toEqual([true, 'voice', true])
  expect(await open()).toEqual([true, null, true])
})

test('a recorded routing run is played', async () => {
  useCinemaStore.setState(useCinemaStore.getInitialState(), true)
  // No runtime is set yet, so loading stops before any request.
  await expect(invoke('cinema.load', ['r1'])).rejects.toThrow('core client not ready')
  // The recording has one JSON frame per line, numbered from 0, so the last of the three has
  // cursor 2.
  const frames = [0, 1, 2].map((seq) => ({ kind: 'frame', runId: 'r1', seq, event: { kind: 'attempt' }, shapes: [] }))
  const recording = frames.map((frame) => JSON.stringify(frame)).join('\n')
  // Only paths with /r1/ get the recording; r2 gets an empty body, which counts as a run without
  // frames.
  const { client } = coreThat((path) => new Response(path.includes('/r1/') ? recording : ''))
  window.__orvenixRuntime = { client, coreInfo: null }
  await expect(invoke('cinema.load', ['r2'])).rejects.toThrow('run r2 has no frames (unknown run id?)')
  expect(await invoke('cinema.load', ['r1'])).toMatchObject({ activeRunId: 'r1', runIds: ['r1'], frames: 3, cursor: 2 })
  // Seeking stops following the live end, and goLive returns to the last frame and follows again.
  expect(await invoke('cinema.seek', [1])).toMatchObject({ cursor: 1, followLive: false })
  expect(await invoke('cinema.goLive')).toMatchObject({ cursor: 2, followLive: true })
  expect(await invoke('cinema.setView', ['board'])).toMatchObject({ viewMode: 'board' })
  expect(await invoke('toggleLayer', [1])).toMatchObject({ hiddenLayers: [1] })
  expect(automationApi.state()).toMatchObject({ boardTab: 'cinema', cinema: { frames: 3, result: null } })
})

test('a message leaves through the composer', async () => {
  const draft = () => Object.values(useUiStore.getState().drafts).join()
  const nothing = { sent: false, threadId: null, elapsedMs: expect.any(Number) }
  expect(await invoke('send')).toEqual({ ...nothing, reason: 'composer is empty (call setComposer first)' })
  expect(await invoke('sendMessage', ['Route it'])).toMatchObject({
    sent: false,
    reason: 'composer is not mounted (core not ready or no chat view)',
  })
  // The text was put into the composer before sending was refused, so the draft remains.
  expect(draft()).toBe('Route it')

  let ready = false
  composerHandlers.canSend = () => ready
  composerHandlers.setAgent = (agent) => agent === 'codex'
  composerHandlers.send = () => {
    // The key is taken before the active thread changes, and the draft under it is cleared 20 ms
    // later. This imitates a page that moves to the new chat while sending; send must keep
    // watching the key it began with.
    const key = automationApi.state().activeThreadId ?? '__new__'
    useUiStore.getState().setActiveThread('new')
    setTimeout(() => useUiStore.getState().setDraft(key, ''), 20)
  }
  // The composer gets ready only after 60 ms, so send has to wait for it instead of giving up at
  // once.
  setTimeout(() => (ready = true), 60)
  // The agent is refused before the text is set or sent.
  expect(await invoke('sendMessage', ['Route it', 'another'])).toEqual({
    ...nothing,
    reason: 'agent "another" is not offered by the composer',
  })
  expect(await invoke('sendMessage', ['Route it', 'codex'])).toMatchObject({
    sent: true,
    threadId: 'new',
    agent: 'codex',
  })
  expect(draft()).toBe('')
})

test('a composer that never gets ready is given up after 20 s', async () => {
  composerHandlers.send = vi.fn<() => void>()
  composerHandlers.canSend = () => false
  await invoke('setComposer', ['Route it'])
  // The faked clock lets the 20 s pass at once; 20,100 ms goes just beyond the deadline.
  vi.useFakeTimers()
  const answer = automationApi.send()
  await vi.advanceTimersByTimeAsync(20_100)
  expect(await answer).toMatchObject({ sent: false, reason: expect.stringContaining('composer is not ready to send') })
  expect(composerHandlers.send).not.toHaveBeenCalled()
})

// "constructor" is inherited and not an own member, names beginning with two underscores are
// barred, and state is a function with no page of its own. "version" is found but is a number.
test.each([
  ['state.page', 'unknown'],
  ['constructor', 'unknown'],
  ['__invoke', 'unknown'],
  ['version', 'not callable'],
])('the action "%s" is %s', async (action, reason) => {
  await expect(invoke(action)).rejects.toThrow(reason)
})

test('refusals reach those who wait for the answer', async () => {
  // These calls must reject and not throw: a synchronous throw would end the test while the array
  // is still being built.
  const refusals = [
    automationApi.openThread(''),
    automationApi.openTab('x' as 'pcb'),
    automationApi.openSettings('x' as 'auth'),
    automationApi.cinema.seek(1.5),
    automationApi.toggleLayer(-1),
    automationApi.cinema.setView('x' as 'board'),
    automationApi.cinema.load(''),
  ]
  expect(await Promise.all(refusals.map((refusal) => refusal.catch(({ message }: Error) => message)))).toEqual([
    'thread id is required',
    expect.stringContaining('unknown board tab "x" (expected schematic, pcb, '),
    expect.stringContaining('unknown settings section "x" (expected agents, kicad, '),
    'seek index must be a non-negative integer',
    'layer must be a non-negative integer',
    'view mode must be board or activity, got "x"',
    'run id is required',
  ])
})

test('a script in the page can wait', async () => {
  // The palette opens after the first check, so the wait has to poll again before it gets a value.
  setTimeout(() => useUiStore.getState().setPaletteOpen(true), 20)
  expect(await automationApi.waitFor((state) => state.paletteOpen && [state.boardTab])).toMatchObject({
    value: ['pcb'],
  })
  // What React draws refers to React's own data, in circles.
  Object.assign(page, { __reactFiber$: { stateNode: page } })
  // The circle makes JSON.stringify throw, and the wait then answers with true in place of the
  // element.
  expect(await automationApi.waitFor((_state, { body }) => body.querySelector('main'), 50)).toMatchObject({ ok: true })
  const failing = () => {
    throw new Error('not yet')
  }
  // At the timeout, the error from the last attempt is reported.
  expect(await automationApi.waitFor(failing, 50)).toMatchObject({ ok: false, error: 'not yet' })
  await expect(invoke('waitFor', ['true'])).rejects.toThrow('string predicates are evaluated by the automation bridge')
})
