import { parentPort, workerData } from 'node:worker_threads'
import type { Asked, Begun, Told } from './in-worker.ts'
import { TASKS, type TaskOwner } from './tasks.ts'

/** The thread's side: does one task, and asks its owner for what it needs on the way. */
const { name, input } = workerData as Begun
const tell = (message: Told) => parentPort?.postMessage(message)
const waiting = new Map<number, (answer: string | undefined) => void>()
let questions = 0
parentPort?.on('message', ({ question, answer }: Asked) => {
  waiting.get(question)?.(answer)
  waiting.delete(question)
})
const owner: TaskOwner = {
  read: (path) =>
    new Promise((resolve) => {
      const question = ++questions
      waiting.set(question, resolve)
      tell({ kind: 'read', question, path })
    }),
  progress: (fraction, note) => tell({ kind: 'progress', fraction, note }),
  line: (line) => tell({ kind: 'line', line }),
}
const run = TASKS[name] as (input: unknown, at: object) => Promise<unknown>
// Whoever cancels ends the whole thread.
const result = await run(input, { ...owner, signal: new AbortController().signal })
tell({ kind: 'done', result })
parentPort?.close()
