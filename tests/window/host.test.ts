/*
 * Follows the host process through starts and ends that go wrong or come too early. A program that
 * never becomes ready takes the place of the core service or the PCB bridge and holds the
 * application in its start-up. The pid it writes down lets a test check, after the application has
 * ended, that the program has ended too.
 */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { describe, expect, vi } from 'vitest'
import { writeProgram } from '../program.ts'
import { test } from './window.ts'

/** A program that is never ready, and that says that it runs. */
const STUCK = `require('node:fs').writeFileSync(__dirname + '/pid', String(process.pid)); setInterval(() => {}, 1000)`

/** The id of the stuck program, once it runs. */
const stuckIn = (programs: string) =>
  vi.waitUntil(() => existsSync(join(programs, 'pid')) && Number(readFileSync(join(programs, 'pid'))))

/**
 * Signal 0 only asks whether the process exists, and ESRCH is the system's answer that it does
 * not.
 */
const hasEnded = (pid: number) => vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'))

/**
 * Resolves only when the stream closes, so it needs a host that was started with stderr as a pipe
 * and that comes to an end.
 */
const errorsOf = (host: ChildProcess) => text(host.stderr as Readable)

/**
 * The manifest names the program by its file name alone, as both lie in the same folder. The path
 * returned is the value for ORVENIX_QK_PCB_BUNDLE.
 */
async function pcbBundle(folder: string, source: string): Promise<string> {
  const bridge = basename(await writeProgram(folder, 'bridge', source))
  const manifest = { format: 1, bridge, kicadCli: bridge, stockData: '.', footprints: '.', symbols: '.' }
  await writeFile(join(folder, 'bundle.json'), JSON.stringify(manifest))
  return join(folder, 'bundle.json')
}

test('a link that a second start brings reaches the page, though the core service is still starting', async ({
  desktop,
}) => {
  const programs = join(desktop.folder, 'programs')
  await mkdir(programs)
  desktop.start({ env: { ORVENIX_CORE_BIN: await writeProgram(programs, 'core', STUCK) } })
  const page = await desktop.page()
  await page.waitForFunction(() => window.orvenix)

  const second = desktop.start({ args: ['tallvine://open/acme/Lamp?remix=1'], stderr: 'pipe' })
  expect(await errorsOf(second)).toContain('another Tallvine Dev instance holds the lock; quitting')

  const pending = () => page.evaluate(() => window.orvenix?.pendingOpenCatalog())
  // Asking hands the link out once, so the second question gives null. On the way 'Lamp' has
  // become 'lamp', and remix=1 has become true.
  expect(await vi.waitUntil(pending)).toEqual({ catalogId: 'acme/lamp', remix: true })
  expect(await pending()).toBeNull()
  expect(await page.evaluate(() => window.orvenix?.coreInfo())).toMatchObject({
    url: null,
    token: null,
    status: { state: 'starting' },
  })
})

describe('a quit leaves nothing behind', () => {
  // Each environment is built by a function, because its program goes into the test's own folder,
  // which is known only when the test runs.
  const phases: [string, (folder: string) => Promise<Record<string, string>>][] = [
    ['while the PCB bridge starts', async (folder) => ({ ORVENIX_QK_PCB_BUNDLE: await pcbBundle(folder, STUCK) })],
    [
      'while the core service starts',
      async (folder) => ({ ORVENIX_CORE_BIN: await writeProgram(folder, 'core', STUCK) }),
    ],
  ]
  test.for(phases)('%s', async ([, environment], { desktop }) => {
    const programs = join(desktop.folder, 'programs')
    await mkdir(programs)
    const host = desktop.start({ env: await environment(programs), stderr: 'pipe' })
    const program = await stuckIn(programs)
    host.kill()
    // Code 0 without a signal means that the host ended by itself and was not simply cut off by
    // the kill.
    expect(await once(host, 'exit')).toEqual([0, null])
    await hasEnded(program)
  })
})

test('a window that the user closes while the PCB bridge starts ends the application', async ({ desktop }) => {
  const programs = join(desktop.folder, 'programs')
  await mkdir(programs)
  const host = desktop.start({ env: { ORVENIX_QK_PCB_BUNDLE: await pcbBundle(programs, STUCK) } })
  const page = await desktop.page()
  await page.getByText('Starting core daemon...').waitFor()
  const program = await stuckIn(programs)
  // Listens before the window closes, as the exit could otherwise pass unnoticed.
  const exit = once(host, 'exit')
  await page.close()
  expect(await exit).toEqual([0, null])
  await hasEnded(program)
})

test('without its PCB bridge the application says why and ends', async ({ desktop }) => {
  const bundle = await pcbBundle(desktop.folder, 'process.exit(7)')
  const host = desktop.start({ env: { ORVENIX_QK_PCB_BUNDLE: bundle }, stderr: 'pipe' })
  const ended = once(host, 'exit')
  expect(await errorsOf(host)).toContain('[pcb] fatal: Tallvine PCB bridge exited with code 7')
  // The bridge's code 7 shows up in the message only; the host itself ends with 1.
  expect(await ended).toEqual([1, null])
})
