import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { messageOf } from '@orvenix/common/message-of'
import { Job } from '@orvenix/model/jobs'
import * as z from 'zod'
import { orAborted, timestamp } from './clock.ts'
import type { EventHub } from './events.ts'
import { storedRecord, type StoredRecord } from './stored-record.ts'
import { logError } from './log-error.ts'

const KEPT_JOBS = 200
/** Larger results are only of use to whoever waits for them. */
const KEPT_RESULT = 64 * 1024
const PATIENCE_MS = 250
const SLICE_MS = 20

export interface JobContext {
  signal: AbortSignal
  /** How far the job has come, from 0 to 1, and what it does now. */
  progress: (fraction: number, note: string) => void
}

/** Ends work that nobody waits for any more. It hasn't failed. */
export class NoLongerNeeded extends Error {
  override readonly name = 'NoLongerNeeded'
}

/** Long work in the background. The jobs of earlier runs of the core service stay in the list. */
export class Jobs {
  readonly #events: EventHub
  readonly #stored: StoredRecord<Job[]>
  /** In the order of their start. */
  readonly #jobs: Job[]
  readonly #running = new Map<Job, AbortController>()
  /** Jobs whose result others may want as well, by what it follows from. */
  readonly #shared = new Map<string, { job: Job; over: Promise<unknown> }>()

  constructor(home: string, events: EventHub) {
    this.#events = events
    this.#stored = storedRecord(join(home, 'jobs.json'), z.array(Job), [])
    this.#jobs = this.#stored.get().map((job) => {
      if (job.endedAt) return job
      return { ...job, status: 'failed', error: 'The core service ended before this was done.', endedAt: job.startedAt }
    })
  }

  /** The newest first. */
  list(projectId?: string): Job[] {
    return this.#jobs.filter((job) => !projectId || job.projectId === projectId).toReversed()
  }

  get(id: string): Job | undefined {
    return this.#jobs.find((job) => job.id === id)
  }

  /**
   * Runs the work, and gives the job as soon as it has ended or has taken longer than a caller likes to wait. A caller with
   * a `signal` waits to the end, and cancels the job with it. Of work that `isMinor` nobody hears unless it takes so long.
   * `same` names all that the result follows from: who asks for that again while it is made gets the same job.
   */
  async start(
    kind: string,
    projectId: string | null,
    work: (at: JobContext) => Promise<unknown>,
    { signal, isMinor = false, same }: { signal?: AbortSignal | undefined; isMinor?: boolean; same?: string } = {},
  ): Promise<Job> {
    const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))
    const shared = same === undefined ? undefined : this.#shared.get(same)
    if (shared && !shared.job.endedAt) {
      await Promise.race([shared.over, patience])
      return shared.job
    }
    const job: Job = {
      id: randomUUID(),
      kind,
      projectId,
      status: 'running',
      progress: null,
      note: null,
      result: null,
      error: null,
      startedAt: timestamp(),
      endedAt: null,
    }
    const abort = new AbortController()
    this.#running.set(job, abort)
    const list = () => {
      this.#jobs.push(job)
      this.#jobs.splice(0, this.#jobs.length - KEPT_JOBS)
      this.#events.emit({ topic: 'job.started', jobId: job.id, kind, projectId: projectId ?? undefined })
    }
    if (!isMinor) list()

    const report = (fraction: number, note: string) => {
      if (job.endedAt) return
      const progress = Math.min(1, Math.max(0, fraction))
      Object.assign(job, { progress, note })
      if (this.#isListed(job)) this.#events.emit({ topic: 'job.progress', jobId: job.id, progress, note })
    }
    const ended = Promise.resolve({ signal: abort.signal, progress: report })
      .then(work)
      .then(
        (result) => this.#end(job, { status: 'done', progress: 1, result }),
        (error: unknown) =>
          this.#end(job, { status: error instanceof NoLongerNeeded ? 'cancelled' : 'failed', error: messageOf(error) }),
      )
    const over = signal ? orAborted(signal, ended).catch(() => this.#cancel(job)) : ended
    if (same !== undefined) {
      this.#shared.set(same, { job, over })
      void over.then(() => this.#shared.get(same)?.job === job && this.#shared.delete(same))
    }
    await Promise.race([over, patience])
    if (!job.endedAt) {
      if (!this.#isListed(job)) list()
      this.#store()
    }
    if (signal) await over
    return job
  }

  /** Whether there was something to cancel. Its work is told to stop; what it still brings is dropped. */
  cancel(id: string): boolean {
    const job = this.get(id)
    if (!job || !this.#running.has(job)) return false
    this.#cancel(job)
    return true
  }

  #cancel(job: Job): void {
    this.#running.get(job)?.abort()
    this.#end(job, { status: 'cancelled' })
  }

  /** The record says how the job ended before anybody hears of it. */
  #end(job: Job, outcome: Partial<Job>): void {
    if (job.endedAt) return
    Object.assign(job, outcome, { endedAt: timestamp() })
    this.#running.delete(job)
    if (!this.#isListed(job)) return
    this.#store()
    const { id: jobId, status, result, error } = job
    if (status === 'done') this.#events.emit({ topic: 'job.done', jobId, result })
    else if (status === 'cancelled') this.#events.emit({ topic: 'job.cancelled', jobId })
    else this.#events.emit({ topic: 'job.failed', jobId, error: error ?? '' })
  }

  #isListed = (job: Job): boolean => this.#jobs.includes(job)

  /** For the next start only, so that a full disk doesn't keep anybody from working. */
  #store(): void {
    try {
      this.#stored.set(
        this.#jobs.map((job) =>
          JSON.stringify(job.result ?? null).length > KEPT_RESULT ? { ...job, result: null } : job,
        ),
      )
    } catch (error) {
      logError(error)
    }
  }
}

/** Runs a long computation in slices, so that other requests are answered in between. */
export async function inSlices<T>(steps: Iterator<unknown, T>, signal: AbortSignal): Promise<T> {
  for (;;) {
    const end = performance.now() + SLICE_MS
    do {
      const step = steps.next()
      if (step.done) return step.value
    } while (performance.now() < end)
    await setImmediate()
    signal.throwIfAborted()
  }
}
