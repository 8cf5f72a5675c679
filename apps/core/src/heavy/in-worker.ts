import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import type { RouteCinemaLine } from '@orvenix/model/routing'
import { logError } from '../base/log-error.ts'
import type { TaskOwner } from './tasks/inputs.ts'
import type { Tasks } from './tasks.ts'

/** What the thread tells its owner. */
export type Told =
  | { kind: 'read'; question: number; path: string }
  | { kind: 'progress'; fraction: number; note: string }
  | { kind: 'line'; line: RouteCinemaLine }
  | { kind: 'done'; result: unknown }
  | { kind: 'failed'; error: unknown }

/** What it is asked: a task, or to go on with a file that it wants to read. */
export type Asked =
  | { kind: 'task'; name: keyof Tasks; input: unknown }
  | { kind: 'answer'; question: number; text: string | undefined }

type Input<Name extends keyof Tasks> = Parameters<Tasks[Name]>[0]
type Result<Name extends keyof Tasks> = Awaited<ReturnType<Tasks[Name]>>

/** The build puts it beside the core service. */
const PROGRAM = fileURLToPath(new URL('./worker.js', import.meta.url))

/** With less, large boards take longer for their clean-ups than for the work; with more, each thread only takes more. */
const NEW_MEMORY_MB = 48
/** Boards of 50 MB take a third of it. Without a limit one that unfolds to more takes all that the computer has. */
const MOST_MEMORY_MB = 2048
/** Whoever waits for what never ends can't always cancel it. */
const MOST_MINUTES = 10
/** These may take longer, and can be cancelled. */
const LONG = new Set<keyof Tasks>(['routeBoard', 'filmBoard'])
const LIMITS = { maxYoungGenerationSizeMb: NEW_MEMORY_MB, maxOldGenerationSizeMb: MOST_MEMORY_MB }
/** How long a thread stays for the next task, which it does several times faster than a new one. */
const IDLE_MS = 60_000
/** The same for one that has moved parts: people think between two moves. */
const IDLE_AFTER_MOVES_MS = 5 * 60_000
/** Two boards are compared at a time, and one thread is for moves. */
const MOST_IDLE = 3
/** In bytes, of what idle threads have read in all. They remember it, in up to thirty times as much memory. */
const MOST_REMEMBERED = 16 * 1024 * 1024
/** What people do with a part in turn, as fast as they can. */
const MOVING = new Set<keyof Tasks>(['placeParts', 'inspectBoard'])
/** These read a board from the beginning: threads that know it are no quicker, and would be filled with what these leave. */
const READING_ANEW = new Set<keyof Tasks>([
  ...(['checkBoard', 'completeCheck', 'caseBoard', 'makeCase'] as const),
  ...(['makeModel', 'pictureBoard', 'filmBoard', 'outlineLayers', 'printStencils', 'cutStencils'] as const),
  ...(['aboutLayers', 'plotLayers', 'listHoles', 'aboutPositions', 'listPositions'] as const),
])

interface Idle {
  last: keyof Tasks
  /** In bytes, what it has read for its last task. */
  size: number
  end: NodeJS.Timeout
}

/** Those that have moved parts. The next move may come while the board is drawn anew, so other threads do that. */
const forMoves = new WeakSet<Worker>()
/** The one that was busy last is the last. */
const idle = new Map<Worker, Idle>()

/** By their names: without those of its own a worker hears nothing any more. */
function forget(worker: Worker): void {
  for (const event of ['message', 'error', 'exit']) worker.removeAllListeners(event)
}

function takeWorker(name: keyof Tasks, size: number): Worker {
  // Of a large board only one thread is left, for moves and drawings.
  const mayTakeMoves = MOVING.has(name) || 2 * size > MOST_REMEMBERED
  const threads = [...idle].filter(([worker, { last }]) => {
    // The model ends with its thread when the board is saved anew, which then has to be drawn at once by one that knows it.
    return READING_ANEW.has(name) ? READING_ANEW.has(last) : mayTakeMoves || !forMoves.has(worker)
  })
  const found =
    threads.find(([worker]) => forMoves.has(worker)) ??
    // One that has done the same knows most of the board; else the one that has read it a moment ago.
    threads.findLast(([, { last }]) => last === name) ??
    threads.at(-1)
  const worker = found?.[0] ?? new Worker(PROGRAM, { resourceLimits: LIMITS })
  if (name === 'placeParts') forMoves.add(worker)
  if (!found) return worker
  idle.delete(worker)
  clearTimeout(found[1].end)
  forget(worker)
  return worker
}

