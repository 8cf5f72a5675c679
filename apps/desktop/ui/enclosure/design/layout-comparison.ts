import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { callWorker } from '../../kit/worker-call.ts'
import type { EnclosureLayoutChoice, EnclosureLayoutRequest, LayoutGoal } from '../geometry/layout/layout-records.ts'

const startWorker = () =>
  new Worker(new URL('../geometry/layout/layout-worker.ts', import.meta.url), { type: 'module' })

/** Searches for layouts beside the page, one search at a time: a new one cancels the one before. */
export class LayoutComparison {
  #running = new AbortController()

  /** A choice for this goal, or one for each. */
  compare(design: EnclosureDesign, boards: EnclosureBoardInput[], goal?: LayoutGoal): Promise<EnclosureLayoutChoice[]> {
    this.cancel()
    this.#running = new AbortController()
    const request: EnclosureLayoutRequest = { design, boards, ...(goal && { goal }) }
    return callWorker(startWorker, request, {
      signal: this.#running.signal,
      messages: {
        failed: 'Layout search could not start. Reload the panel and try again.',
        timedOut: 'Layout search took too long. Try fewer boards or fewer cable constraints.',
        cancelled: 'Layout comparison cancelled.',
      },
    })
  }

  /** Fails the search that is running with an "AbortError". */
  cancel() {
    this.#running.abort()
  }
}
