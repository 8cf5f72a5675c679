/*
 * Moves a part with one key press, crashes the application and expects the edit back when it is
 * started again in the same folder. The recovered layout is then saved and turned into a project
 * of its own, whose board must equal the exported one. The crash may only come once the autosave
 * is seen in IndexedDB, or there might be nothing to recover.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { crash, test } from './window.ts'

/**
 * Copes with two beginnings: the list of projects, or an editor that is already open. Whichever
 * shows first decides. The Y field of R4 is returned as a locator, so each later read looks at the
 * page anew.
 */
async function openPlacement(page: Page) {
  const editor = page.getByTestId('placement-workspace')
  const sample = page.getByRole('button', { name: /^USB timer/ })
  await sample.or(editor).first().waitFor()
  if (await sample.isVisible()) {
    await sample.click()
    await page.getByRole('button', { name: 'Edit placement' }).click()
  }
  await page.getByRole('button', { name: 'Arrange' }).click()
  await editor.getByRole('button', { name: /^R4\b/ }).click()
  return editor.getByRole('spinbutton', { name: /^Y/ })
}

/** Runs in the page. */
const copiesOnDevice = () =>
  new Promise<number>((resolve, reject) => {
    const opening = indexedDB.open('placement-lab-autosave')
    opening.onerror = reject
    opening.onsuccess = () => {
      const counting = opening.result.transaction('sessions').objectStore('sessions').count()
      counting.onsuccess = () => resolve(counting.result)
      // close() lets transactions that have begun finish, so the count still arrives.
      opening.result.close()
    }
  })

test('an arrangement outlives a crash, and goes on as a board to be routed', async ({ desktop }) => {
  const host = desktop.start()
  const page = await desktop.page()
  const y = await openPlacement(page)
  const before = Number(await y.inputValue())
  await page.getByRole('application').press('ArrowDown')
  // One press adds 0.25: a field that showed 40 has to show 40.25.
  await expect.poll(async () => Number(await y.inputValue())).toBe(before + 0.25)
  await expect.poll(() => page.evaluate(copiesOnDevice)).toBe(1)
  // The process id has to be fetched beforehand, as the page can't answer after the crash.
  const pid = await page.evaluate(async () => (await window.orvenix?.coreInfo())?.status.pid)
  await crash(page, host, Number(pid))

  desktop.start()
  const next = await desktop.page()
  const recovered = await openPlacement(next)
  await next.getByText('Recovered your placement edits from this device.').waitFor()
  expect(Number(await recovered.inputValue())).toBe(before + 0.25)
  await next.getByRole('button', { name: 'Save layout' }).click()
  await next.getByText(/^Layout saved\./).waitFor()

  await next.getByRole('button', { name: 'Create PCB copy…' }).click()
  await next.getByRole('button', { name: 'Create copy & continue…' }).click()
  await next.getByRole('button', { name: 'Create copy & open routing' }).click()
  await next.getByRole('heading', { name: 'USB timer — placement copy' }).waitFor()
  await next.getByRole('heading', { name: 'Routing' }).waitFor()
  const projects = join(desktop.folder, 'projects')
  // The folder may hold other files beside the board, so the name is picked by its ending.
  const [exported] = (await readdir(join(projects, 'USB timer/placement'))).filter((name) =>
    name.endsWith('.kicad_pcb'),
  )
  const board = await readFile(join(projects, 'USB timer/placement', exported!), 'utf8')
  expect(await readFile(join(projects, 'USB timer — placement copy/board.kicad_pcb'), 'utf8')).toBe(board)
})
