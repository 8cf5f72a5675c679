import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { fillScreens } from '../../../../../tests/page-screens.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ThreadSidebar } from './thread-sidebar.tsx'

/**
 * 'Voltmeter' has the id p150 and is the one title that starts with a V, so typing that letter has
 * a single target.
 */
const PROJECTS = Array.from({ length: 200 }, (_, index) => ({
  id: `p${index}`,
  name: index === 150 ? 'Voltmeter' : `Lamp ${index}`,
}))
const CHATS = ['Housing', 'Routing'].map((title, index) => ({ id: `t${index}`, projectId: 'p1', title, runs: [] }))

fillScreens()
// With true the state is replaced and not merged, so nothing set by an earlier test remains.
beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

async function openSidebar() {
  const core = coreThat((request) => {
    if (request === 'GET /projects') return PROJECTS
    return request.startsWith('GET /threads') ? CHATS : []
  })
  await render(
    <div className="h-[600px] w-[260px]">
      <ThreadSidebar onNewChat={() => {}} />
    </div>,
    core.options,
  )
  // The projects arrive asynchronously; moving the focus before they are drawn would fail.
  await expect.element(button('Lamp 0')).toBeVisible()
}

/**
 * Without exact, 'Lamp 1' would also match 'Lamp 10' and 'Lamp 100'.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('the keyboard passes 200 projects with one stop, and finds its way in them', async () => {
  await openSidebar()
  ;(await button('New project').findElement()).focus()
  await userEvent.tab()
  await expect.element(button('Lamp 0')).toHaveFocus()
  await userEvent.tab() // its menu
  await userEvent.tab() // a new chat in it
  await userEvent.tab()
  // Three stops, the project and its two tools, and the focus is out of the list: the other 199
  // projects add none.
  expect(document.activeElement?.closest('li')).toBeNull()

  ;(await button('Lamp 0').findElement()).focus()
  // Down goes to 'Lamp 1', the first Right unfolds it, and the second enters its chats.
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{ArrowRight}')
  await expect.element(button('Housing')).toHaveFocus()
  // From 'Housing' (t0) Down leads to 'Routing' (t1), which Enter opens together with its project.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(useUiStore.getState()).toMatchObject({ activeProjectId: 'p1', activeThreadId: 't1' })
})

test('a letter finds a project, and its tools come after it', async () => {
  await openSidebar()
  ;(await button('New project').findElement()).focus()
  await userEvent.tab()
  await userEvent.keyboard('v')
  await expect.element(button('Voltmeter')).toHaveFocus()
  await userEvent.tab()
  await expect.element(button('Project menu for Voltmeter')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('menuitem', { name: 'Pin' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  expect(useUiStore.getState().pinnedProjectIds).toEqual(['p150'])
})

test('Enter ends the renaming of a chat, and doesn’t open it as well', async () => {
  await openSidebar()
  ;(await button('Lamp 1').findElement()).focus()
  await userEvent.keyboard('{ArrowRight}')
  await userEvent.hover(button('Housing'))
  await userEvent.click(button('Chat menu').first())
  await userEvent.click(page.getByRole('menuitem', { name: 'Rename' }))
  await userEvent.keyboard('Case{Enter}')
  // The core keeps answering with the same chats, so the row is looked for by its old title.
  await expect.element(button('Housing')).toHaveFocus()
  // The Enter that ends the renaming must not reach the row, which has the focus afterwards.
  expect(useUiStore.getState().activeThreadId).toBeNull()
})
