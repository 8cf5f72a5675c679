/*
 * Runs the board panel in a real browser page against a fake core and checks which view shows,
 * where focus lands and which store fields change. Before each test the store and viewport are
 * reset. The show helper then renders the panel at a chosen width or on the canvas, and the tests
 * drive it both by clicks and by writing to the store directly.
 */
import { useLayoutEffect } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import { BOARD_VIEWS } from '../../state/board-views.ts'
import { type UiState, useUiStore } from '../../state/ui-store.ts'
import { BoardPanel } from './board-panel.tsx'

fillScreens()
beforeEach(async () => {
  // The second argument replaces the whole state instead of merging, so nothing set by an earlier
  // test survives. The project has to be set afterwards, or the reset would clear it.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.getState().setActiveProject('amp')
  await page.viewport(1440, 920)
})

const order = { ready: true, hasKicadPcb: true, checks: { drc: 'pass', erc: 'pass' }, reasons: [], warnings: [] }

function show(panel: { canvas?: boolean; width?: number }, sources: object = { mode: 'single' }) {
  // Requests are matched by their ending. The sources argument is spread last, so a test can
  // override the empty list or set the mode; unmatched requests get an empty object.
  const { options } = coreThat((request) => {
    if (request.endsWith('/board-sources')) return { projectId: 'amp', sources: [], ...sources }
    if (request.endsWith('/order')) return order
    return request === 'GET /projects' ? [{ id: 'amp', name: 'Headphone amp' }] : {}
  })
  return render(
    <div className="relative h-[600px]" style={{ width: panel.width }}>
      <BoardPanel canvas={panel.canvas} />
    </div>,
    options,
  )
}

const button = (name: string) => page.getByRole('button', { name, exact: true })
const shown = (name: string) => expect.element(page.getByTestId(name))

test('on the canvas the saved board shows as it will look, until a comment or the user asks for the drawing', async () => {
  await show({ canvas: true })
  await shown('preview').toBeVisible()
  useUiStore.getState().openBoardComment('c1', 'pcb')
  await shown('pcb').toBeVisible()
  // Clearing the request must not bring the preview back: the drawing stays until the user picks
  // the realistic view.
  useUiStore.setState({ commentToReveal: null }) // the drawing has found it
  await shown('pcb').toBeVisible()

  await page.getByLabelText('More board tools').click()
  await button('Realistic board view').click()
  await shown('preview').toBeVisible()
  // A finding on the board forces the drawing just as a comment does. The cast allows an object
  // with only the project's id.
  useUiStore.setState({ rootFinding: { projectId: 'amp' } as UiState['rootFinding'] })
  await shown('pcb').toBeVisible()
  useUiStore.getState().dismissRootFinding() // the part there was clicked
  await shown('pcb').toBeVisible()
  await page.getByLabelText('More board tools').click()
  await button('Realistic board view').click()
  await shown('preview').toBeVisible()
  await button('Show all three views').click()
  await shown('comparison').toBeVisible()
  await button('Edit placement').click()
  await shown('placement').toBeVisible()
  // Placement has no tab of its own here: 2D stays selected while the tool's button is marked as
  // current.
  await expect.element(page.getByRole('tab', { selected: true })).toHaveTextContent('2D')
  await expect.element(button('Edit placement')).toHaveAttribute('aria-current', 'page')
  await button('Routing').click()
  await shown('cinema').toBeVisible()
  await expect.element(button('Routing')).toHaveFocus()
  // A second press leaves routing for the comparison, which was open before placement, and not for
  // placement itself.
  await button('Routing').click()
  await shown('comparison').toBeVisible()
})

test('a view finds the place for its tools when it appears', async () => {
  const found = vi.fn<(slot: Element | null) => void>()
  BOARD_VIEWS.cad = function Mechanical() {
    // A layout effect with no dependencies runs once on mount, so the slot must already be in the
    // document by then.
    useLayoutEffect(() => found(document.querySelector('[data-mechanical-toolbar-slot]')), [])
    return null
  }
  await show({ canvas: true })
  useUiStore.getState().setWorkspaceArea('mechanical')
  // Exactly one call with an element is expected; a first call with null would fail the test.
  await expect.poll(() => found.mock.calls).toEqual([[expect.any(HTMLElement)]])
})

test('an order needs one certain board', async () => {
  const { unmount } = await show({ width: 900 })
  await button('Checks passed').click()
  expect(useUiStore.getState()).toMatchObject({ orderFlowOpen: true })
  // The first panel goes before the second is rendered, so that button queries can't match both.
  await unmount()

  // The click above left this flag true, which would spoil the last assertion.
  useUiStore.getState().setOrderFlowOpen(false)
  // The order answer is the same as before; only the assembly mode makes the button lead to the
  // checks instead of an order.
  await show({ width: 900 }, { mode: 'assembly' })
  await button('Board checks').click()
  expect(useUiStore.getState()).toMatchObject({ orderFlowOpen: false, boardTab: 'drc' })
})

test('a narrow panel offers its views in a menu for the keyboard', async () => {
  await show({ width: 500 })
  await expect.element(page.getByRole('tablist')).not.toBeInTheDocument()
  const menuButton = button('Board view: 2D')
  const focused = () => document.activeElement?.textContent
  ;(menuButton.element() as HTMLElement).focus()

  // The arrow key opens the menu with focus on the checked view, which is 2D at the start.
  await userEvent.keyboard('{ArrowDown}')
  expect(focused()).toContain('2D')
  expect(getComputedStyle(document.activeElement!).outlineStyle).toBe('solid')
  // Typed letters jump to the view whose label begins with them.
  await userEvent.keyboard('re')
  expect(focused()).toContain('Renders')
  // Home goes to the first item, and ArrowUp from there wraps round to the last.
  await userEvent.keyboard('{Home}{ArrowUp}')
  expect(focused()).toContain('Layers')
  await userEvent.keyboard('{Escape}')
  await expect.element(menuButton).toHaveFocus()

  // A choice by pointer also returns focus to the button, whose name now carries the new view.
  await menuButton.click()
  await page.getByRole('menuitemradio', { name: 'Notes' }).click()
  await shown('notes').toBeVisible()
  await expect.element(button('Board view: Notes')).toHaveFocus()
})

test('on a phone, the menu of board tools shows its dots also while one of them is open', async () => {
  await page.viewport(390, 844)
  await show({ canvas: true })
  useUiStore.getState().setWorkspaceTab('art')
  const menu = page.getByLabelText('More board tools: Artwork')
  await expect.element(menu).toBeVisible()
  // An icon that is in the document but not displayed measures zero, so presence alone would prove
  // too little.
  expect(menu.element().querySelector('svg')!.getBoundingClientRect().width).toBeGreaterThan(0)
})
