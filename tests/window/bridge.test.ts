/*
 * Calls the bridge object that the page sees as window.orvenix and checks what the host answers.
 * The calls run inside the page, so their results come back to the test as plain data. One test
 * changes the sign-in mode and follows the restart through coreInfo; the others look at refusals,
 * at features that need a Mac, and at permissions.
 */
import { expect } from 'vitest'
import { test } from './window.ts'

test('the page can restart the core service in another sign-in mode', async ({ window: page }) => {
  const info = () => page.evaluate(() => window.orvenix?.coreInfo())
  await expect.poll(info).toMatchObject({ status: { state: 'ready', localAuth: true } })
  const first = await info()
  await page.evaluate(() => window.orvenix?.setLocalAuth(false))
  await expect.poll(info).toMatchObject({ status: { state: 'ready', localAuth: false } })
  // Whoever kept the token from before the change has to ask again, as the restarted service has
  // another one.
  expect((await info())?.token).not.toBe(first?.token)
})

test('the host refuses what it must not copy or open', async ({ window: page }) => {
  const refusals = await page.evaluate(async () => {
    const bridge = window.orvenix
    if (!bridge) throw new Error('The page has no bridge object.')
    // The first text is one character over 16 × 1024 = 16,384. The second is short but holds a
    // null character, and is refused with the same message.
    const attempts = [
      bridge.copyText('x'.repeat(16_385)),
      bridge.copyText('a\0b'),
      bridge.openExternal('mailto:someone@example.com'),
      bridge.openExternal('file:///etc/passwd'),
      bridge.openPath('notes.txt'),
    ]
    // allSettled keeps the order of the attempts and lets no refusal hide the next; a call that
    // got through would show up as 'done'.
    const results = await Promise.allSettled(attempts)
    return results.map((result) => (result.status === 'rejected' ? (result.reason as Error).message : 'done'))
  })
  expect(refusals).toEqual([
    'Clipboard text must be a string under 16 KiB.',
    'Clipboard text must be a string under 16 KiB.',
    'only http(s) URLs may be opened',
    'only http(s) URLs may be opened',
    'an absolute local path is required',
  ])
})

test('the CAD engine needs a Mac', async ({ window: page }) => {
  const state = await page.evaluate(() => window.orvenix?.prepareCadRuntime())
  expect(state).toMatchObject({ status: 'unsupported', message: expect.stringContaining('PCB remains available.') })
})

test('speech needs macOS, and a page may only use the microphone', async ({ window: page }) => {
  const status = await page.evaluate(() => window.orvenix?.nativeSpeech.status('en'))
  expect(status).toEqual({ available: false, message: 'Native speech is currently available on macOS.' })
  const permission = (name: string) =>
    page.evaluate(async (query) => (await navigator.permissions.query({ name: query as PermissionName })).state, name)
  expect([await permission('microphone'), await permission('notifications')]).toEqual(['granted', 'denied'])
})
