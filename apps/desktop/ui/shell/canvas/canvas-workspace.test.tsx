/*
 * Runs the whole shell in a real browser against a core that answers from a function, and checks
 * what only layout, focus and several components together can show. Most tests open the project
 * "amp" with a chosen set of files, then act through buttons or directly through the UI store, and
 * wait for the result. Stores are shared by the module, so they are set back before each test.
 * Some tests put small screens of their own into the registries to reach a certain path.
 */
import { THEME_IDS } from '@orvenix/common/themes'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { Toolbar } from '../../kit/bars/toolbar.tsx'
import { useToolbarSlot } from '../../kit/bars/toolbar-slot.ts'
import { AppShell } from '../app-shell.tsx'
import { AREA_SCREENS, BOARD_VIEWS } from '../../state/board-views.ts'
import { SCREENS } from '../../state/screens.ts'
import { applyThemeIdTo } from '../../state/theme.ts'
import { useUiStore } from '../../state/ui-store.ts'

// Runs once, before any test, so that the shell finds its screens in the registries.
fillScreens()
beforeEach(async () => {
  // The second argument replaces the state instead of merging into it, so nothing from an earlier
  // test stays.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useRunsStore.setState(useRunsStore.getInitialState(), true)
  // A wide window is the starting point; tests of narrow ones set their own size before they
  // render.
  await page.viewport(1440, 920)
})

const thread = (id: string, title: string, archived = false) => ({ id, projectId: 'amp', title, archived })

/** Opens the workspace on a project with these files. */
async function openProject(files: string[], { mode = 'single', manifest = {} } = {}) {
  // The answers depend on the method and path alone. Whatever is not named gets an empty list,
  // except an order, whose answer is an object.
  const { options } = coreThat((request) => {
    // This id becomes part of the key under which recent projects are remembered, "core:c1".
    if (request === 'GET /health') return { coreId: 'c1' }
    if (request === 'GET /projects/amp')
      return { id: 'amp', name: 'Headphone amp', manifest, files: files.map((path) => ({ path })) }
    if (request === 'GET /projects/amp/board-sources') return { projectId: 'amp', mode, sources: [] }
    // The second thread is archived, so that a test can see it left out of the menu.
    if (request === 'GET /threads?projectId=amp') return [thread('t1', 'Power stage'), thread('t2', 'Old', true)]
    return request.endsWith('/order') ? { ready: false, checks: {}, reasons: [], warnings: [] } : []
  })
  // Set before the render, so the shell starts on the project and does not pass through home.
  useUiStore.getState().setActiveProject('amp')
  return render(
    <div className="h-screen">
      <AppShell onNewChat={() => {}} />
    </div>,
    options,
  )
}

const button = (name: string) => page.getByRole('button', { name })
const assistant = page.getByRole('region', { name: 'Tallvine assistant' })

// The files and the mode alone decide which view comes first, since no place has been stored for
// the project.
test.each<[string, string[], string, string]>([
  ['an assembly begins with its overview', [], 'assembly', 'overview'],
  ['a schematic without a board is shown', ['board.kicad_sch'], 'single', 'schematic'],
  ['a board is shown', ['board.kicad_sch', 'board.kicad_pcb'], 'single', 'preview'],
])('%s', async (_case, files, mode, shown) => {
  await openProject(files, { mode })
  await expect.element(page.getByTestId(shown)).toBeVisible()
  // Polled because the entry is written only after the health answer has given the id of the core.
  await expect.poll(() => useUiStore.getState().recentProjectsByEndpoint).toEqual({ 'core:c1': ['amp'] })
})

test('a project stays where the user has left it', async () => {
  // A stored place takes precedence: without it, an assembly would begin with its overview.
  useUiStore.setState({ workspaceByProject: { amp: { area: 'files', tab: 'notes' } } })
  await openProject([], { mode: 'assembly' })
  await expect.element(page.getByTestId('notes')).toBeVisible()
  // The header names the place only while the event stream is open.
  await expect.element(page.getByText('Local workspace')).not.toBeInTheDocument() // no events arrive
})

