import { randomId } from '@orvenix/common/random-id'
import { autosaveKeys, removeAutosave } from './autosave.ts'

// Each window keeps copies of its own, so that none takes the place of another's. What a window has left behind, such as after
// a crash, goes to the next one that opens the board.

const WINDOW = randomId()

/** Under which this window keeps what is unsaved of a draft. */
export const ownCopy = (draft: string): string => `${draft} ${WINDOW}`

/** Older copies belonged to no window. */
const draftOf = (copy: string) => copy.replace(/ [\da-f-]{36}$/, '')

const claimed = new Set<string>()

/** How long to wait for a window that may be closing: a page is loaded anew while the one before still ends. */
const CLOSING_MS = 300

/** Makes a copy this window's for as long as that is open; false when it is another's. */
export async function claimCopy(copy: string): Promise<boolean> {
  const { locks } = navigator
  // Pages that another computer serves without encryption have none: see `TAKEN_COPIES`.
  if (claimed.has(copy) || !locks) return true
  const isFree = await new Promise<boolean>((resolve) => {
    const holdOn = () => {
      resolve(true)
      return new Promise(() => {})
    }
    locks
      .request(copy, { signal: AbortSignal.timeout(CLOSING_MS) }, holdOn)
      .catch((error: unknown) => resolve((error as Error).name !== 'TimeoutError'))
  })
  if (isFree) claimed.add(copy)
  return isFree
}

/** The latest copy of such a draft that no other window is working on. */
export async function findCopy(isWanted: (draft: string) => boolean): Promise<string | undefined> {
  for (const copy of await autosaveKeys()) if (isWanted(draftOf(copy)) && (await claimCopy(copy))) return copy
  return undefined
}

/** Hears of each copy that a window has taken over. Where it was still being worked on, its own window keeps it again. */
export const TAKEN_COPIES = 'placement-draft-copies'

/** Takes away a copy once what it held is safe elsewhere. */
export async function removeCopy(copy: string): Promise<void> {
  await removeAutosave(copy)
  if (copy.endsWith(WINDOW)) return
  const otherWindows = new BroadcastChannel(TAKEN_COPIES)
  otherWindows.postMessage(copy)
  otherWindows.close()
}
