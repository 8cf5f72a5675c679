import { expect } from 'vitest'
import { page, userEvent } from 'vitest/browser'

/** Sends what stands in the focused message field, with these words after it. */
export async function say(words = ''): Promise<void> {
  if (words) await userEvent.keyboard(words)
  await expect.element(page.getByTestId('send-message')).toBeEnabled() // until then Enter does nothing
  await userEvent.keyboard('{Enter}')
}