test('the tools of an area stay within a narrow window', async () => {
  // Stands in for the connections area and sends its toolbar through the slot in the bar above the
  // canvas, as an area without board views does.
  function Area() {
    const inBar = useToolbarSlot('data-area-toolbar-slot')
    // Three long labels in one group, to make the row too wide for the window unless it adapts.
    const tools = ['Find possible connections', 'Show connection lines', 'Show saved connections'].map((label) => ({
      label,
      icon: 'route' as const,
      onClick: () => {},
    }))
    return inBar(<Toolbar label="Connections" className="zq-float" groups={[tools]} />)
  }
  const { connections } = AREA_SCREENS
  AREA_SCREENS.connections = Area
  // Registered before anything can fail, so the registry gets its own screen back in either case.
  onTestFinished(() => void Object.assign(AREA_SCREENS, { connections }))
  await page.viewport(480, 800)
  useUiStore.setState({ workspaceByProject: { amp: { area: 'connections', tab: 'pcb' } } })
  await openProject(['board.kicad_pcb'])
  const tools = page.getByRole('toolbar', { name: 'Connections' })
  await expect.element(tools).toBeVisible()
  // The right edge is compared with the window width of 480, and polled until the layout has
  // settled.
  await expect.poll(() => tools.element().getBoundingClientRect().right).toBeLessThan(480)
})

test('the assistant floats above the board and leaves by Escape, after its menus', async () => {
  await openProject(['board.kicad_pcb'])
  await button('Ask Tallvine').click()
  await expect.element(assistant).toBeVisible()
  // The menu is opened inside the assistant, so that two things are open which Escape could close.
  await page.getByLabelText('Project conversations').click()
  await expect.element(button('Power stage')).toBeVisible()
  await expect.element(button('Old')).not.toBeInTheDocument()

  // The first press belongs to the menu and must leave the assistant open. Only the second
  // minimizes it, and the launcher takes the focus a frame later.
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Power stage')).not.toBeInTheDocument()
  await expect.element(assistant).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Ask Tallvine')).toHaveFocus()
})

test('an idea that is to be built asks for its project once, when the agent has answered', async () => {
  // A dialog reduced to its closing button is enough to tell whether it is open.
  SCREENS.promoteIdea = ({ onClose }) => <button onClick={onClose}>Not yet</button>
  // A run stored under t1 means that the agent is still answering there; an empty record ends the
  // reply.
  const reply = { t1: { runId: 'r1', threadId: 't1', agentId: 'claude', startedAt: 0 } } as const
  useRunsStore.setState({ runsByThread: reply })
  await openProject([], { manifest: { ideaDraft: { requestedBuild: 'Build it' } } })
  useUiStore.getState().setActiveThread('t1')
  await expect.element(button('Reply in progress…')).toBeDisabled()
  // The end of the first reply opens the dialog without a click, which is why its button can be
  // pressed right away.
  useRunsStore.setState({ runsByThread: {} })
  await button('Not yet').click()

  // The second reply goes the same way, but this time the dialog has to be opened by the button.
  // The final check makes sure that it stays closed afterwards.
  useRunsStore.setState({ runsByThread: reply })
  await expect.element(button('Reply in progress…')).toBeVisible()
  useRunsStore.setState({ runsByThread: {} })
  await button('Create a project').click()
  await button('Not yet').click()
  await expect.element(button('Not yet')).not.toBeInTheDocument()
})

test('a sketch that was put away comes back by its button', async () => {
  await openProject(['sketches/lamp.png'], { manifest: { ideaDraft: {} } })
  const sketch = page.getByRole('button', { name: 'Sketch', exact: true })
  await expect.element(sketch).toHaveAttribute('aria-pressed', 'true')
  // Switches the board off, which leaves an idea with its conversation alone and so releases the
  // sketch button.
  useUiStore.getState().toggleBoard()
  await expect.element(sketch).toHaveAttribute('aria-pressed', 'false')
  await sketch.click()
  await expect.element(page.getByRole('region', { name: 'Saved design reference' })).toBeVisible()

  useUiStore.getState().setBoardTab('notes') // its bar is another one than that of the conversation
  // Each click may replace the bar that holds the button. The focus must then be on the button of
  // the same name in the new bar, and not be lost with the old one.
  for (const name of ['Conversation', 'Sketch']) {
    await page.getByRole('button', { name, exact: true }).click()
    await expect.element(page.getByRole('button', { name, exact: true, pressed: true })).toHaveFocus()
  }
})

test('on a phone, what an idea still lacks can be read beside the way to the assistant', async () => {
  // At a width of 390 the note, the button and the launcher compete for one row.
  await page.viewport(390, 844)
  await openProject(['sketches/lamp.png'], { manifest: { ideaDraft: {} } })
  const lack = page.getByText(/No engineering files yet/)
  await expect.element(lack).toBeVisible()
  const { left } = lack.element().getBoundingClientRect()
  const { right } = button('Create a project').element().getBoundingClientRect()
  // The note must not run out at the left, and the button must end before the launcher begins.
  expect(left).toBeGreaterThan(0)
  expect(right).toBeLessThan(button('Ask Tallvine').element().getBoundingClientRect().left)
})

