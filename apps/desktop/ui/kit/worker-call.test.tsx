/*
 * Runs `callWorker` against real workers, whose code the tests pass as text to `workers`. That
 * gives back a `start` that counts how many were begun, and `terminated`, which counts how many
 * were ended, so that a test can tell that a worker went away whether it replied, failed, was too
 * slow or was aborted.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { callWorker } from './worker-call.ts'

const messages = { failed: 'Could not finish.', timedOut: 'Took too long.', cancelled: 'Cancelled.' }

/** Starts workers that run this code. */
function workers(code: string) {
  const url = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }))
  onTestFinished(() => URL.revokeObjectURL(url))
  const terminated = vi.fn<() => void>()
  const start = vi.fn<() => Worker>(() => {
    const worker = new Worker(url)
    // Bound before the method is replaced below: the wrapper would otherwise call itself, and no
    // worker would end.
    const terminate = worker.terminate.bind(worker)
    worker.terminate = () => {
      terminated()
      terminate()
    }
    return worker
  })
  return { start, terminated }
}

test('each request has a worker of its own, which ends with its reply', async () => {
  // A worker that served both requests would answer the second with 2.
  const { start, terminated } = workers('let calls = 0; onmessage = ({ data }) => postMessage([data, ++calls])')
  const replies = ['first', 'second'].map((request) => callWorker(start, request, { messages }))
  expect(await Promise.all(replies)).toEqual([
    ['first', 1],
    ['second', 1],
  ])
  expect(terminated).toHaveBeenCalledTimes(2)
})

const silent = 'onmessage = () => {}'
test.each<[string, string, unknown, number | undefined, string]>([
  ['fails', 'onmessage = () => { throw new Error("inside") }', 'go', undefined, messages.failed],
  ['answers too late', silent, 'go', 1, messages.timedOut],
  ["can't be sent its request", silent, () => {}, undefined, 'could not be cloned'],
])('a worker that %s is ended', async (_case, code, request, timeoutMs, message) => {
  const { start, terminated } = workers(code)
  // Without a `timeoutMs` nothing is spread, so the default of 30 seconds holds.
  await expect(callWorker(start, request, { messages, ...(timeoutMs && { timeoutMs }) })).rejects.toThrow(message)
  expect(terminated).toHaveBeenCalledOnce()
})

test('an abort ends the worker, and one before the call starts none', async () => {
  const { start, terminated } = workers(silent)
  const control = new AbortController()
  const reply = callWorker(start, 'go', { messages, signal: control.signal })
  control.abort()
  await expect(reply).rejects.toMatchObject({ name: 'AbortError', message: messages.cancelled })
  expect(terminated).toHaveBeenCalledOnce()
  // The signal is aborted already, so `start` isn't called and its count stays at 1.
  await expect(callWorker(start, 'go', { messages, signal: control.signal })).rejects.toThrow(messages.cancelled)
  expect(start).toHaveBeenCalledOnce()
})
