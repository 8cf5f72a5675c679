/*
 * Drives the rendered palette by keyboard and mouse against a core that answers from a table, and
 * checks the rows shown and the state of the UI store. A test first sets the project or layout in
 * the store, then calls showPalette, which renders, opens and waits for the focus. Rows change
 * after rendering and searching, so most expectations on them poll.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import { CommandPalette } from './command-palette.tsx'
import { useUiStore } from '../../state/ui-store.ts'

fillScreens()
// The second argument replaces the whole state instead of merging, so nothing that one test leaves
// in the store reaches the next.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

const thread = (id: string, projectId: string | null, title: string) => ({ id, projectId, title, pinned: id === 't1' })

/**
 * Keys are the method and the path with its encoded query. Two projects share one name, and the
 * found title belongs to another project than `amp`, so that telling apart and filtering can both
 * be tested.
 */
const answers: Record<string, unknown> = {
  'GET /projects': [
    { id: 'amp', name: 'Amp' },
    { id: 'amp-2', name: 'Amp' },
  ],
  'GET /threads': [thread('t1', 'amp', 'Power stage'), thread('t2', null, '')],
  'GET /threads?projectId=amp': [thread('t1', 'amp', 'Power stage')],
  'GET /projects/amp/board-sources': { projectId: 'amp', mode: 'assembly', sources: [] },
  'GET /search/results?q=gerbers%20export&offset=0': new Promise(() => {}), // goes on searching
  'GET /search/results?q=fuse&offset=0': {
    titles: [thread('t9', 'radio', 'The fuse')],
    messages: [{ thread: thread('t1', 'amp', 'Power stage'), message: { id: 'm7' }, snippet: '… add a fuse of 2 A …' }],
  },
}

const nothingFound = { titles: [], messages: [] }
/**
 * Typing passes through shorter queries, such as `fu` on the way to `fuse`; those searches find
 * nothing, and other unlisted requests get an empty list.
 */
const answer = (request: string) => answers[request] ?? (request.startsWith('GET /search') ? nothingFound : [])

const palette = page.getByRole('dialog', { name: 'Command palette' })
const items = () =>
  palette
    .getByRole('option')
    .elements()
    .map((item) => item.textContent)
const open = () => useUiStore.getState().setPaletteOpen(true)

/**
 * Keys go to whatever has the focus, so a test may type only after the input has it.
 */
async function showPalette() {
  await render(<CommandPalette />, coreThat(answer).options)
  open()
  await expect.element(palette.getByRole('combobox')).toHaveFocus()
}

test('on the canvas every word counts, in any order, and views open in their area', async () => {
  useUiStore.getState().setActiveProject('amp')
  await showPalette()
  await expect.element(palette.getByText('Boards', { exact: true })).toBeVisible() // several of them
  // The board sources answer `assembly`, for which the boards area offers fewer views.
  expect(items()).not.toContain('Routing')
  await userEvent.keyboard('gerbers export')
  // The search for this query never settles, so its loading row stays and can be expected exactly.
  await expect.poll(items).toEqual(['Export files', 'Searching messages…'])
  await userEvent.keyboard('{Enter}')
  expect(useUiStore.getState()).toMatchObject({ workspaceArea: 'outputs', boardTab: 'files', paletteOpen: false })

  open()
  // Picking emptied the query, so typing starts afresh. On the canvas matches score alike, and
  // within a group a label that begins with the query goes first.
  await userEvent.keyboard('status')
  await expect.poll(() => items()[0]).toBe('Status')
  // Selecting all first makes the new word replace `status` instead of following it.
  await userEvent.keyboard('{Control>}a{/Control}place')
  await expect.poll(() => items()[0]).toBe('Placement')
})

test('it begins at what was picked last, and Enter alone never closes the project', async () => {
  useUiStore.getState().setActiveProject('amp')
  await showPalette()
  // A locator looks the element up anew at each use, so it also serves after the palette reopens.
  const chosen = palette.getByRole('option', { selected: true })
  await expect.element(chosen).not.toHaveTextContent('Close project')
  await userEvent.keyboard('gerbers export')
  await expect.poll(() => items()[0]).toBe('Export files')
  await userEvent.keyboard('{Enter}')
  open()
  await expect.element(chosen).toHaveTextContent('Export files')
})

test('of two projects with one name the chosen one opens', async () => {
  await showPalette()
  await userEvent.keyboard('amp')
  await expect.poll(() => items().slice(0, 2)).toEqual(['Amp', 'Amp'])
  // The first of the two equal rows is selected after typing; one step down reaches `amp-2`, which
  // only the id distinguishes.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(useUiStore.getState().activeProjectId).toBe('amp-2')
})

test('messages are found in the chats of the open project, and open at the place', async () => {
  useUiStore.getState().setActiveProject('amp')
  await showPalette()
  await userEvent.keyboard('fuse')
  // `The fuse` is missing because its thread lies in `radio`, while the open project is `amp`.
  await expect.poll(items).toEqual(['… add a fuse of 2 A …'])
  await palette.getByText('add a fuse').click()
  expect(useUiStore.getState()).toMatchObject({ activeThreadId: 't1', focusMessageId: 'm7', paletteOpen: false })
})

test('the classic layout ranks what resembles the query, and lists chats until a search takes over', async () => {
  useUiStore.getState().setCanvasMode(false)
  await showPalette()
  expect(items().filter((item) => /DRC/.test(item ?? ''))).toEqual([]) // no project, no board
  await expect.element(palette.getByRole('option', { name: 'Untitled' })).toBeVisible()
  expect(items()).toContain('Power stagepinned')
  // The letters skip the `a` of `branch`: the default filter accepts that, whereas the canvas rule
  // would need `brnch` as it stands within the terms.
  await userEvent.keyboard('brnch')
  await expect.poll(() => items()[0]).toMatch(/^Branch chat/)
  expect(items()).not.toContain('Power stagepinned')
})

test('Escape empties the query, the shortcut keeps it', async () => {
  await showPalette()
  await userEvent.keyboard('amp')
  // Closes through the store alone, as the shortcut does, and so passes by the handler that
  // empties the query.
  useUiStore.getState().setPaletteOpen(false)
  await expect.element(palette).not.toBeInTheDocument()
  open()
  await expect.element(palette.getByRole('combobox')).toHaveValue('amp')
  await userEvent.keyboard('{Escape}')
  await expect.element(palette).not.toBeInTheDocument()
  open()
  await expect.element(palette.getByRole('combobox')).toHaveValue('')
})
