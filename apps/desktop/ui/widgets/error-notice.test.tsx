/*
 * Renders the notice in a real browser and checks which ways on it offers, what it shows openly
 * and what stays folded in its details. Its buttons act on the app-wide UI store, which outlives a
 * test, so a test that opens something there closes it again.
 */
import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { fillScreens } from '../../../../tests/page-screens.tsx'
import { CoreHttpError } from '../../data/connection/http-error.ts'
import { useUiStore } from '../state/ui-store.ts'
import { ErrorAgentContext, ErrorNotice, ErrorRetryContext } from './error-notice.tsx'

// The notice offers a suggested action only where the screen for it is registered, so this has to
// come before the tests.
fillScreens()

const missing = new CoreHttpError(404, '/projects/p', '{"error":"project_not_found"}')
const button = (name: string) => page.getByRole('button', { name })
/**
 * `textContent` also holds the text of closed details, so they needn't be unfolded to be read.
 */
const details = () => document.querySelector('details')!.textContent

test('a failure leads on to what solves it, with the technical text folded away', async () => {
  await render(<ErrorNotice error={missing} />)
  await expect.element(page.getByRole('alert')).toHaveTextContent('Choose a project again')
  await button('Choose project').click()
  expect(useUiStore.getState().projectPickerOpen).toBe(true)
  useUiStore.getState().setProjectPickerOpen(false)
  expect(details()).toContain('HTTP 404 /projects/p\n{"error":"project_not_found"}')
  await expect.element(page.getByText('HTTP 404')).not.toBeVisible()
})

test('with a title of its own, a screen also offers its own way on', async () => {
  const retry = vi.fn<() => void>()
  await render(<ErrorNotice error={missing} title="Import failed" onRetry={retry} />)
  // The error is the same as in the test above; the title alone takes its suggested action away.
  await expect.element(button('Choose project')).not.toBeInTheDocument()
  await button('Retry').click()
  expect(retry).toHaveBeenCalledOnce()
})

test('in a conversation the notice speaks of its agent', async () => {
  const review = vi.fn<() => void>()
  // The notice gets neither an agent nor a way back to the prompt as a prop, so both must come
  // from these contexts.
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ErrorAgentContext value="claude">
      <ErrorRetryContext value={review}>{children}</ErrorRetryContext>
    </ErrorAgentContext>
  )
  await render(<ErrorNotice error="Not logged in · Please run /login" />, { wrapper })
  await expect.element(page.getByText('Claude needs you to sign in again')).toBeVisible()
  await expect.element(button('Switch agent')).toBeVisible()
  await button('Review prompt').click()
  expect(review).toHaveBeenCalledOnce()
  expect(details()).toContain('Sign in with claude auth login in your terminal.')
})

test('a reason in plain words stands beside the title and is not repeated, and nothing at all is still explained', async () => {
  await render(
    <>
      <ErrorNotice error="The disk is full" />
      <ErrorNotice error={undefined} />
    </>,
  )
  await expect.element(page.getByText('· The disk is full')).toBeVisible()
  // The raw text is the reason once more, and `undefined` brings none, so neither notice has a
  // technical block.
  expect(document.querySelector('pre')).toBeNull()
  // Counted from 0, this is the second notice, the one for `undefined`.
  await expect.element(page.getByText('The action could not be completed').nth(1)).toBeVisible()
})
