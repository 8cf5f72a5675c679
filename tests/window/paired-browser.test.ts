/*
 * Runs a core service and two browser contexts against it: one holds the core's own token, the
 * other has only the link that the `pair` command prints. The second opens a project, has a board
 * drawn and a part moved, and the result is looked for in the board file on disk. Then the first
 * revokes the second, which must lose its view without a reload. Remote access has to be switched
 * on before the link is asked for, because the link leads to that port.
 */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { findBrowser } from '@orvenix/common/node/browser'
import { type Browser, chromium, type Page } from 'playwright'
import { expect, test } from 'vitest'
import { startCore } from '../core-process.ts'
import { PATIENCE } from '../patience.ts'
import { openTimer, say } from './window.ts'

const problems: string[] = []

/** Another person's browser, or another one of the same person: they share nothing. */
async function openBrowser(browser: Browser): Promise<Page> {
  const page = await (await browser.newContext()).newPage()
  page.setDefaultTimeout(PATIENCE)
  page.on('console', (message) => message.type() === 'error' && problems.push(message.text()))
  page.on('pageerror', (error) => problems.push(error.message))
  return page
}

/**
 * Listening on port 0 makes the system pick an unused port. The close is awaited, so the port is
 * released before the caller hands its number to the core.
 */
async function freePort(): Promise<number> {
  const server = createServer().listen(0)
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  await once(server.close(), 'close')
  return port
}

test('a browser elsewhere is let in by a link, works on the same projects, and is shut out at once', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-paired-'))
  const core = await startCore({ folder, samples: true })
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
  try {
    const headers = { authorization: `Bearer ${core.token}` }
    const body = JSON.stringify({ remote: { enabled: true, port: await freePort() } })
    await fetch(`${core.url}/settings`, { method: 'PATCH', headers, body })
    const env = { ...process.env, ORVENIX_HOME: join(folder, 'home') }
    const { stdout } = await promisify(execFile)(process.execPath, ['dist/core/main.js', 'pair'], { env })
    const link = new URL(stdout.trim())

    // At the computer itself somebody watches who gets in.
    const here = await openBrowser(browser)
    // The page comes from the link's port, but the query gives it the core's own address and
    // token. So this browser gets in without using up the link or being listed as a device.
    await here.goto(
      `http://127.0.0.1:${link.port}/?${new URLSearchParams({ core: core.url, token: core.token }).toString()}`,
    )
    await here.getByLabel('Workspace options').click()
    await here.getByRole('button', { name: 'Settings' }).click()
    await here.getByRole('button', { name: 'Remote access' }).click()
    await here.getByText('No devices yet').waitFor()

    const there = await openBrowser(browser)
    await there.goto(link.href)
    await there.getByRole('button', { name: 'Open Tallvine' }).click()
    await openTimer(there)
    // Nothing that the link carried behind its origin may stay in the address.
    expect(there.url()).toBe(`${link.origin}/`)
    await say(there, 'draw the board')
    await there.getByRole('img', { name: 'The board' }).waitFor()
    await say(there, 'move R4 to 120, 85')
    await there.getByText('R4 is at 120, 85 now').waitFor()
    // The text ends right after 85 without a bracket, so a rotation behind the coordinates would
    // match too.
    expect(await readFile(join(core.projects, 'USB timer/board.kicad_pcb'), 'utf8')).toContain('(at 120 85')
    // Compared while both browsers are still let in; what the pages log after the revocation
    // doesn't count.
    expect(problems).toEqual([])

    await here.getByRole('button', { name: 'Agents' }).click()
    await here.getByRole('button', { name: 'Remote access' }).click()
    await here.getByRole('button', { name: /^Revoke Chrome/ }).click()
    await here.getByText('No devices yet').waitFor()
    await there.getByText('doesn’t let this browser in any more').waitFor()
    // count() doesn't wait, so it may only be asked once the message above has appeared.
    expect(await there.getByRole('button', { name: /^Open/ }).count()).toBe(0)
  } finally {
    // The folder goes last, since the core works in it until it has stopped.
    await browser.close()
    await core.stop()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
})
