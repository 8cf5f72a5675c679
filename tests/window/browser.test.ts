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
    await work(await vi.waitUntil(() => /http\S+/.exec(output)?.[0]), page)
  } finally {
    await browser.close()
    program.kill()
    await once(program, 'exit')
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

test('without a display the application is used in a browser', async () => {
  await served(async (address, page) => {
    const problems: string[] = []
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
    await page.unrouteAll()
    await button('Leave this chat and project').click()
    await page.getByText('What would you like to make?').waitFor()
    await expect.poll(() => project.isVisible()).toBe(true)
  })
})
