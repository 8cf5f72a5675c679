/*
 * Checks opening projects and chats through the real store, starting each time with the project
 * amp open. One test covers the workspace with a screen and reopens the same project, the other
 * tries a chat of a second project.
 */
import { beforeEach, expect, test } from 'vitest'
import { openChat, openProject } from './opening.ts'
import { type UiState, useUiStore } from './ui-store.ts'

const ui = () => useUiStore.getState()
beforeEach(() => {
  useUiStore.setState(useUiStore.getInitialState(), true)
  ui().setActiveProject('amp')
})

test.each<[string, (ui: UiState) => void]>([
  ['a catalog entry', ({ setActiveOpenSourceId }) => setActiveOpenSourceId('acme/lamp')],
  ['the inventory', ({ setInventoryOpen }) => setInventoryOpen(true)],
  ['the order review', ({ setOrderFlowOpen }) => setOrderFlowOpen(true)],
])('opening the project that is open below %s shows it again', (_screen, cover) => {
  cover(ui())
  // The store has nothing to change for a project that is already active, so the three screens
  // close only because `openProject` closes them itself.
  expect(openProject('amp')).toBe(true)
  expect(ui()).toMatchObject({ activeOpenSourceId: null, inventoryOpen: false, orderFlowOpen: false })
})

test('a chat opens at its message, but not while another project is open', () => {
  expect(openChat({ id: 't1', projectId: 'amp' }, 'm1')).toBe(true)
  // The refusal comes before the thread and the message are set, so t1 and m1 stay and only the
  // exit question is added.
  expect(openChat({ id: 't2', projectId: 'radio' }, 'm2')).toBe(false)
  expect(ui()).toMatchObject({
    activeProjectId: 'amp',
    activeThreadId: 't1',
    focusMessageId: 'm1',
    projectExitRequested: true,
  })
})
