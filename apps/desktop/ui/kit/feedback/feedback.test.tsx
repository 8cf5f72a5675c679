/*
 * Checks how notices and toasts behave for people who listen, are slow or use the keyboard: which
 * role a notice takes, when a toast's time runs, and where focus goes once it is dismissed. The
 * toast's time is tested on a fake clock, and settled() waits for real frames between steps.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Button } from '../button.tsx'
import { ConfirmationToast } from '../popups/confirmation-toast.tsx'
import { FeedbackNotice } from './feedback-notice.tsx'

test('a failure is announced at once, everything else when there is time', async () => {
  await render(
    <>
      <FeedbackNotice tone="error" title="Export failed" />
      <FeedbackNotice tone="progress" title="Rendering">
        38 s
      </FeedbackNotice>
    </>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('Export failed')
  // Title and text are neighbouring elements, so their text joins without a space.
  await expect.element(page.getByRole('status')).toHaveTextContent('Rendering38 s')
  await expect.element(page.getByRole('button')).not.toBeInTheDocument()
})

test('a toast leaves after six seconds of being left alone', async () => {
  // requestAnimationFrame stays real, because settled() would otherwise never resolve.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const onDismiss = vi.fn<() => void>()
  await render(<ConfirmationToast title="Layout saved" onDismiss={onDismiss} />)
  const toast = document.querySelector('.zq-toast')!
  const hidden = vi.spyOn(document, 'hidden', 'get')
  // Changing the property alone notifies nobody, so the event is sent by hand.
  const setHidden = (value: boolean) => {
    hidden.mockReturnValue(value)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  const pause: [name: string, begin: () => Promise<void> | void, end: () => Promise<void> | void][] = [
    ['hovered', () => userEvent.hover(toast), () => userEvent.unhover(toast)],
    ['focused', () => page.getByRole('button').element().focus(), () => page.getByRole('button').element().blur()],
    ['hidden', () => setHidden(true), () => setHidden(false)],
  ]
  // Only the time before each pause may count: 3 × 1,900 makes 5,700 ms, and the 60,000 ms within
  // each pause must add nothing. The 301 ms after the loop bring it to 6,001, just past six
  // seconds.
  for (const [, begin, end] of pause) {
    vi.advanceTimersByTime(1_900)
    await begin()
    await settled()
    vi.advanceTimersByTime(60_000)
    await end()
    await settled()
  }
  expect(onDismiss).not.toHaveBeenCalled()
  vi.advanceTimersByTime(301)
  expect(onDismiss).toHaveBeenCalledOnce()
})

test('dismissing a toast from the keyboard returns to where one was', async () => {
  function Saving() {
    const [saved, setSaved] = useState(false)
    return (
      <>
        <Button onClick={() => setSaved(true)}>Save</Button>
        {saved && <ConfirmationToast title="Layout saved" onDismiss={() => setSaved(false)} />}
      </>
    )
  }
  await render(<Saving />)
  await page.getByRole('button', { name: 'Save' }).click()
  // Focus moves here straight from Save, which is therefore the place to return to.
  page.getByRole('button', { name: 'Dismiss Layout saved' }).element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('status')).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: 'Save' })).toHaveFocus()
})

/** Until React has drawn and run its effects. */
const settled = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
