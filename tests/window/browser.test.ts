/*
 * Runs the application through tools/serve.js and uses it from a Chromium browser. Each test gets
 * its own folder, process and browser, which are cleared away whether its work succeeds or fails.
 * The tests load the page without errors, block script files to see that the user still finds a
 * way out, and let two windows with separate storage edit the same settings, notes and models.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '@orvenix/common/node/browser'
import { chromium, type Page } from 'playwright'
import { expect, test, vi } from 'vitest'
import { PATIENCE } from '../patience.ts'

/** Starts the application as on a machine without a display, and hands over the address that it prints, and a page. */
async function served(work: (address: string, page: Page) => Promise<void>): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-served-'))
  const env = { ...process.env, ORVENIX_HOME: join(folder, 'home'), ORVENIX_PROJECTS_DIR: join(folder, 'projects') }
  const program: ChildProcess = spawn(process.execPath, ['tools/serve.js'], {
    env,
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let output = ''
  program.stdout?.on('data', (data: Buffer) => (output += String(data)))
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
  try {
    const page = await browser.newPage()
    page.setDefaultTimeout(PATIENCE)
    // The address is the first run of characters without a space that begins with http. The output
    // is collected in one string because it arrives in pieces, and it is searched again until a
    // match is there.
    await work(await vi.waitUntil(() => /http\S+/.exec(output)?.[0]), page)
  } finally {
    // The order matters: the folder goes last, when the process has exited and can no longer write
    // into it.
    await browser.close()
    program.kill()
    await once(program, 'exit')
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

test('without a display the application is used in a browser', async () => {
  await served(async (address, page) => {
    const problems: string[] = []
    // Both listeners are set before goto, as errors of the first load would be missed otherwise.
    // Of the console's messages only those of type error count, while pageerror brings uncaught
    // exceptions.
    page.on('console', (message) => message.type() === 'error' && problems.push(message.text()))
    page.on('pageerror', (error) => problems.push(error.message))
    await page.goto(address)
    await page.getByRole('banner').waitFor()
    expect(problems).toEqual([])
  })
})

test('parts of the page that are gone, as after an update, lock nobody out', async () => {
  await served(async (address, page) => {
    const button = (name: string) => page.getByRole('button', { name, exact: true })
    const project = page.getByRole('button', { name: /^USB timer/ })
    // An aborted request fails in the page like one for a file that cannot be fetched. The route
    // stays in force over reloads, so a press on Reload meets the same loss again, until
    // unrouteAll lifts it.
    const loseParts = (name: string) => page.route(`**/assets/${name}-*.js`, (route) => route.abort())

    await loseParts('classic-app-shell')
    await page.goto(address)
    await project.click()
    await page.getByLabel('Workspace options').click()
    await button('Use classic layout').click()
    await button('Reload').click()
    await button('Return to canvas').click()
    await page.getByRole('region', { name: 'Board workspace' }).waitFor()

    await loseParts('main-screen')
    await page.reload()
    await button('Reload').waitFor()
    // From here the parts can be fetched again, so leaving the project can lead back to the start
    // page with its list of projects.
    await page.unrouteAll()
    await button('Leave this chat and project').click()
    await page.getByText('What would you like to make?').waitFor()
    await expect.poll(() => project.isVisible()).toBe(true)
  })
})

/**
 * A closed solid in the OBJ format: four corners and four triangles, with the last corner raised
 * to z = 1 so that it has a volume.
 */
const PLATE = 'v 0 0 0\nv 4 0 0\nv 4 2 0\nv 0 2 1\nf 1 2 3\nf 1 3 4\nf 1 4 2\nf 2 4 3\n'

test('of two windows on the same work, neither takes back what the other has saved, and both show it', async () => {
  await served(async (address, here) => {
    // A context of its own has separate cookies and storage, so the two windows cannot pass
    // changes to each other inside the browser. The timeout is set again because served sets it
    // for its own page only.
    const context = await here.context().browser()!.newContext()
    context.setDefaultTimeout(PATIENCE)
    let there = await context.newPage()
    const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
    const notes = (page: Page) => page.getByRole('textbox', { name: 'Project notes' })
    const language = (page: Page) => page.getByRole('textbox', { name: 'Language' })
    const open = async (page: Page, view: string) => {
      await page.keyboard.press('Control+K')
      await page.getByRole('combobox', { name: 'Command palette' }).fill(view)
      await page.getByRole('option', { name: view }).click()
    }

    for (const page of [here, there]) {
      await page.goto(address)
      await page.getByLabel('Workspace options').click()
      await button(page, 'Settings').click()
      await button(page, 'Voice').click()
    }
    // Each window changes a different field of a form that both opened before either saved. If the
    // second save wrote back its whole form, the language would return to its old value; instead
    // both must end with 'de' and 'toggle'.
    await language(here).fill('de')
    await there.getByRole('combobox', { name: /^Push/ }).selectOption('toggle')
    for (const page of [here, there]) await button(page, 'Save').click()
    for (const page of [here, there]) {
      await expect.poll(() => language(page).inputValue()).toBe('de')
      await expect.poll(() => page.getByRole('combobox', { name: /^Push/ }).inputValue()).toBe('toggle')
      await button(page, 'Close').click()
      await page.getByRole('button', { name: /^USB timer/ }).click()
      await open(page, 'Notes')
    }

    await notes(there).fill('Two layers')
    await notes(here).fill('Four layers')
    await button(here, 'Save notes').click()
    await there.getByText('Saved notes changed while you were editing.').waitFor()
    // The page is closed with its draft unsaved, and another is opened in the same context, which
    // keeps its storage. The draft must still be there to compare with 'Four layers', and once
    // kept and saved it replaces that text in the other window too.
    await there.close()
    there = await context.newPage()
    await there.goto(address)
    await button(there, 'Review saved notes').click()
    await there.getByRole('region', { name: 'Saved notes review' }).getByText('Four layers').waitFor()
    await button(there, 'Keep my draft').click()
    await button(there, 'Save notes').click()
    await expect.poll(() => notes(here).inputValue()).toBe('Two layers')

    for (const page of [here, there]) await open(page, 'Enclosure & CAD')
    for (const page of [here, there]) await page.getByText('Enclosure settings loaded').waitFor()
    const add = (page: Page, name: string) =>
      page.locator('input[accept$=".glb"]').setInputFiles({ name, mimeType: 'model/obj', buffer: Buffer.from(PLATE) })
    // Both files are added at the same time, so that one window's save may meet the other's. Each
    // window must then list both models, its own and the one it never chose.
    await Promise.all([add(here, 'plate.obj'), add(there, 'knob.obj')])
    for (const page of [here, there]) {
      await page.getByRole('toolbar', { name: 'Selected model tools' }).waitFor()
      await page.getByLabel('More mechanical tools').click()
      await button(page, 'Parts & arrangement').click()
      for (const name of ['plate.obj', 'knob.obj']) await button(page, `Hide ${name}`).waitFor()
    }
  })
})
