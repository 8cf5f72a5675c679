import type { ChildProcess } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { readJsonFile } from '@orvenix/common/node/json-file'
import { isRunning } from '@orvenix/common/node/programs'
import { record } from '@orvenix/common/record'
import { createTaskQueue } from '@orvenix/common/tasks'
import type { CoreInfo, CoreSupervisorStatus } from '../bridge/contract/channels.ts'
import { bearer, endChild, readJson, spawnSidecar } from './child-service.ts'
import { coreEnvironment, type CorePlace, resolveCoreCommand, spawnCorePort } from './core-command.ts'
import { coreExitReason, isTranslocated, StderrTail, TRANSLOCATION_HINT } from './core-exit.ts'
import { CoreLog } from './core-log.ts'

const READY_TIMEOUT_MS = 60_000
const MAX_RESTARTS_PER_MINUTE = 5
const REQUEST_TIMEOUT_MS = 1_500
const SHUTDOWN_TIMEOUT_MS = 2_000
const ATTACHED_WATCH_MS = 2_000
const OUTPUT_END_MS = 250
/** What Node says when it watches the code for changes and the core service has ended. It would wait for the next change. */
const WATCHED_END = /^(?:Failed|Completed) running /

export interface CoreSupervisorOptions {
  localAuth: boolean
  /** Identity of this run of the host. A core service that doesn't echo it belongs to another run. */
  runtimeId: string
  /** An executable that replaces the usual one. */
  binaryOverride?: string | undefined
  /** Read at every start, so that variables added to it later reach the next core service. */
  extraEnv: Record<string, string>
  devProfile?: boolean
}

/** A core service that answers. */
interface RunningCore {
  port: number
  token: string
  pid: number
}

/**
 * Keeps the local core service running: starts it, starts it again when it ends, tells its address to whoever listens
 * to "status", and ends it with the application.
 */
export class CoreSupervisor extends EventEmitter<{ status: [CoreInfo] }> {
  readonly #place: CorePlace
  readonly #options: CoreSupervisorOptions
  readonly #handshakeFile: string
  readonly #log: CoreLog
  /** Starts and stops run one after another: overlapping, they would leave a second core service behind. */
  readonly #inTurn = createTaskQueue()

  #status: CoreSupervisorStatus = { state: 'starting' }
  /** The core service that the host has started; null also once a stop has let it go. */
  #child: ChildProcess | null = null
  /** Where the core service answers, from its ready line until its end. */
  #core: RunningCore | null = null
  /** Resolves once the log tells of the last end. Whoever closed it before would have it opened again. */
  #endLogged = Promise.resolve()
  #lastPort: number | undefined
  #attachedWatch: NodeJS.Timeout | undefined
  #restartTimes: number[] = []
  #restartTimer: NodeJS.Timeout | undefined
  #pendingRestart: Promise<void> | null = null
  #stopping = false
  #ended = false

  constructor(place: CorePlace & { userDataDir(): string }, options: CoreSupervisorOptions) {
    super()
    this.#place = place
    this.#options = { ...options } // a copy of the record; the map of variables in it stays the caller's own
    this.#handshakeFile = join(place.userDataDir(), 'daemon.json')
    this.#log = new CoreLog(join(place.userDataDir(), 'logs', 'core.log'))
  }

  get currentToken(): string | null {
    return this.info().token
  }

  get logPath(): string {
    return this.#log.file
  }

