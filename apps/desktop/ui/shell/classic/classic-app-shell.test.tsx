/*
 * Tests the classic layout in a real browser, since pane widths, movement and focus need actual
 * layout. Each test starts from a cleared store and a fixed viewport, and mounts the shell against
 * a core with canned answers. The pane tests then drive the store or the keyboard and measure the
 * result, while the last one renders the top bar alone.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import type { CoreSupervisorStatus } from '../../../bridge/contract/channels.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ClassicAppShell } from './classic-app-shell.tsx'
import { TopBar } from './top-bar.tsx'

fillScreens()
beforeEach(async () => {
  localStorage.clear()
  // The `true` replaces the whole state instead of merging into it, so nothing set by an earlier
  // test survives.
  useUiStore.setState(useUiStore.getInitialState(), true)
  useUiStore.setState({ canvasMode: false, activeProjectId: 'amp' })
  await page.viewport(1440, 900)
})

const answers: Record<string, unknown> = { 'GET /projects': [{ id: 'amp', name: 'Headphone amp' }] }

async function open() {
  const screen = (
    <div className="h-[900px]">
      <ClassicAppShell onNewChat={() => {}} />
    </div>
  )
  // Requests that aren't in `answers` get an empty list.
  return render(screen, coreThat((request) => answers[request] ?? []).options)
}

const width = (id: string) => page.getByTestId(id).element().getBoundingClientRect().width

test('panes slide shut and open again, and keep what is in them while they move', async () => {
  await open()
  // The exact widths hold for the 1440 pixel viewport set above. Rounding absorbs fractions of a
  // pixel.
  expect([width('sidebar'), width('board')].map(Math.round)).toEqual([240, 479])
  // Only timeouts are faked. The pane can move in real time while the removal of its contents
  // waits for `runAllTimers`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  useUiStore.getState().toggleBoard()
  // A width below 400 shows that the pane has begun to close from 479, and the next check that its
  // panel is still mounted at that point.
  await expect.poll(() => width('board')).toBeLessThan(400)
  await expect.element(page.getByTestId('board-panel')).toBeInTheDocument()
  vi.runAllTimers() // the time of the movement is over
  await expect.element(page.getByTestId('board-panel')).not.toBeInTheDocument()
  await expect.poll(() => width('board')).toBe(0)
  vi.useRealTimers()
  useUiStore.getState().toggleBoard()
  await expect.poll(() => Math.round(width('board'))).toBe(479)
})

test('a pane that was shut at the start opens at its usual width', async () => {
  useUiStore.setState({ sidebarOpen: false })
  await open()
  expect(width('sidebar')).toBe(0)
  useUiStore.getState().toggleSidebar()
  await expect.poll(() => Math.round(width('sidebar'))).toBe(240)
})

test('the user moves a pane’s edge: its width is remembered, and a pane that is pushed shut is off', async () => {
  const { unmount } = await open()
  // The first separator is the sidebar's edge. It needs focus, or the arrow keys wouldn't reach
  // it.
  const [edge] = page.getByRole('separator').elements() as HTMLElement[]
  edge?.focus()
  await userEvent.keyboard('{ArrowLeft}')
  // One press takes 50 pixels off: 240 becomes 190.
  expect(Math.round(width('sidebar'))).toBe(190)
  // The store isn't reset between the two mounts, so the second shell has to take up the width
  // that the first one left.
  await unmount()
  await open()
  expect(Math.round(width('sidebar'))).toBe(190)

  const [sameEdge] = page.getByRole('separator').elements() as HTMLElement[]
  sameEdge?.focus()
  // The edge is looked up again because the earlier element went with its shell. From 190, two
  // more presses are enough to shut the pane.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}')
  await expect.poll(() => useUiStore.getState().sidebarOpen).toBe(false)
  await expect.poll(() => width('sidebar')).toBe(0)
  useUiStore.getState().toggleSidebar()
  // Back to 190, the last width while open, and not to the usual 240.
  await expect.poll(() => Math.round(width('sidebar'))).toBe(190)
})

// Each row gives a case name, the status, the badge's text and its description. Without a status
// the text says "Core connecting", and a message replaces the description but leaves the text
// alone.
test.each<[string, CoreSupervisorStatus | undefined, string, string]>([
  ['a browser knows only of the events', undefined, 'Core connecting', 'Core ready; SSE connecting; port 1'],
  ['the service may run without them', { state: 'ready' }, 'Core ready', 'Core ready; SSE connecting; port 1'],
  ['the host may say more', { state: 'ready', message: 'core reloaded' }, 'Core ready', 'core reloaded'],
])('the state of the core service: %s', async (_case, status, text, title) => {
  await render(<TopBar coreStatus={status} />, coreThat(() => []).options)
  // The text may sit in an inner element, so the description is checked on the badge around it.
  const badge = page.getByText(text, { exact: true }).element().closest<HTMLElement>('.zq-badge')!
  await expect.element(badge).toHaveAccessibleDescription(title)
})
