import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { replaceFile } from '@orvenix/common/node/json-file'
import { isRunning } from '@orvenix/common/node/programs'
import * as z from 'zod'
import { logError } from './log-error.ts'

/** The core service that works on a home. It answers once it has a port. */
const Owner = z.object({
  pid: z.int(),
  /** The application that has started it. */
  parentPid: z.int().optional(),
  port: z.int().optional(),
  token: z.string().optional(),
})
type Owner = z.infer<typeof Owner>

const fileIn = (home: string) => join(home, 'owner.json')

/** How long the one before may go on with the answers that it is giving. */
const FINISH_MS = 10_000
const START_MS = 10_000
const END_MS = 5_000
const ANSWER_MS = 2_000
/** A large board can keep one from answering for so long. */
const BUSY_MS = 30_000

/**
 * Makes this process the only core service of its home: two of them would overwrite each other's chats, and do twice what
 * waits. One that was left behind by its application finishes first. One whose application is open stays.
 */
export async function ownHome(home: string, parentPid?: number): Promise<HomeOwner> {
  const owner = new HomeOwner(fileIn(home), { pid: process.pid, parentPid })
  mkdirSync(home, { recursive: true, mode: 0o700 })
  for (;;) {
    try {
      owner.enter()
      return owner
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') {
        logError(error) // on a full or read-only disk one can still read
        return owner
      }
    }
    const isElsewhere = () => {
      const pid = owner.read()?.pid
      return pid !== undefined && pid !== process.pid && isRunning(pid)
    }
    await waitFor(() => !isElsewhere() || owner.read()?.port !== undefined, START_MS)
    const other = owner.read()
    if (other && isElsewhere()) await makeWay(other, parentPid)
    try {
      owner.clear(other)
    } catch (error) {
      logError(error)
      return owner // the same on a disk that has become read-only since
    }
  }
}

export class HomeOwner {
  readonly #file: string
  #self: Owner
  #hasEntered = false

  constructor(file: string, self: Owner) {
    this.#file = file
    this.#self = self
  }

  /** Fails with EEXIST when there is an owner. */
  enter(): void {
    writeFileSync(this.#file, JSON.stringify(this.#self), { flag: 'wx', mode: 0o600 })
    this.#hasEntered = true
  }

  /** Tells the next one how to reach this one. */
  answersAt(port: number, token: string): void {
    this.#self = { ...this.#self, port, token }
    if (this.#hasEntered) replaceFile(this.#file, JSON.stringify(this.#self), 0o600)
  }

  /** Another one takes over from a core service that has stopped answering, such as on a computer that slept. */
  get isReplaced(): boolean {
    const pid = this.read()?.pid
    return this.#hasEntered && pid !== undefined && pid !== process.pid
  }

  leave(): void {
    if (this.#hasEntered && !this.isReplaced) rmSync(this.#file, { force: true })
  }

  read(): Owner | undefined {
    return ownerIn(this.#file)
  }

  /** Takes away what an owner has left that is no more, unless the next one is there already. */
  clear(gone: Owner | undefined): void {
    if (this.read()?.pid === gone?.pid) rmSync(this.#file, { force: true })
  }
}

function ownerIn(file: string): Owner | undefined {
  try {
    return Owner.parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch {
    return undefined
  }
}

/** The core service that answers for a home, if one is running. */
export function runningOwner(home: string): Owner | undefined {
  const owner = ownerIn(fileIn(home))
  return owner?.port !== undefined && isRunning(owner.pid) ? owner : undefined
}

/** Returns once the other one has ended, or doesn't answer. */
async function makeWay(other: Owner, parentPid: number | undefined): Promise<void> {
  const hasGone = () => !isRunning(other.pid)
  if ((await answeringPid(other)) !== other.pid) return // its number belongs to another program by now

  // An application that has just been closed takes its core service along.
  const isLeft = () => !other.parentPid || other.parentPid === parentPid || !isRunning(other.parentPid)
  await waitFor(() => hasGone() || isLeft(), END_MS)
  if (!hasGone() && !isLeft()) throw new Error('Tallvine is already open with the same data folder.')

  const isIdle = async () => {
    const running = await ask(other, '/runs/live')
    return hasGone() || (Array.isArray(running) && running.length === 0) // no answer in time isn't an idle one
  }
  await waitFor(isIdle, FINISH_MS)
  if (!hasGone()) await ask(other, '/shutdown', 'POST')
  await waitFor(hasGone, END_MS)
}

async function answeringPid({ port }: Owner): Promise<number | undefined> {
  for (const end = Date.now() + BUSY_MS; Date.now() < end;) {
    try {
      const signal = AbortSignal.timeout(ANSWER_MS)
      const health = await (await fetch(`http://127.0.0.1:${port}/health`, { signal })).json()
      return (health as { pid?: number }).pid
    } catch (error) {
      if ((error as Error).name !== 'TimeoutError') return undefined // nobody listens there
    }
  }
  return undefined
}

async function ask({ port, token }: Owner, path: string, method = 'GET'): Promise<unknown> {
  try {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, {
      method,
      headers: { authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(ANSWER_MS),
    })
    return answer.status === 200 ? await answer.json() : {}
  } catch {
    return {}
  }
}

async function waitFor(isSo: () => boolean | Promise<boolean>, ms: number): Promise<void> {
  for (const end = Date.now() + ms; !(await isSo()) && Date.now() < end;) await sleep(50)
}