test('the way back names the place', async () => {
  await openProject(['board.kicad_pcb'])
  useUiStore.getState().setWorkspaceArea('history')
  // Yields once between the two moves, so that work queued as a microtask by the first is done
  // before the second.
  await Promise.resolve()
  useUiStore.getState().setInventoryOpen(true)
  // Returning is a move of its own, so the way back leads first to the inventory, then to the
  // history and last to the board.
  await button('← Return to canvas').click()
  await button('Back to Inventory').click()
  await button('Back to History').click()
  await button('Back to Board').click()
  await expect.element(page.getByTestId('preview')).toBeVisible()
})

test('a button that leads to another view and goes with its own leaves the focus at the new one', async () => {
  // The button removes itself by changing the tab. The browser drops the focus of a removed
  // element, so the shell has to set it anew.
  BOARD_VIEWS.notes = () => <button onClick={() => useUiStore.getState().setBoardTab('cinema')}>Route it</button>
  await openProject(['board.kicad_pcb'])
  useUiStore.getState().setBoardTab('notes')
  await button('Route it').click()
  await expect.element(page.getByRole('main', { name: 'Routing' })).toHaveFocus()
  // One step with Tab shows that the order goes on from the new view and leads to the project's
  // navigation.
  await userEvent.tab()
  expect(document.activeElement?.closest('nav')?.ariaLabel).toBe('Project workspace')
})

test('the list of all projects takes the focus from the button that leads there', async () => {
  SCREENS.projectHome = ({ listing, onViewProjects }) => !listing && <button onClick={onViewProjects}>View all</button>
  // An empty list for each request is enough here, as no project is opened.
  const { options } = coreThat(() => [])
  await render(<AppShell onNewChat={() => {}} />, options)
  await button('View all').click()
  await expect.element(page.getByRole('main', { name: 'Projects' })).toHaveFocus()
})

test('the open conversation covers nothing of the work in a wide window', async () => {
  await openProject(['board.kicad_pcb'])
  await button('Ask Tallvine').click()
  // Compares the edges of the two boxes: the board's view must end where the assistant begins, or
  // before.
  const { right } = page.getByTestId('preview').element().getBoundingClientRect()
  expect(right).toBeLessThanOrEqual(assistant.element().getBoundingClientRect().left)
})

test('projects and conversations open from the left', async () => {
  await openProject(['board.kicad_pcb'])
  useUiStore.getState().toggleSidebar()
  const drawer = page.getByRole('dialog', { name: 'Project conversations' })
  await expect.element(drawer.getByTestId('threadSidebar')).toBeVisible()
  // The drawer begins at the left edge below the top 58 pixels and reaches the foot of the window,
  // whose height of 920 is set before each test.
  expect(drawer.element().getBoundingClientRect()).toMatchObject({ left: 0, top: 58, bottom: 920, width: 330 })
  await userEvent.keyboard('{Escape}')
  await expect.element(drawer).not.toBeInTheDocument()
})

test('a click on the open project in the list brings it back from below a catalog entry', async () => {
  // Calls back with the id of the project that is already active, so the active id does not change
  // and cannot be what closes the page.
  SCREENS.threadSidebar = ({ onOpenProject }) => <button onClick={() => onOpenProject?.('amp')}>Open the amp</button>
  await openProject(['board.kicad_pcb'])
  useUiStore.getState().setActiveOpenSourceId('acme/lamp')
  await expect.element(page.getByTestId('openSource')).toBeVisible()
  useUiStore.getState().toggleSidebar()
  await button('Open the amp').click()
  await expect.element(page.getByTestId('preview')).toBeVisible()
})

test.each(THEME_IDS)('the workspace can be read and operated by everybody: %s', async (theme) => {
  // Set on the root element before the render, so the shell is drawn in this theme from the start.
  applyThemeIdTo(theme, document.documentElement)
  await openProject(['board.kicad_pcb'])
  await button('Ask Tallvine').click()
  // Assistant and menu are opened first, since the check can judge only what is on the page.
  await page.getByLabelText('Workspace options').click()
  // Compared with an empty list, so a failure prints the problems themselves.
  expect(await seriousProblems()).toEqual([])
})