function keep(worker: Worker, last: keyof Tasks, size: number): void {
  const end = setTimeout(() => dismiss(worker), forMoves.has(worker) ? IDLE_AFTER_MOVES_MS : IDLE_MS)
  end.unref()
  idle.set(worker, { last, size, end })
  worker.on('error', logError)
  worker.on('exit', () => idle.delete(worker))
  const remembered = () => [...idle.values()].reduce((sum, thread) => sum + thread.size, 0)
  while (idle.size > MOST_IDLE || (idle.size > 1 && remembered() > MOST_REMEMBERED)) {
    const [least] = [...idle.keys()].toSorted((a, b) => worth(a) - worth(b))
    dismiss(least!)
  }
}

const worth = (worker: Worker) => (forMoves.has(worker) ? 2 : READING_ANEW.has(idle.get(worker)!.last) ? 0 : 1)

function dismiss(worker: Worker): void {
  clearTimeout(idle.get(worker)?.end)
  idle.delete(worker)
  void worker.terminate()
}

/**
 * Does long work in a thread of its own, so that other requests are answered meanwhile. The thread ends with the signal and
 * with the core service. A file in the input that the caller `leaves` to it changes hands: copying a large one takes longer
 * than finding a part in it.
 */
export async function inWorker<Name extends keyof Tasks>(
  name: Name,
  input: Input<Name>,
  signal: AbortSignal,
  { leaves, ...owner }: TaskOwner & { leaves?: Buffer } = {},
): Promise<Result<Name>> {
  signal.throwIfAborted()
  if (!existsSync(PROGRAM)) {
    // Started from its source, as in tests.
    const { TASKS } = await import('./tasks.ts')
    const run = TASKS[name] as (given: Input<Name>, at: object) => Promise<Result<Name>>
    return run(input, { ...owner, signal })
  }
  const { data } = input as { data?: Uint8Array }
  let size = data?.byteLength ?? 0
  const worker = takeWorker(name, size)
  worker.unref()
  // Small files share their memory with others.
  const left = leaves && leaves.byteLength === leaves.buffer.byteLength ? [leaves.buffer as ArrayBuffer] : []
  const ask = (asked: Asked) => worker.postMessage(asked, asked.kind === 'task' ? left : [])
  let cancel = () => {}
  let late: NodeJS.Timeout | undefined
  try {
    const result = await new Promise<Result<Name>>((resolve, reject) => {
      cancel = () => reject(signal.reason)
      signal.addEventListener('abort', cancel)
      worker.on('message', (told: Told) => {
        if (told.kind === 'done') resolve(told.result as Result<Name>)
        else if (told.kind === 'failed') reject(told.error)
        else if (told.kind === 'progress') owner.progress?.(told.fraction, told.note)
        else if (told.kind === 'line') owner.line?.(told.line)
        else {
          const { question, path } = told
          owner.read?.(path).then((text) => {
            size += text?.length ?? 0
            ask({ kind: 'answer', question, text })
          }, reject)
        }
      })
      worker.on('error', (error: NodeJS.ErrnoException) =>
        reject(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? new Error('This design takes too much memory.') : error),
      )
      if (!LONG.has(name)) {
        const giveUp = () => reject(new Error(`This was still not done after ${MOST_MINUTES} minutes.`))
        late = setTimeout(giveUp, MOST_MINUTES * 60_000).unref()
      }
      worker.on('exit', () => reject(new Error('The work ended unexpectedly.')))
      ask({ kind: 'task', name, input })
    })
    forget(worker)
    keep(worker, name, size)
    return result
  } catch (error) {
    // What it still says until it has ended is for nobody.
    forget(worker)
    worker.on('error', () => {})
    void worker.terminate()
    throw error
  } finally {
    clearTimeout(late)
    signal.removeEventListener('abort', cancel)
  }
}
