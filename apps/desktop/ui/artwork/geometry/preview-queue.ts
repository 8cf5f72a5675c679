export interface PreviewQueue<Input, Result> {
  request(input: Input): void
  /** The answer to the job with this id is there, or its failure. */
  complete(id: number, result: Result): void
  /** What was asked for so far isn't wanted any more. */
  cancel(): void
}

/** Sends one job at a time, then the newest that has come meanwhile, and hands on only what was asked for last. */
export function latestPreviewQueue<Input, Result>(
  send: (id: number, input: Input) => void,
  commit: (result: Result) => void,
): PreviewQueue<Input, Result> {
  let newest = 0
  let active: number | null = null
  let waiting: { id: number; input: Input } | null = null
  const dispatch = (job: { id: number; input: Input }) => {
    active = job.id
    send(job.id, job.input)
  }
  return {
    request(input) {
      const job = { id: ++newest, input }
      if (active === null) dispatch(job)
      else waiting = job
    },
    complete(id, result) {
      if (id !== active) return
      active = null
      if (id === newest) commit(result)
      const next = waiting
      waiting = null
      if (next) dispatch(next)
    },
    cancel() {
      newest++
      waiting = null
    },
  }
}
