interface Sent<Request> {
  request: Request
  reply: MessagePort
}

type Reply<Answer> = { answer: Answer } | { error: unknown }

/** Gives the function that asks a worker. It starts with the first request and stays as long as the page. */
export function lastingWorker<Request, Answer>(start: () => Worker): (request: Request) => Promise<Answer> {
  let running: Worker | undefined
  return async (request) => {
    const worker = (running ??= start())
    const { port1: answer, port2: reply } = new MessageChannel()
    const finished = new AbortController()
    try {
      const received = await new Promise<Reply<Answer>>((resolve, reject) => {
        const fail = () => {
          running = undefined // it never answers again
          reject(new Error('Part of the application could not be loaded. Reload it and try again.'))
        }
        worker.addEventListener('error', fail, { signal: finished.signal })
        answer.onmessage = ({ data }) => resolve(data)
        worker.postMessage({ request, reply } satisfies Sent<Request>, [reply])
      })
      if ('error' in received) throw received.error
      return received.answer
    } finally {
      finished.abort()
      answer.close()
    }
  }
}

/** The worker's side of it. */
export function answerRequests<Request, Answer>(answer: (request: Request) => Promise<Answer>): void {
  addEventListener('message', ({ data: { request, reply } }: MessageEvent<Sent<Request>>) => {
    answer(request).then(
      (found) => reply.postMessage({ answer: found } satisfies Reply<Answer>),
      (error: unknown) => reply.postMessage({ error } satisfies Reply<Answer>),
    )
  })
}
