/*
 * Presses shortcuts that both the page and the application's menu know, and checks that each acts
 * through the page alone. The panels and the palette are toggles, so a key that acted twice would
 * leave them as they were.
 */
import { expect } from 'vitest'
import { test } from './window.ts'

test('a key that stands in the menu as well acts once', async ({ window: page }) => {
  // In this state each of the panels remembers whether it is open.
  await page.getByRole('banner').waitFor()
  // The state is written before a reload because the page has to start with it.
  await page.evaluate(() => {
    localStorage.setItem('orvenix.ui', '{"state":{"canvasMode":false,"activeThreadId":"t"},"version":7}')
  })
  await page.reload()
  await page.getByRole('banner').waitFor()
  // Collects what the menu sends. It has to stay empty to the end, since an entry would mean that
  // a key was also taken by the menu.
  const fromMenu = await page.evaluateHandle(() => {
    const commands: string[] = []
    window.orvenix?.onMenu((command) => commands.push(command))
    return commands
  })
  const panels = () =>
    page.evaluate(() => {
      const { sidebarOpen, boardOpen } = JSON.parse(localStorage.getItem('orvenix.ui') ?? '').state
      return { sidebarOpen, boardOpen }
    })

  await page.keyboard.press('Control+b')
  await page.keyboard.press('Control+Shift+B')
  expect(await panels()).toEqual({ sidebarOpen: false, boardOpen: false })
  await page.keyboard.press('Control+k')
  const palette = page.getByRole('dialog', { name: 'Command palette' })
  await palette.waitFor()
  // The same key closes the palette again, so both directions are tried.
  await page.keyboard.press('Control+k')
  await palette.waitFor({ state: 'hidden' })
  await page.keyboard.press('Control+Shift+O')
  await page.keyboard.press('Control+,')
  await page.getByRole('dialog', { name: 'Settings' }).waitFor()
  expect(await fromMenu.jsonValue()).toEqual([])
})
