/*
 * Copies with a real click and pastes into a field, so the clipboard's content itself is compared.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { copyText } from './clipboard.ts'

test('a text that is too long for the host is copied by the page', async () => {
  const host = { copyText: vi.fn<(text: string) => Promise<void>>(() => Promise.resolve()) }
  // 27 characters a thousand times make 27,000, above the host's limit of 16,384.
  const log = 'net "GND" is not connected\n'.repeat(1000)
  await render(
    <>
      <button onClick={() => void copyText(host, log)}>Copy</button>
      <textarea />
    </>,
  )
  await page.getByRole('button').click()
  expect(host.copyText).not.toHaveBeenCalled()
  await page.getByRole('textbox').click()
  await userEvent.paste()
  await expect.element(page.getByRole('textbox')).toHaveValue(log)
})
