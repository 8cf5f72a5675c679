import { setTimeout as sleep } from 'node:timers/promises'
import { createSharedTask, createTaskQueue } from '@orvenix/common/tasks'
import { isLongAgo, now } from '../base/clock.ts'
import { notYet } from '../base/refusal.ts'
import { beginToSave } from '../base/saving.ts'
import { type Cloud, CloudDraft, type CloudFiles } from './cloud.ts'
import type { Author, Repository } from './repository.ts'
import { DamagedClone, GitFailure, TooLate } from './run-git.ts'

/** How old what readers see may be. */
const FRESH_MS = 15_000
/** How often a change is refused although nobody was quicker: then it isn't bad luck. */
const MOST_REFUSALS = 8
const MOST_COURTESY_MS = 1000
/** How long readers wait for what is new. */
const PATIENCE_MS = 4000
/** How long whoever changes something, or has to know what holds now, waits for a sign of it. */
const MOST_SILENCE_MS = 30_000
const NO_ANSWER = 'It hasn’t answered yet.'

/**
 * The cloud that a team shares through a Git repository. Each change is a commit on top of all others; whoever comes too late
 * looks again and repeats his own. So nobody's change is lost, and nobody waits for a lock.
 */
export class TeamCloud implements Cloud {
  readonly #repository: Repository
  readonly #author: () => Author
  readonly #changed: () => void
  readonly #oneAtATime = createTaskQueue()
  readonly #fetching = createSharedTask<void>()
  #isOpen = false
  /** The last commit that is known, with its files. Undefined until the repository has answered for the first time. */
  #known?: { commit: string | undefined; files: CloudFiles }
  #lastFetch = -Infinity
  /** The last change that was made here, and whether nobody else had made one since the change before. */
  #last?: { commit: string; at: number; took: number; wasAlone: boolean }
  #problem?: string

  constructor(repository: Repository, { author, changed }: { author: () => Author; changed: () => void }) {
    this.#repository = repository
    this.#author = author
    this.#changed = changed
  }

  async state() {
    await this.#refresh()
    const isReadable = this.#known !== undefined
    const isReachable = isReadable && this.#problem === undefined
    return { isReadable, problem: isReachable ? undefined : this.#unreachable().message }
  }

  async files(): Promise<CloudFiles> {
    await this.#refresh()
    if (this.#known) return this.#known.files
    throw this.#unreachable()
  }

  async filesNow(): Promise<CloudFiles> {
    await this.#fetchInTime()
    if (this.#known && !this.#problem) return this.#known.files
    throw this.#unreachable()
  }

  change<T>(title: string, edit: (draft: CloudDraft) => Promise<T>): Promise<T> {
    return this.#oneAtATime(async () => {
      await this.#giveWay()
      const began = Date.now()
      await this.#fetchInTime()
      for (let refusals = 0; ;) {
        if (this.#problem || !this.#known) throw this.#unreachable()
        const { commit: parent, files } = this.#known
        const draft = new CloudDraft(files)
        const result = await edit(draft)
        const changes = await draft.differences()
        if (changes.length === 0) return result
        beginToSave()
        const commit = await this.#repository.commit(parent, changes, { title, author: this.#author() })
        const refusal = await this.#push(commit)
        if (refusal === undefined) {
          this.#last = { commit, at: Date.now(), took: Date.now() - began, wasAlone: parent === this.#last?.commit }
          return result
        }
        // Whoever was too late goes on at once, with what `#push` has fetched: so he is quicker than all who begin now.
        if (this.#known.commit !== parent) continue
        if (++refusals === MOST_REFUSALS) {
          throw notYet('cloud_refuses', `Your team’s cloud has not taken the change: ${refusal}`)
        }
        await sleep(100 * refusals) // somebody else may be at it at this moment
      }
    })
  }

  async #fetchInTime(): Promise<void> {
    const isLate = sleep(MOST_SILENCE_MS, true, { ref: false })
    if (await Promise.race([this.#fetch(), isLate])) throw this.#unreachable(NO_ANSWER)
  }

  /** Whoever changes one thing after another would always be there before those who have just been too late. */
  async #giveWay(): Promise<void> {
    if (!this.#last || this.#last.wasAlone) return
    const { at, took } = this.#last
    const wait = Math.min(took, MOST_COURTESY_MS)
    if (Date.now() - at < wait) await sleep(wait)
  }

  /** Gives the reason if the commit hasn't become part of the cloud, after a look at what is there now. */
  async #push(commit: string): Promise<string | undefined> {
    try {
      await this.#repository.push(commit)
      this.#know(commit)
      return undefined
    } catch (error) {
      if (!(error instanceof GitFailure)) throw error
      await this.#fetch()
      if (this.#problem) {
        const message = `There is no way to your team’s cloud any more. Look whether your change is there before you repeat it. ${this.#problem}`
        throw notYet('cloud_unreachable', message)
      }
      if (error instanceof TooLate) return error.message
      // The answer may have got lost on its way, but not the change.
      const last = this.#known?.commit
      return last && (await this.#repository.follows(last, commit)) ? undefined : error.message
    }
  }

  #unreachable = (why = this.#problem ?? NO_ANSWER) =>
    notYet('cloud_unreachable', `There is no way to your team’s cloud: ${why}`)

  /** Nobody waits long to read: what was there last is better than nothing, and windows hear of what comes later. */
  async #refresh(): Promise<void> {
    if (isLongAgo(this.#lastFetch, FRESH_MS)) {
      await Promise.race([this.#fetch(), sleep(PATIENCE_MS, undefined, { ref: false })])
    }
  }

  /** Looks at the repository as it is now. What goes wrong is kept as the problem. A damaged clone is made anew. */
  #fetch = (isDamaged = false): Promise<void> =>
    this.#fetching(async () => {
      const before = this.#problem
      try {
        if (isDamaged) await this.#fetchAnew()
        else {
          await this.#fetchOnce().catch((error: unknown) => {
            if (error instanceof DamagedClone) return this.#fetchAnew()
            throw error
          })
        }
        this.#problem = undefined
      } catch (error) {
        if (!(error instanceof GitFailure)) throw error
        this.#problem = error.message
      }
      this.#lastFetch = now()
      if (this.#problem !== before) this.#changed()
    })

  async #fetchAnew(): Promise<void> {
    this.#isOpen = false
    await this.#repository.discard()
    await this.#fetchOnce()
  }

  async #fetchOnce(): Promise<void> {
    if (!this.#isOpen) {
      const commit = await this.#repository.open()
      this.#isOpen = true
      if (commit) this.#know(commit) // what there is to read without a way to the others
    }
    const before = this.#known
    const commit = await this.#repository.fetch()
    if (this.#known === before) this.#know(commit) // else a change of this one's own has come later
  }

  #know(commit: string | undefined): void {
    if (this.#known && this.#known.commit === commit) return
    this.#known = { commit, files: this.#filesOf(commit) }
    this.#changed()
  }

  #filesOf = (commit: string | undefined): CloudFiles => ({
    read: async (path, most) => {
      if (commit === undefined) return undefined
      try {
        return await this.#repository.read(commit, path, most)
      } catch (error) {
        if (!(error instanceof DamagedClone)) throw error
        await this.#fetch(true)
        if (this.#problem) throw this.#unreachable()
        return this.#repository.read(commit, path, most)
      }
    },
  })
}
