import { type ChildProcess, spawn, type StdioOptions } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

const GRACE_MS = 3_000
const PROBE_MS = 750

/** How a bridge is started, and where it then answers. */
export interface SidecarCommand {
  command: string
  args: string[]
  cwd: string
  /** Without a slash at the end. */
  url: string
  /** The user chose the address, and the bridge never moves to another one. */
  fixedUrl: boolean
  env: Record<string, string>
}

/** Starts a program that belongs to this run of the host. */
export function spawnSidecar(
  { command, args, cwd, env }: { command: string; args: string[]; cwd: string; env: NodeJS.ProcessEnv },
  stdio: StdioOptions,
): ChildProcess {
  return spawn(command, args, { cwd, env: sidecarEnvironment(env), stdio, windowsHide: true })
}

/** An environment without what only concerned the start of the host itself. */
export function sidecarEnvironment(env: NodeJS.ProcessEnv): Record<string, string> {
  const ofTheHost = new Set(['APPDIR', 'APPIMAGE', 'ARGV0', 'OWD', 'ELECTRON_RUN_AS_NODE'])
  return Object.fromEntries(
    Object.entries(env).filter(
      (entry): entry is [string, string] => entry[1] !== undefined && !ofTheHost.has(entry[0]),
    ),
  )
}

/** Waits for a child's end, which was already asked for or else is asked for now, and forces it after 3 s. */
export async function endChild(child: ChildProcess, asked = false): Promise<void> {
  if (hasEnded(child)) return
  const ended = once(child, 'exit')
  const hasGone = async () => {
    const late = new AbortController()
    await Promise.race([ended, sleep(GRACE_MS, undefined, { signal: late.signal }).catch(() => {})])
    late.abort()
    return hasEnded(child)
  }
  if (!asked) child.kill()
  if (await hasGone()) return
  child.kill('SIGKILL')
  await hasGone() // a busy computer takes a while for that, too
}

export const hasEnded = (child: ChildProcess): boolean => child.exitCode !== null || child.signalCode !== null

/** What the service answers as JSON; null when it doesn't answer in time, with a failure or with something else. */
export async function readJson(url: string, token: string | null = null, timeoutMs = PROBE_MS): Promise<unknown> {
  try {
    const response = await fetch(url, { headers: bearer(token), signal: AbortSignal.timeout(timeoutMs) })
    return response.ok ? await response.json() : null
  } catch {
    return null
  }
}

export const bearer = (token: string | null): Record<string, string> =>
  token === null ? {} : { authorization: `Bearer ${token}` }

/** A bridge that the host has started, from its launch to its end. */
export class Sidecar {
  readonly #name: string
  readonly #patienceMs: number
  #child: ChildProcess | null = null
  #stopped = false

  /** `name` begins the sentences about it; `patienceMs` is how long it may take to become healthy. */
  constructor(name: string, patienceMs: number) {
    this.#name = name
    this.#patienceMs = patienceMs
  }

  /** Returns once `isHealthy` says so. */
  async start(command: SidecarCommand, isHealthy: () => Promise<boolean>): Promise<void> {
    if (this.#stopped) throw new Error(`${this.#name} was stopped`) // a quit during the steps before the launch
    const env = { ...process.env, ...command.env }
    const child = spawnSidecar({ ...command, env }, ['ignore', 'inherit', 'inherit'])
    this.#child = child
    let launchFailure: Error | null = null
    child.once('error', (error) => {
      launchFailure = error
    })
    const deadline = Date.now() + this.#patienceMs
    while (!(await isHealthy())) {
      if (launchFailure) throw launchFailure
      if (child.exitCode !== null) throw new Error(`${this.#name} exited with code ${child.exitCode}`)
      if (this.#stopped) throw new Error(`${this.#name} was stopped`)
      if (Date.now() > deadline) {
        await this.stop()
        throw new Error(`${this.#name} did not become healthy at ${command.url} within ${this.#patienceMs / 1000} s`)
      }
      await sleep(100)
    }
  }

  async stop(): Promise<void> {
    this.#stopped = true
    const child = this.#child
    this.#child = null
    if (child?.pid) await endChild(child)
  }
}

/** Whether something else listens at the address. */
export async function portTaken(url: string): Promise<boolean> {
  return (await listenOnce(Number(new URL(url).port || 80))) === null
}

/** Lets a bridge answer at a free port in place of its usual one. `name` is the bridge's. */
export async function moveToFreePort(command: SidecarCommand, name: string): Promise<void> {
  const port = await listenOnce(0)
  if (port === null) throw new Error(`could not allocate a loopback port for the ${name}`)
  command.url = `http://127.0.0.1:${port}`
  command.env['PORT'] = String(port)
}

/** A value of a bridge's answer in a sentence. */
export function shown(value: unknown): string {
  if (value === undefined || value === null) return 'none'
  return typeof value === 'string' ? value : JSON.stringify(value)
}

/** What runs the scripts of a source tree. */
export const scriptRunner = (env: NodeJS.ProcessEnv): string => env['npm_node_execpath'] ?? 'node'

/** Listens for a moment and gives the port, or null when that fails. */
async function listenOnce(port: number): Promise<number | null> {
  const server = createServer()
  try {
    server.listen(port, '127.0.0.1')
    await once(server, 'listening')
    return (server.address() as AddressInfo).port
  } catch {
    return null
  } finally {
    await new Promise((closed) => server.close(closed))
  }
}
