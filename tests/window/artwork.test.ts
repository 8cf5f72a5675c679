/*
 * Takes the desktop application from an uploaded picture to a finished board and interrupts it
 * twice on the way. First the core service is killed, then the window is crashed, and after each
 * the mask colour picked last must still be the pressed one. The notice about the saved draft is
 * awaited before each interruption, since only a saved draft can be expected to survive.
 */
import type { Page } from 'playwright'
import { expect, vi } from 'vitest'
import { crash, test } from './window.ts'

/** A picture of 16 × 16 pixels, with a black square on white. */
const SQUARE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAABAAAAAQCAAAAAA6mKC9AAAAFklEQVR42mP4jwYYyBRggIKBFqDQLwCg+79B5+o5zAAAAABJRU5ErkJggg==',
  'base64',
)

const mask = (page: Page, color: string) => page.getByRole('button', { name: `${color} solder mask` })

/** The core service's process, once there is another one than `before`. */
const coreOf = (page: Page, before?: number) =>
  vi.waitFor(async () => {
    const pid = await page.evaluate(async () => (await window.orvenix?.coreInfo())?.status.pid)
    // Throwing makes vi.waitFor try again, so a missing bridge, a missing pid and the pid of the
    // killed process each mean another attempt until its time is up.
    if (!pid || pid === before) throw new Error('The core service has not started yet.')
    return pid
  })

test('artwork outlives its core service and its window, and becomes a board', async ({ desktop }) => {
  const host = desktop.start()
  const page = await desktop.page()
  await page.getByRole('button', { name: 'Start with artwork' }).click()
  await page.getByRole('heading', { name: 'Bring your artwork' }).waitFor()
  await page
    .getByLabel('Choose artwork image')
    .setInputFiles({ name: 'square.png', mimeType: 'image/png', buffer: SQUARE })
  await page.getByText('Draft saved in project').waitFor()

  const killed = await coreOf(page)
  process.kill(killed, 'SIGKILL')
  // Clicked without waiting for the new process, so the choice may fall into the time in which no
  // core service runs.
  await mask(page, 'black').click()
  const restarted = await coreOf(page, killed)
  await page.getByText('Draft saved in project').waitFor()
  expect(await mask(page, 'black').getAttribute('aria-pressed')).toBe('true')

  await mask(page, 'red').click()
  await page.getByText('Draft saved in project').waitFor()
  await crash(page, host, restarted)

  desktop.start()
  const next = await desktop.page()
  await mask(next, 'red').waitFor()
  // Red was picked after the restart, so the new window must show this later choice and not the
  // black of before.
  expect(await mask(next, 'red').getAttribute('aria-pressed')).toBe('true')
  await next.getByText('Export and save').click()
  await next.getByRole('button', { name: 'Generate standalone art project' }).click()
  await next.getByRole('button', { name: 'Close project', exact: true }).click()
  await next
    .getByRole('button', { name: /^Art square\.png/ })
    .first()
    .click()
  await next.getByText('Saved board · previews ready').waitFor()
})
