/*
 * Runs CoreSupervisor against real child processes, either the built core service or small
 * programs written into the test's folder, and judges it by its status, its log file and whether
 * the processes still live. The `supervise` fixture keeps a supervisor's data in a temporary
 * folder and stops each supervisor made there before the folder is removed. Tests then kill
 * processes, overlap calls or change settings, and use `until` to wait for the state that should
 * follow.
 */
import { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { test as base, describe, expect, vi } from 'vitest'
import { writeProgram } from '../../../tests/program.ts'
import type { CoreInfo, CoreSupervisorStatus } from '../bridge/contract/channels.ts'
import { CoreSupervisor, type CoreSupervisorOptions } from './core-supervisor.ts'

const RUNTIME_ID = 'this-run-of-the-host'
/** What the user reads of a core service that was killed. Windows has no signals. */
const KILLED = `core exited (code ${process.platform === 'win32' ? 1 : 'SIGKILL'})`

interface Fixtures {
  folder: string
  supervise: (options?: Partial<CoreSupervisorOptions>) => CoreSupervisor
}

/** `supervise` makes a supervisor of the built core service, or of another program; it is stopped after the test. */
const test = base.extend<Fixtures>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async folder({}, provide) {
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-supervisor-'))
    await provide(folder)
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  },
  async supervise({ folder }, provide) {
    vi.stubEnv('ORVENIX_CORE_RELOAD', 'off')
    const launcher = { executable: process.execPath, appDir: resolve('apps/desktop') }
    const place = { packaged: false, resourcesDir: folder, launcher, userDataDir: () => folder }
    const extraEnv = {
      ORVENIX_RUNTIME_ID: RUNTIME_ID,
      ORVENIX_HOME: join(folder, 'home'),
      ORVENIX_PROJECTS_DIR: join(folder, 'projects'),
      ORVENIX_SAMPLES: join(folder, 'none'),
    }
    const made: CoreSupervisor[] = []
    await provide((options) => {
      const supervisor = new CoreSupervisor(place, { localAuth: true, runtimeId: RUNTIME_ID, extraEnv, ...options })
      made.push(supervisor)
      return supervisor
    })
    // `force` ends even a service whose settings ask to keep it running, and `last` refuses later
    // starts. The supervisors must be gone before the `folder` fixture, which is torn down after
    // this one, deletes their files.
    await Promise.all(made.map((supervisor) => supervisor.stop({ shutdown: true, force: true, last: true })))
  },
})

/**
 * Looks at the present state before waiting, so a state already reached returns at once; the
 * supervisor stores a status before it emits it. A state that never comes ends in the test's
 * timeout.
 */
async function until(supervisor: CoreSupervisor, state: CoreSupervisorStatus['state']): Promise<CoreInfo> {
  while (supervisor.info().status.state !== state) await once(supervisor, 'status')
  return supervisor.info()
}

/**
 * Signal 0 is not delivered; it only tests whether the process exists, and `process.kill` throws
 * when it doesn't.
 */
const isAlive = (pid: number) => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('a core service that keeps dying is started five times a minute, and then again when the user asks', async ({
  supervise,
}) => {
  // The restart delay and the one-minute window run on this fake clock, while the processes are
  // real. The delays add up to 15,500 ms, so all five restarts stay within the minute however slow
  // the machine is.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const supervisor = supervise()
  await supervisor.start()
  const { port } = (await until(supervisor, 'ready')).status
  // The delay is 500 ms, doubled with each attempt: the third waits 500 * 2 ** 2 = 2,000 ms, and
  // the fifth just meets the cap of 8,000 ms.
  for (const [index, delay] of [500, 1_000, 2_000, 4_000, 8_000].entries()) {
    const { status } = await until(supervisor, 'ready')
    process.kill(status.pid ?? 0, 'SIGKILL')
    const { url, token, status: restarting } = await until(supervisor, 'restarting')
    expect([url, token]).toEqual([null, null])
    expect(restarting).toEqual({
      state: 'restarting',
      attempt: index + 1,
      message: KILLED,
    })
    vi.advanceTimersByTime(delay - 1)
    expect(supervisor.info().status.message).toBe(KILLED) // a start would have cleared it
    vi.advanceTimersByTime(1)
  }
  process.kill((await until(supervisor, 'ready')).status.pid ?? 0, 'SIGKILL')
  const { status } = await until(supervisor, 'crashed')
  expect(status.message).toBe(`${KILLED}; gave up after 5 restarts in a minute`)
  expect(readFileSync(supervisor.logPath, 'utf8')).toContain(`--port ${port} `) // where the page knows it

  await supervisor.restart()
  const { url, token } = await until(supervisor, 'ready')
  const answer = await fetch(`${url}/settings`, { headers: { authorization: `Bearer ${token}` } })
  expect(answer.status).toBe(200)
})

test('starts, restarts and stops that overlap leave one core service, and none after the last stop', async ({
  folder,
  supervise,
}) => {
  const supervisor = supervise()
  const starts = () => readFileSync(supervisor.logPath, 'utf8').match(/ spawn /g)?.length
  // The second start finds a child and returns, and the second restart gets the promise of the
  // first, which still waits its turn.
  await Promise.all([supervisor.start(), supervisor.start(), supervisor.restart(), supervisor.restart()])
  expect(starts()).toBe(2) // the first start, and one restart for both who asked

  supervisor.setLocalAuth(false)
  await Promise.all([supervisor.stop({ shutdown: true }), supervisor.restart()])
  const { status } = await until(supervisor, 'ready')
  expect(status.localAuth).toBe(false)

  // `last` takes effect at the call, not when its turn comes, so the restart queued before it
  // still stops the old service but launches no new one.
  const restarting = supervisor.restart()
  await Promise.all([supervisor.stop({ shutdown: true, last: true }), restarting, supervisor.start()])
  expect(supervisor.info().status).toEqual({ state: 'stopped' })
  const pids = readFileSync(join(folder, 'logs/core.log'), 'utf8').matchAll(/"pid":(\d+)/g)
  expect([...pids].filter(([, pid]) => isAlive(Number(pid)))).toEqual([])
})

