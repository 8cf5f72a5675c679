interface Options {
  timeoutMs?: number
  signal?: AbortSignal | undefined
  /** Parts of the request that go over without being copied. The page can't use them any more. */
  transfer?: Transferable[]
  /** What the user reads when there is no reply. */
  messages: { failed: string; timedOut: string; cancelled: string }
}

/**
 * Sends one request to a worker of its own and waits for the one reply. Whatever comes first - reply, failure, the end of the
 * time, the signal's abort - ends the worker. An abort fails with an "AbortError".
 */
export function callWorker<Reply>(start: () => Worker, request: unknown, options: Options): Promise<Reply> {
  const { timeoutMs = 30_000, signal, transfer = [], messages } = options
  return new Promise((resolve, reject) => {
    const cancelled = () => new DOMException(messages.cancelled, 'AbortError')
    if (signal?.aborted) return reject(cancelled())

    let worker: Worker
    try {
      worker = start()
    } catch (cause) {
      return reject(new Error(messages.failed, { cause }))
    }
    const finish = (settle: () => void) => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
      worker.terminate()
      settle()
    }
    const fail = (cause: unknown) => finish(() => reject(new Error(messages.failed, { cause })))
    const cancel = () => finish(() => reject(cancelled()))
    const timer = setTimeout(() => finish(() => reject(new Error(messages.timedOut))), timeoutMs)
    signal?.addEventListener('abort', cancel)
    worker.addEventListener('message', ({ data }: MessageEvent<Reply>) => finish(() => resolve(data)))
    worker.addEventListener('messageerror', fail)
    worker.addEventListener('error', fail)
    try {
      worker.postMessage(request, transfer)
    } catch (error) {
      finish(() => reject(error))
    }
  })
}
