import { createTaskQueue } from '@orvenix/common/tasks'
import { readAutosave, saveAutosave } from './autosave.ts'
import { claimCopy, findCopy, ownCopy, removeCopy } from './device-copies.ts'

/** With the time that writing takes, no more than the last 350 ms are lost when the page ends without notice. */
const DELAY_MS = 200

/** What the user reads when a crash would take their edits. */
export const RECOVERY_FAILED = 'Recovery unavailable — save or download your session'

/** Makes the text of one unsaved state, in pieces. Each state has its own. */
type Unsaved = () => string[]

export type PlacementRecovery = ReturnType<typeof createRecovery>

/** The copy of a draft's unsaved state on this device. `onStatus` is told how it is doing, in words for the user. */
export function createRecovery(draft: string, onStatus: (status: string) => void) {
  const own = ownCopy(draft)
  /** Copies from which the draft was opened. They go once something newer is safe. */
  const found = new Set<string>()
  const oneAtATime = createTaskQueue()
  let latest: Unsaved | null = null
  let written: Unsaved | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  /** What is kept couldn't be opened, and may hold edits that are nowhere else. */
  let isSkipped = false

  function flush(): Promise<boolean> {
    clearTimeout(timer)
    timer = undefined
    return oneAtATime(write)
  }

  async function write(): Promise<boolean> {
    const unsaved = latest
    if (!unsaved || unsaved === written) return true
    try {
      await claimCopy(own)
      await saveAutosave(own, unsaved())
      written = unsaved
      await removeFound()
      isSkipped = false
      if (latest === unsaved) onStatus('Recovery copy saved on this device')
    } catch {
      if (latest === unsaved) onStatus(RECOVERY_FAILED)
      return false
    }
    return true
  }

  async function removeFound(): Promise<void> {
    for (const copy of found) {
      if (copy !== own) await removeCopy(copy)
      found.delete(copy)
    }
  }

  return {
    /** What a window has left behind of this draft, or of another that is `wanted`. Null when there is nothing. */
    read: (isWanted = (other: string) => other === draft): Promise<string | null> =>
      oneAtATime(async () => {
        const copy = await findCopy(isWanted)
        if (!copy) return null
        found.add(copy)
        return readAutosave(copy)
      }),
    skip: () => {
      isSkipped = true
    },
    /** Keeps this state soon. Later ones don't put it off: somebody who goes on editing would lose all of it. */
    keep: (unsaved: Unsaved) => {
      latest = unsaved
      onStatus('Saving recovery copy…')
      timer ??= setTimeout(() => void flush(), DELAY_MS)
    },
    /** Keeps the latest state now, and tells whether that was possible. */
    flush,
    /** There are no unsaved edits any more; `isSaved` when they are in the project now. */
    end: (isSaved: boolean) => {
      latest = null
      clearTimeout(timer)
      timer = undefined
      onStatus('No unsaved changes')
      // After what is being written, which would otherwise come back.
      return oneAtATime(async () => {
        if (latest || (isSkipped && !isSaved)) return
        try {
          await removeCopy(own)
          await removeFound()
          written = null
          isSkipped = false
        } catch {
          if (!latest) onStatus('Device recovery unavailable')
        }
      })
    },
  }
}