test('one whose code is watched is started again when it dies, and ends unforced', async ({ supervise }) => {
  vi.stubEnv('ORVENIX_CORE_RELOAD', '')
  const supervisor = supervise()
  await supervisor.start()
  process.kill((await until(supervisor, 'ready')).status.pid ?? 0, 'SIGKILL')
  expect((await until(supervisor, 'restarting')).status.message).toMatch(/^core exited/)
  const { status } = await until(supervisor, 'ready')
  const late: ChildProcess[] = []
  // Holds back SIGKILL but reports it as sent, and passes other signals on, so a service that ends
  // here did so without force. `late` stays empty when none was tried, and the wait below then
  // ends at once.
  vi.spyOn(ChildProcess.prototype, 'kill').mockImplementation(function (this: ChildProcess, signal) {
    if (signal === 'SIGKILL') return late.push(this) > 0
    return this.pid !== undefined && process.kill(this.pid, signal)
  })
  await supervisor.stop({ shutdown: true })
  // On a busy machine it may need more than the time after which it is forced to end, but ends by itself.
  await vi.waitUntil(() => late.every(({ exitCode, signalCode }) => exitCode !== null || signalCode !== null))
  expect(isAlive(status.pid ?? 0)).toBe(false)
})

test('a core service that the user keeps running is left alone, found again, and missed when it ends', async ({
  supervise,
}) => {
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal) // a busy machine may answer late
  const supervisor = supervise()
  await supervisor.start()
  const { url, token, status } = await until(supervisor, 'ready')
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
  await fetch(`${url}/settings`, { method: 'PATCH', headers, body: '{"keepCoreRunning":true}' })

  // Without `force` the stop first reads the settings, finds the wish to keep running and only
  // lets go of the child.
  await supervisor.stop({ shutdown: true })
  expect(isAlive(status.pid ?? 0)).toBe(true)

  await supervisor.start()
  // The same token and pid show that the handshake file led back to the old process; a new spawn
  // would have made a fresh random token.
  expect(supervisor.info()).toEqual({
    url,
    token,
    status: { state: 'ready', pid: status.pid, port: status.port, attached: true, localAuth: true },
  })
  // The supervisor no longer holds this process as its child, so its end is noticed by the check
  // every two seconds rather than by the exit event.
  process.kill(status.pid ?? 0, 'SIGKILL')
  expect((await until(supervisor, 'restarting')).status.message).toBe('attached daemon exited')
})

describe('what the user reads when the core service is no use', () => {
  const READY = `console.log(JSON.stringify({ ok: true, port: 1, pid: 0, runtimeId: '${RUNTIME_ID}' }))\n`
  test.for<[string, string, CoreSupervisorStatus['state'], string]>([
    [
      'it belongs to another run',
      READY.replace(RUNTIME_ID, 'another'),
      'crashed',
      `core runtime identity mismatch: got another, expected ${RUNTIME_ID}`,
    ],
    [
      'it says why it ends',
      `${READY}console.error('2025-01-31T08:00:00.000Z  no space left'); process.exitCode = 3`,
      'restarting',
      'core exited (code 3): no space left',
    ],
    [
      'it says a lot',
      `console.error('x'.repeat(400)); process.exitCode = 1`,
      'restarting',
      `core exited (code 1): ${'x'.repeat(299)}…`,
    ],
  ])('%s', async ([, source, state, message], { folder, supervise }) => {
    const supervisor = supervise({ binaryOverride: await writeProgram(folder, 'core', source) })
    await supervisor.start()
    expect((await until(supervisor, state)).status.message).toBe(message)
  })

  test('its program is missing', async ({ folder, supervise }) => {
    const supervisor = supervise({ binaryOverride: join(folder, 'nowhere') })
    // A launch that fails has no pid and leads straight to 'crashed', without a restart.
    await supervisor.start()
    expect((await until(supervisor, 'crashed')).status.message).toContain('ENOENT')
  })
})

test('a core service that reloads itself gets its new address, and its token stays out of the log', async ({
  folder,
  supervise,
}) => {
  // Every 50 ms the same process announces the next port, 1001, then 1002. The second ready line
  // finds a core already known, which is what makes it a reload.
  const ready = `{ ok: true, port: ++port, pid: process.pid, runtimeId: process.env.ORVENIX_RUNTIME_ID }`
  const source = `let port = 1000; console.error('token', process.env.ORVENIX_TOKEN)
    setInterval(() => console.log(JSON.stringify(${ready})), 50)`
  const supervisor = supervise({ binaryOverride: await writeProgram(folder, 'core', source) })
  await supervisor.start()
  const { url, token } = await until(supervisor, 'ready')
  // The state stays 'ready', so `until` would return at once; only the next event shows the new
  // address.
  const [reloaded] = (await once(supervisor, 'status')) as [CoreInfo]
  expect(reloaded.status.message).toBe('core reloaded')
  expect(reloaded.url).not.toBe(url)
  const log = readFileSync(supervisor.logPath, 'utf8')
  expect(log).toContain('[err] token [Filtered]')
  expect(log).not.toContain(token)
})
