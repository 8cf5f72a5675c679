import { parentPort } from 'node:worker_threads'
import type { Asked, Told } from './in-worker.ts'
import type { TaskOwner } from './tasks/inputs.ts'
import { TASKS } from './tasks.ts'

/** The thread's side: does one task after another, and asks their owners for what it needs on the way. */
const tell = (message: Told) => parentPort?.postMessage(message)
const waiting = new Map<number, (answer: string | undefined) => void>()
let questions = 0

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

parentPort?.on('message', (asked: Asked) => {
  if (asked.kind === 'answer') {
    waiting.get(asked.question)?.(asked.text)
    waiting.delete(asked.question)
    return
  }
  const run = TASKS[asked.name] as (input: unknown, at: object) => Promise<unknown>
  // Whoever cancels ends the whole thread.
  run(asked.input, { ...owner, signal: new AbortController().signal }).then(
    (result) => tell({ kind: 'done', result }),
    (error: unknown) => tell({ kind: 'failed', error }),
  )
})