  info(): CoreInfo {
    const core = this.#status.state === 'ready' ? this.#core : null
    return { url: core && urlOf(core), token: core && core.token, status: this.#status }
  }

  /** Whether the next core service starts in local sign-in mode. */
  setLocalAuth(enabled: boolean): void {
    this.#options.localAuth = enabled
  }

  /** Returns when a core service was launched or found, not when it is ready. */
  start(): Promise<void> {
    return this.#inTurn(() => this.#start())
  }

  /** The user's restart: with a fresh budget, and whatever the settings say about leaving a core service running. */
  restart(): Promise<void> {
    this.#pendingRestart ??= this.#inTurn(async () => {
      this.#restartTimes = []
      try {
        await this.#stop({ shutdown: true, force: true })
      } finally {
        this.#pendingRestart = null // from here on the options are read: whoever changes them needs another restart
      }
      await this.#start()
    })
    return this.#pendingRestart
  }

  /** `last` also refuses every later start, for the end of the application. */
  stop(how: { shutdown: boolean; force?: boolean; last?: boolean }): Promise<void> {
    if (how.last) this.#ended = true
    return this.#inTurn(() => this.#stop(how))
  }

  async #start(): Promise<void> {
    if (this.#ended || this.#child || this.#attachedWatch) return
    clearTimeout(this.#restartTimer)
    this.#stopping = false
    if (!(await this.#tryAttach()) && !this.#ended) this.#spawn()
  }

  async #stop({ shutdown, force = false }: { shutdown: boolean; force?: boolean }): Promise<void> {
    this.#stopping = true
    clearTimeout(this.#restartTimer)
    const core = this.#core
    const keep = !force && core !== null && (await keepsRunning(core))
    if (!keep) {
      const asked = shutdown && core !== null && (await askToShutDown(core))
      if (this.#child) await endChild(this.#child, asked)
      else if (core && asked) await hasGone(core.pid)
      await this.#endLogged
    }
    this.#child = null
    this.#core = null
    clearInterval(this.#attachedWatch)
    this.#attachedWatch = undefined
    this.#setStatus({ state: 'stopped' })
    this.#log.close()
  }

  /** Takes over a core service that this very run of the host has started earlier. */
  async #tryAttach(): Promise<boolean> {
    const { pid, port, token, host, authMode } = record(readJsonFile(this.#handshakeFile)) ?? {}
    if (typeof pid !== 'number' || typeof port !== 'number' || typeof token !== 'string') return false
    if (!isRunning(pid)) return false
    const address = `http://${typeof host === 'string' ? host : '127.0.0.1'}:${port}`
    const health = record(await readJson(`${address}/health`, token, REQUEST_TIMEOUT_MS))
    if (health?.['runtimeId'] !== this.#options.runtimeId || health['parentPid'] !== process.pid) return false

    this.#core = { port, token, pid }
    this.#log.write(`attached to running daemon pid=${pid} port=${port}`)
    this.#setStatus({ state: 'ready', port, pid, attached: true, localAuth: authMode === 'local' })
    this.#attachedWatch = setInterval(() => {
      if (this.#stopping || isRunning(pid)) return
      clearInterval(this.#attachedWatch)
      this.#attachedWatch = undefined
      this.#core = null
      this.#log.write(`attached daemon pid=${pid} disappeared`)
      this.#scheduleRestart('attached daemon exited')
    }, ATTACHED_WATCH_MS)
    return true
  }

  #spawn(): void {
    const { localAuth, runtimeId, binaryOverride } = this.#options
    const token = randomBytes(32).toString('hex')
    const { command, args, cwd } = resolveCoreCommand(this.#place, binaryOverride)
    const port = spawnCorePort(this.#options, this.#lastPort)
    const serve = ['serve', '--port', port, '--handshake-file', this.#handshakeFile, '--parent-pid', `${process.pid}`]
    const allArgs = [...args, ...serve, ...(localAuth ? ['--local-auth'] : [])]
    const write = (text: string) => this.#log.write(text.replaceAll(token, '[Filtered]'))

    const { state, attempt } = this.#status
    this.#setStatus({ state: state === 'restarting' ? 'restarting' : 'starting', attempt, localAuth })
    write(`spawn ${[command, ...allArgs].join(' ')}`)
    if (this.#isTranslocated()) {
      write('app is running from a macOS App Translocation mount (quarantined download not moved to /Applications)')
    }

    let child: ChildProcess
    try {
      const env = coreEnvironment(this.#place, this.#options, token)
      child = spawnSidecar({ command, args: allArgs, cwd, env }, ['ignore', 'pipe', 'pipe'])
    } catch (error) {
      this.#setStatus({ state: 'crashed', message: `failed to spawn core: ${(error as Error).message}` })
      return
    }
    this.#child = child
    this.#core = null

    /** Ends a core service that can't be used. What it still prints no longer counts; its end brings the next start. */
    const reject = (message: string) => {
      rejected = true
      clearTimeout(readyTimer)
      void endChild(child)
      this.#setStatus({ state: 'crashed', message })
    }
    let rejected = false
    let endedUnderWatch = false
    const readyTimer = setTimeout(() => {
      write('ready timeout; killing core')
      reject(`core did not become ready within ${READY_TIMEOUT_MS / 1000} s`)
    }, READY_TIMEOUT_MS)

    const onReady = (ready: ReadyLine) => {
      if (this.#child !== child || rejected) return
      if (ready.runtimeId !== runtimeId) {
        reject(`core runtime identity mismatch: got ${ready.runtimeId ?? 'none'}, expected ${runtimeId}`)
        return
      }
      clearTimeout(readyTimer)
      const reloaded = this.#core !== null
      this.#lastPort = ready.port
      this.#core = { port: ready.port, token, pid: ready.pid || (child.pid ?? 0) }
      this.#setStatus({
        state: 'ready',
        port: ready.port,
        pid: this.#core.pid,
        attached: false,
        localAuth,
        ...(reloaded && { message: 'core reloaded' }),
      })
    }
    eachLine(child.stdout, (line) => {
      write(`[out] ${line}`)
      const ready = parseReadyLine(line)
      if (ready) onReady(ready)
      if (!WATCHED_END.test(line)) return
      endedUnderWatch = true
      child.kill()
    })
    const tail = new StderrTail()
    eachLine(child.stderr, (line) => {
      write(`[err] ${line}`)
      tail.add(line.replaceAll(token, '[Filtered]'))
    })

    child.on('error', (error) => {
      write(`spawn error: ${error.message}`)
      if (child.pid !== undefined || this.#child !== child) return // it runs: only a signal couldn't be sent
      clearTimeout(readyTimer)
      this.#child = null
      this.#setStatus({ state: 'crashed', message: error.message })
    })
    child.once('exit', (code, signal) => {
      clearTimeout(readyTimer)
      this.#endLogged = this.#afterOutput(child).then(() => {
        write(`core exited code=${code} signal=${signal}`)
        if (this.#child !== child || this.#stopping) return
        this.#child = null
        this.#core = null
        const how = endedUnderWatch ? ([null, null] as const) : ([code, signal] as const)
        this.#scheduleRestart(coreExitReason(...how, tail.lastRecent()))
      })
    })
  }

  /** The last words of a program may arrive after its end; a program that it left behind can keep them open for ever. */
  async #afterOutput(child: ChildProcess): Promise<void> {
    await Promise.race([once(child, 'close'), sleep(OUTPUT_END_MS)])
  }

  #scheduleRestart(reason: string): void {
    const now = performance.now()
    this.#restartTimes = this.#restartTimes.filter((time) => now - time < 60_000)
    if (this.#restartTimes.length >= MAX_RESTARTS_PER_MINUTE) {
      const gaveUp = `${reason}; gave up after ${MAX_RESTARTS_PER_MINUTE} restarts in a minute`
      const hint = this.#isTranslocated() ? `\n${TRANSLOCATION_HINT}` : ''
      this.#setStatus({ state: 'crashed', message: gaveUp + hint })
      return
    }
    this.#restartTimes.push(now)
    const attempt = this.#restartTimes.length
    this.#setStatus({ state: 'restarting', attempt, message: reason })
    this.#restartTimer = setTimeout(() => this.#spawn(), Math.min(8_000, 500 * 2 ** (attempt - 1)))
  }

  #setStatus(status: CoreSupervisorStatus): void {
    this.#status = status
    this.emit('status', this.info())
  }

  #isTranslocated(): boolean {
    return this.#place.packaged && isTranslocated()
  }
}

interface ReadyLine {
  port: number
  pid: number
  runtimeId: string | null
}

function parseReadyLine(line: string): ReadyLine | null {
  if (!line.startsWith('{')) return null
  try {
    const { ok, port, pid, runtimeId } = record(JSON.parse(line)) ?? {}
    if (ok !== true || typeof port !== 'number' || typeof pid !== 'number') return null
    return { port, pid, runtimeId: typeof runtimeId === 'string' ? runtimeId : null }
  } catch {
    return null
  }
}

function eachLine(stream: NodeJS.ReadableStream | null, listener: (line: string) => void): void {
  if (stream) createInterface({ input: stream }).on('line', listener)
}

const urlOf = (core: RunningCore): string => `http://127.0.0.1:${core.port}`

/** Whether the user wants the core service to outlive the application. */
async function keepsRunning(core: RunningCore): Promise<boolean> {
  const settings = record(await readJson(`${urlOf(core)}/settings`, core.token, REQUEST_TIMEOUT_MS))
  return settings?.['keepCoreRunning'] === true
}

async function askToShutDown(core: RunningCore): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(SHUTDOWN_TIMEOUT_MS)
    return (await fetch(`${urlOf(core)}/shutdown`, { method: 'POST', headers: bearer(core.token), signal })).ok
  } catch {
    return false
  }
}

/** Waits until a core service that isn't our child has ended: a start that comes next would take it over once more. */
async function hasGone(pid: number): Promise<void> {
  for (const deadline = Date.now() + 3_000; isRunning(pid) && Date.now() < deadline;) await sleep(50)
}
