import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'
import type { RouteCinemaLine } from '@orvenix/model/routing'
import type { TaskOwner, Tasks } from './tasks.ts'

export interface Begun {
  name: keyof Tasks
  input: unknown
}

/** What the thread tells its owner. */
export type Told =
  | { kind: 'read'; question: number; path: string }
  | { kind: 'progress'; fraction: number; note: string }
  | { kind: 'line'; line: RouteCinemaLine }
  | { kind: 'done'; result: unknown }

/** What it gets for a file that it wants to read. */
export interface Asked {
  question: number
  answer: string | undefined
}

type Input<Name extends keyof Tasks> = Parameters<Tasks[Name]>[0]
type Result<Name extends keyof Tasks> = Awaited<ReturnType<Tasks[Name]>>

/** The build puts it beside the core service. */
const PROGRAM = fileURLToPath(new URL('./worker.js', import.meta.url))

/**
 * Does long work in a thread of its own, so that other requests are answered meanwhile. The thread ends with its task, with
 * the signal and with the core service.
 */
export async function inWorker<Name extends keyof Tasks>(
  name: Name,
  input: Input<Name>,
  signal: AbortSignal,
  owner: TaskOwner = {},
): Promise<Result<Name>> {
  signal.throwIfAborted()
  if (!existsSync(PROGRAM)) {
    // Started from its source, as in tests.
    const { TASKS } = await import('./tasks.ts')
    const run = TASKS[name] as (given: Input<Name>, at: object) => Promise<Result<Name>>
    return run(input, { ...owner, signal })
  }
  const worker = new Worker(PROGRAM, { workerData: { name, input } satisfies Begun })
  worker.unref()
  const end = () => void worker.terminate()
  signal.addEventListener('abort', end)
  try {
    return await new Promise<Result<Name>>((resolve, reject) => {
      worker.on('message', (told: Told) => {
        if (told.kind === 'done') resolve(told.result as Result<Name>)
        else if (told.kind === 'progress') owner.progress?.(told.fraction, told.note)
        else if (told.kind === 'line') owner.line?.(told.line)
        else {
          const { question, path } = told
          const answer = (text?: string) => worker.postMessage({ question, answer: text } satisfies Asked)
          owner.read?.(path).then(answer, reject)
        }
      })
      worker.on('error', reject)
      worker.on('exit', () => reject(signal.aborted ? signal.reason : new Error('The work ended unexpectedly.')))
    })
  } finally {
    signal.removeEventListener('abort', end)
    end()
  }
}
