import { createSharedTask, createTaskQueue } from '@orvenix/common/tasks'

interface DraftPlace<Draft> {
  /** Null when nothing was kept. */
  read: () => Promise<Draft | null>
  write: (draft: Draft) => Promise<void>
}

/** Keeps the newest state of a draft: of a burst of changes only the last one is written, and never two at a time. */
export class PersistentDraft<Draft> {
  readonly #place: DraftPlace<Draft>
  readonly #read = createSharedTask<void>()
  readonly #oneAtATime = createTaskQueue()
  #value: Draft | null = null
  #isLoaded = false
  #revision = 0

  constructor(place: DraftPlace<Draft>) {
    this.#place = place
  }

  async load(): Promise<Draft | null> {
    if (!this.#isLoaded) {
      await this.#read(async () => {
        const kept = await this.#place.read()
        if (this.#isLoaded) return // what was staged meanwhile is newer
        this.#value = kept
        this.#isLoaded = true
      })
    }
    return this.#value
  }

  /** Takes the draft as it is now. It isn't written before `save` is called. */
  stage(value: Draft): void {
    this.#value = value
    this.#isLoaded = true
    this.#revision++
  }

  /** Resolves without writing when a newer state has been staged, which will be saved in its turn. */
  async save(): Promise<void> {
    const value = this.#value
    const revision = this.#revision
    if (value === null) return
    await this.#oneAtATime(async () => {
      if (revision === this.#revision) await this.#place.write(value)
    })
  }
}
