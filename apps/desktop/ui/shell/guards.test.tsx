/*
 * Puts screens that throw inside each kind of guard and checks what the user gets instead, and how
 * to get away from it. A single variable decides whether the shared screen throws: `show` sets it
 * and resets the UI store, and a test mends the screen by clearing it.
 */
import type { ReactElement } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { MissingPart } from '../kit/on-demand.tsx'
import { useUiStore } from '../state/ui-store.ts'
import { inConversation, inDialog, inDialogOf, inPlace, inRow } from './guards.tsx'

/**
 * Read when `Screen` renders, so a change has no effect until something draws the screen again.
 */
let failure: Error | null
function Screen() {
  if (failure) throw failure
  return <p>Top layer</p>
}
const Place = inPlace(Screen)!
const Conversation = inConversation(Screen)!
const Row = inRow(Screen)!
const Dialog = inDialog<{ onClose: () => void }>(Screen)!
const Settings = inDialogOf('settingsOpen', Screen)!

const button = (name: string) => page.getByRole('button', { name, exact: true })
const notice = page.getByText('This couldn’t be shown')

beforeEach(() => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {}) // React tells of each
  // Vitest runs the function returned here after the test, which gives the console back.
  return () => log.mockRestore()
})

/** Shows something that can't be drawn beside what can. */
async function show(element: ReactElement, error = new Error('No such layer')) {
  // `true` replaces the whole state instead of merging, so nothing is left from the test before.
  // The open chat and settings give two of the tests something to leave or close.
  useUiStore.setState({ ...useUiStore.getInitialState(), activeThreadId: 't1', settingsOpen: true }, true)
  failure = error
  const { container } = await render(
    <>
      <p>Beside it</p>
      {element}
    </>,
  )
  // An error that got past the guard would unmount the whole root, this paragraph included.
  expect(container).toHaveTextContent('Beside it')
}

test('a screen that can’t be drawn leaves the rest alone, and can be tried again', async () => {
  await show(<Place />)
  await expect.element(page.getByText('No such layer')).toBeInTheDocument()
  // Has to come before the click, or the new attempt would throw again.
  failure = null
  await button('Try again').click()
  await expect.element(page.getByText('Top layer')).toBeVisible()
})

test('it is drawn anew where the user goes next', async () => {
  await show(<Place />)
  failure = null
  // The board tab is part of the `subject` that `guarded` hands to its boundary, so no click is
  // needed here.
  useUiStore.getState().setBoardTab('files')
  await expect.element(page.getByText('Top layer')).toBeVisible()
})

test('what an update has taken away comes with a new page', async () => {
  await show(<Place />, new MissingPart())
  await expect.element(button('Reload')).toBeVisible()
})

test('a broken chat can be left', async () => {
  await show(<Conversation />)
  await button('Leave this chat').click()
  expect(useUiStore.getState().activeThreadId).toBeNull()
})

test('a broken dialog can be closed, by whoever shows it', async () => {
  const close = vi.fn<() => void>()
  await show(<Dialog onClose={close} />)
  await button('Close').click()
  expect(close).toHaveBeenCalledOnce()
})

test('a broken dialog that shows itself can be closed', async () => {
  await show(<Settings />)
  await button('Close').click()
  await expect.element(notice).not.toBeInTheDocument()
})

test('a broken button among others is merely missing', async () => {
  await show(<Row />)
  // `query` looks once without waiting, which will do since `show` has awaited the render.
  expect(notice.query()).toBeNull()
})
