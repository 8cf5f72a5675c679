import type { CoreEvent } from '@orvenix/model/events'

/** Longer than it takes to answer a change, and no longer than answers count as fresh everywhere. */
const TRUSTED_MS = 5000

/**
 * What the core service's events spare the client to ask. They can stay away unnoticed: nothing may rely on them for long.
 */
export class News {
  /** Whether events arrive, as far as anybody can tell. */
  isOpen = false
  #filesChangedAt = 0
  #tellJobEnd = () => {}
  #jobEnd = this.#nextJobEnd()

  /** The event stream has opened or broken. In between anything may have changed. */
  open(isOpen: boolean): void {
    this.isOpen = isOpen
    this.filesChanged()
    this.#endJob()
  }

  read({ topic }: CoreEvent): void {
    if (topic === 'project.changed') this.filesChanged()
    if (topic === 'job.done' || topic === 'job.failed' || topic === 'job.cancelled') this.#endJob()
  }

  /** Also by this page itself: the event of it may still be on its way. */
  filesChanged(): void {
    this.#filesChangedAt = performance.now()
  }

  /** Whether files are as they were at this time, one of `performance.now()`, so that nobody need look again. */
  areFilesAsAt(time: number): boolean {
    return this.isOpen && this.#filesChangedAt < time && performance.now() - time < TRUSTED_MS
  }

  /** Resolves when a job may have ended, whichever it is. */
  jobEnd(): Promise<void> {
    return this.#jobEnd
  }

  #endJob(): void {
    this.#tellJobEnd()
    this.#jobEnd = this.#nextJobEnd()
  }

  #nextJobEnd(): Promise<void> {
    return new Promise((resolve) => {
      this.#tellJobEnd = resolve
    })
  }
}
