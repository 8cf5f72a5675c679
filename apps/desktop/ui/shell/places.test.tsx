/*
 * Checks in both layouts that content higher than its place can be scrolled there. A block 3000
 * pixels high takes the place of the real screens, the whole `AppShell` is drawn around it, and
 * the test climbs from the block to the element that has to scroll.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../tests/page-screens.tsx'
import { AREA_SCREENS, BOARD_VIEWS } from '../state/board-views.ts'
import { SCREENS } from '../state/screens.ts'
import { type UiState, useUiStore } from '../state/ui-store.ts'
import { AppShell } from './app-shell.tsx'

fillScreens()
const High = () => <div data-testid="high" style={{ height: 3000 }} />
const shown: [string, (ui: UiState) => void][] = [
  ['a view', (ui) => ui.setBoardTab('notes')],
  ['a view of the board', (ui) => ui.setBoardTab('schematic')],
  ['a page', (ui) => ui.setInventoryOpen(true)],
]

beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  // The tables are shared objects, so the originals are put back after each test. Both lists must
  // keep the same order.
  const before = [BOARD_VIEWS.notes, BOARD_VIEWS.schematic, AREA_SCREENS.history, SCREENS.inventory] as const
  BOARD_VIEWS.notes = BOARD_VIEWS.schematic = AREA_SCREENS.history = SCREENS.inventory = High
  return () => ([BOARD_VIEWS.notes, BOARD_VIEWS.schematic, AREA_SCREENS.history, SCREENS.inventory] = before)
})

test.each([
  ...shown.map(([name, open]) => [`${name} on the canvas`, true, open] as const),
  ['an area on the canvas', true, (ui: UiState) => ui.setWorkspaceArea('history')] as const,
  ...shown.map(([name, open]) => [`${name} in the classic layout`, false, open] as const),
])('what is higher than its place scrolls there: %s', async (_case, canvasMode, open) => {
  const { options } = coreThat((request) => {
    if (request === 'GET /projects/amp') return { id: 'amp', name: 'Amp', manifest: {}, files: [] }
    return request.endsWith('/board-sources') ? { projectId: 'amp', mode: 'single', sources: [] } : []
  })
  useUiStore.setState({ canvasMode, activeProjectId: 'amp' })
  // Runs before the render, so the layout comes up with the place already open.
  open(useUiStore.getState())
  await render(
    <div className="h-screen">
      <AppShell onNewChat={() => {}} />
    </div>,
    options,
  )
  const high = await page.getByTestId('high').findElement()
  let place = high.parentElement!
  // Stops at the nearest ancestor with more content than height. One that merely clips would stop
  // it too, and then fail the check for `auto`. With none at all, `place` becomes null and the
  // test throws.
  while (place.scrollHeight <= place.clientHeight) place = place.parentElement!
  expect(getComputedStyle(place).overflowY).toBe('auto')
})
