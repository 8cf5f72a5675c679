import { once } from 'node:events'
import { expect } from 'vitest'
import { test } from './window.ts'

test('after a restart the panels are as the user has left them', async ({ desktop }) => {
  const boardOpen = async () => {
    const page = await desktop.page()
    await page.getByRole('banner').waitFor()
    return page.evaluate(() => JSON.parse(localStorage.getItem('orvenix.ui') ?? 'null')?.state.boardOpen)
  }
  const host = desktop.start()
  expect(await boardOpen()).toBeUndefined()
  const page = await desktop.page()
  await page.keyboard.press('Control+Shift+B')
  expect(await boardOpen()).toBe(false)
  host.kill()
  await once(host, 'exit')

  desktop.start()
  expect(await boardOpen()).toBe(false)
})
