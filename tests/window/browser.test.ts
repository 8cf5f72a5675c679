import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '@orvenix/common/node/browser'
import { chromium } from 'playwright'
import { expect, test, vi } from 'vitest'

/** Starts the application as on a machine without a display, and hands over the address that it prints. */
async function served(work: (address: string) => Promise<void>): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-served-'))
  const env = { ...process.env, ORVENIX_HOME: join(folder, 'home'), ORVENIX_PROJECTS_DIR: join(folder, 'projects') }
  const program: ChildProcess = spawn(process.execPath, ['tools/serve.js'], {
    env,
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let output = ''
  program.stdout?.on('data', (data: Buffer) => (output += String(data)))
  try {
    await work(await vi.waitUntil(() => /http\S+/.exec(output)?.[0]))
  } finally {
    program.kill()
    await once(program, 'exit')
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

test('without a display the application is used in a browser', async () => {
  await served(async (address) => {
    const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
    const page = await browser.newPage()
    const problems: string[] = []
    page.on('console', (message) => message.type() === 'error' && problems.push(message.text()))
    page.on('pageerror', (error) => problems.push(error.message))
    await page.goto(address)
    await page
      .getByRole('banner')
      .waitFor()
      .finally(() => browser.close())
    expect(problems).toEqual([])
  })
})
