/*
 * Ends the application in two ways and looks at what a user finds afterwards. An ordinary stop has
 * to keep the state of the panels, which is read from localStorage. A SIGKILL of the browser's
 * main process has to keep the typed message, which is why the test waits until the draft is in
 * IndexedDB before it kills.
 */
import { once } from 'node:events'
import { expect } from 'vitest'
import { test } from './window.ts'

test('after a restart the panels are as the user has left them', async ({ desktop }) => {
  // With nothing stored, the text 'null' is parsed and the optional chain yields undefined. That
  // tells a fresh profile from a panel that was closed, which gives false.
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
  // The exit is awaited, so the second start doesn't meet a first one that is still running.
  host.kill()
  await once(host, 'exit')

  desktop.start()
  expect(await boardOpen()).toBe(false)
})

test('a crash of the browser takes nothing of what was typed', async ({ desktop }) => {
  desktop.start()
  const page = await desktop.page()
  // Takes the page as an argument because the one after the crash is a different object.
  const message = (at: typeof page) => at.getByRole('textbox', { name: 'Message' })
  await message(page).fill('Move R1 to the left')
  // The browser still keeps the page's plain storage to itself, for up to a minute.
  await expect.poll(() => page.evaluate(readDrafts)).toContain('Move R1 to the left')
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const processes = await browser?.send('SystemInfo.getProcessInfo')
  const pid = processes?.processInfo.find(({ type }) => type === 'browser')?.id
  process.kill(pid ?? 0, 'SIGKILL')

  await expect
    .poll(async () => {
      // The page is asked for on each try, so one that was replaced in between isn't held on to.
      const again = await desktop.page()
      return message(again).inputValue()
    })
    .toBe('Move R1 to the left')
})

/** Runs in the page. */
const readDrafts = () =>
  new Promise<string>((resolve) => {
    const opening = indexedDB.open('orvenix-drafts')
    opening.onsuccess = () => {
      const { result: database } = opening
      const reading = database.transaction('drafts').objectStore('drafts').get('all')
      reading.onsuccess = () => {
        database.close()
        resolve(JSON.stringify(reading.result ?? null))
      }
    }
  })
