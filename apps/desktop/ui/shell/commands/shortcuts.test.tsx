import { beforeEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render, renderHook } from 'vitest-browser-react'
import { useShortcuts } from './shortcuts.ts'
import { useUiStore } from '../../state/ui-store.ts'

beforeEach(() => useUiStore.setState(useUiStore.getInitialState(), true))

/** The page with its shortcuts, and how often each action has run. */
async function withShortcuts() {
  const ran: string[] = []
  const run = (name: string) => () => void ran.push(name)
  const actions = {
    newChat: run('newChat'),
    send: run('send'),
    abort: run('abort'),
    // Logs its name and then rejects, so the test also shows that a failed action does not stop
    // the shortcuts after it.
    pinThread: async () => Promise.reject(new Error(ran.push('pinThread').toString())),
    branchThread: async () => run('branchThread')(),
    openSketch: run('openSketch'),
    openSettings: run('openSettings'),
  }
  const { unmount } = await renderHook(() => useShortcuts(actions, 'linux'))
  return { ran, unmount }
}

test('each shortcut does one thing, also while a field has the focus', async () => {
  await render(<input aria-label="Name" autoFocus />)
  const { ran, unmount } = await withShortcuts()
  const { sidebarOpen, boardOpen } = useUiStore.getState()
  useUiStore.setState({ canvasMode: false, activeThreadId: 't1' })
  // Control is held up to the last two letters. The final `b` and `k` are plain typing: if they
  // counted, the sidebar and the palette would be toggled back.
  await userEvent.keyboard('{Control>}b.,/{Enter}{Shift>}OBPDS{Enter}{/Shift}k{/Control}bk')
  // `send` stands here twice because Shift matters only with letters and digits, so Shift+Enter
  // equals Enter.
  expect(ran).toEqual(['abort', 'openSettings', 'send', 'newChat', 'pinThread', 'branchThread', 'openSketch', 'send'])
  expect(useUiStore.getState()).toMatchObject({
    sidebarOpen: !sidebarOpen,
    boardOpen: !boardOpen,
    agentPickerOpen: true,
    paletteOpen: true,
  })
  // After unmounting the listener is gone; a further Control+K would otherwise close the palette.
  await unmount()
  await userEvent.keyboard('{Control>}k{/Control}')
  expect(useUiStore.getState().paletteOpen).toBe(true)
})

test('neither the list of conversations nor the palette opens over a question', async () => {
  useUiStore.setState({ canvasMode: true })
  await withShortcuts()
  // A modal dialog that is not the list of conversations blocks both keys until it is unmounted.
  const { unmount } = await render(<div role="dialog" aria-modal="true" aria-label="Work on this board?" />)
  await userEvent.keyboard('{Control>}bk{/Control}')
  expect(useUiStore.getState()).toMatchObject({ canvasNavigationOpen: false, paletteOpen: false })
  await unmount()
  await userEvent.keyboard('{Control>}bk{/Control}')
  expect(useUiStore.getState()).toMatchObject({ canvasNavigationOpen: true, paletteOpen: true })
})

test('digits open the views of a board', async () => {
  await withShortcuts()
  await userEvent.keyboard('{Control>}1{/Control}')
  expect(useUiStore.getState().boardTab).toBe('schematic')
})

test('other keys stay with the page, and all of them while the sketch pad is open', async () => {
  const { ran } = await withShortcuts()
  // dispatchEvent returns false when a listener prevented the default, so the negation is true for
  // a key that was taken.
  const press = (key: string, modifiers: KeyboardEventInit = { ctrlKey: true }) =>
    !dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, ...modifiers }))
  // None of these is a shortcut: K with Shift, O and P without it, the digit 0, since views count
  // from 1, and K without Control.
  expect([press('K', { ctrlKey: true, shiftKey: true }), press('o'), press('p'), press('0'), press('k', {})]).toEqual(
    Array(5).fill(false),
  )
  // A key held down acts once, but never falls through to the menu.
  expect([press('.'), press('.', { ctrlKey: true, repeat: true })]).toEqual([true, true])
  // Two presses were taken, but the repeated one ran nothing.
  expect(ran).toEqual(['abort'])
  useUiStore.getState().setSketchOpen(true)
  expect(press('k')).toBe(false)
})
