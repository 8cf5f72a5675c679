import { getHeapStatistics, setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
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

const REST_MS = 500
const MUCH = 200 * 1024 * 1024
let atRest: NodeJS.Timeout | undefined

/** A thread without work never runs out of room, so nothing else would have it clear away what a large board has left. */
function clearAway(): void {
  if (getHeapStatistics().total_heap_size < MUCH) return
  setFlagsFromString('--expose-gc')
  ;(runInNewContext('gc') as () => void)()
}

parentPort?.on('message', (asked: Asked) => {
  if (asked.kind === 'answer') {
    waiting.get(asked.question)?.(asked.text)
    waiting.delete(asked.question)
    return
  }
  clearTimeout(atRest)
  const run = TASKS[asked.name] as (input: unknown, at: object) => Promise<unknown>
  // Whoever cancels ends the whole thread.
  run(asked.input, { ...owner, signal: new AbortController().signal }).then(
    (result) => {
      tell({ kind: 'done', result })
      atRest = setTimeout(clearAway, REST_MS)
    },
    (error: unknown) => tell({ kind: 'failed', error }),
  )
})
