import { randomId } from '@orvenix/common/random-id'
import { record } from '@orvenix/common/record'
import { createTaskQueue } from '@orvenix/common/tasks'
import type { DeviceDatabase } from './device-db.ts'
import { hold, onTaken, tellTaken } from './held-names.ts'

// What isn't saved is kept on this device. Each window keeps copies of its own, so that none takes the place of another's, and
// holds them as long as it lives. What it leaves behind, such as after a crash, goes to the next one that opens the same.

const WINDOW = randomId()

/** With the time that writing takes, no more than the last 350 ms are lost when the page ends without notice. */
const DELAY_MS = 200
/** A copy that takes long to make waits longer, so that nobody notices it while drawing, … */
const SHARE_OF_TIME = 10
/** … but no longer than this. */
const LONGEST_DELAY_MS = 1000

/** Names a saved file as it is at some time, such as by its digest. Null: there is none. */
export type Revision = string | null

export interface KeptCopy {
  /** The saved file as the user knew it. As long as it is one of these, the copy is what comes next. */
  begunBeside: readonly Revision[]
  /** In milliseconds. */
  keptAt: number
  value: unknown
}

export interface FoundCopy extends KeptCopy {
  name: string
  /** Otherwise something has been saved since that the user didn't know: the copy must not take its place unasked. */
  isCurrent: boolean
}

/** How the copy of something unsaved is doing. */
export type CopyStatus = 'waiting' | 'kept' | 'failed' | 'ended' | 'stuck'

interface Options {
  storage: DeviceDatabase
  /** Reads what earlier versions have kept. */
  older: (value: unknown) => KeptCopy
  /** Where they have kept it, too. */
  plainStorage?: () => Storage | null
}

/** Whoever finds it can tell the user. */
const UNREADABLE: KeptCopy = { begunBeside: [], keptAt: 0, value: null }

interface Unsaved {
  begunBeside: readonly Revision[]
  make: () => unknown
}

/** Copies that aren't written yet, or can't be: with the page their work would be lost. */
const atRisk = new Set<() => Promise<boolean>>()
let isGuarded = false

function guard(): void {
  if (isGuarded) return
  isGuarded = true
  addEventListener('beforeunload', (event) => {
    if (atRisk.size > 0) event.preventDefault()
    for (const flush of atRisk) void flush()
  })
}

/** Older copies belonged to no window. */
const draftOf = (name: string) => name.replace(/ [\da-f-]{36}$/, '')

export type UnsavedCopy = ReturnType<typeof createUnsavedCopy>

/** Returns a function that gives this window's copy of the draft with a name: always the same one. */
export function createUnsavedCopies(options: Options) {
  const copies = new Map<string, UnsavedCopy>()
  return (draft: string): UnsavedCopy => {
    const copy = copies.get(draft) ?? createUnsavedCopy(draft, options)
    copies.set(draft, copy)
    return copy
  }
}

function createUnsavedCopy(draft: string, { storage, older, plainStorage }: Options) {
  const own = `${draft} ${WINDOW}`
  const oneAtATime = createTaskQueue()
  /** Copies whose work goes on in this one. */
  const taken = new Set<string>()
  let latest: Unsaved | null = null
  let written: Unsaved | null = null
  let delay = DELAY_MS
  let timer: ReturnType<typeof setTimeout> | undefined
  let isListening = false

  function flush(): Promise<boolean> {
    clearTimeout(timer)
    timer = undefined
    return oneAtATime(write)
  }

  async function write(): Promise<boolean> {
    const unsaved = latest
    if (!unsaved || unsaved === written) return true
    try {
      await hold(own)
      const { begunBeside, make } = unsaved
      const start = performance.now()
      const value = await make()
      delay = Math.min(Math.max(DELAY_MS, SHARE_OF_TIME * (performance.now() - start)), LONGEST_DELAY_MS)
      await storage.write(own, { begunBeside, keptAt: Date.now(), value } satisfies KeptCopy)
      written = unsaved
      await removeTaken()
    } catch {
      if (latest === unsaved) copy.onStatus('failed')
      return false
    }
    if (latest !== unsaved) return true
    atRisk.delete(flush)
    copy.onStatus('kept')
    return true
  }

  async function removeTaken(): Promise<void> {
    for (const name of taken) {
      if (name !== own) await remove(name)
      taken.delete(name)
    }
  }

  async function remove(name: string): Promise<void> {
    await storage.remove(name)
    if (name !== own) tellTaken(name)
  }

  /** Another window may take over what this one is still working on: see `tellTaken`. */
  function listen(): void {
    if (isListening) return
    isListening = true
    onTaken(own, () => {
      written = null
      void flush()
    })
  }

  async function readCopy(name: string): Promise<KeptCopy> {
    const value = await storage.read(name)
    return Array.isArray(record(value)?.['begunBeside']) ? (value as KeptCopy) : older(value)
  }

  const copy = {
    onStatus: (_status: CopyStatus): void => {},

    /**
     * What a window has left behind of this draft, or of another that is `wanted`; `saved` is what is saved now. Null when there is
     * nothing. It stays where it is until `takeOver` or `remove`.
     */
    find: (saved: Revision, isWanted = (other: string) => other === draft): Promise<FoundCopy | null> =>
      oneAtATime(async () => {
        await write() // this window may open again what it has just left
        const plain = plainStorage?.()
        for (const name of Object.keys(plain ?? {}).filter((key) => isWanted(draftOf(key)))) {
          await storage.write(name, plain?.getItem(name))
          plain?.removeItem(name)
        }
        const names = (await storage.keys()).filter((name) => isWanted(draftOf(name)))
        const found = await Promise.all(
          names.map(async (name) => {
            const kept = await readCopy(name).catch(() => UNREADABLE)
            return { ...kept, name, isCurrent: kept.begunBeside.includes(saved) }
          }),
        )
        const inOrder = found.toSorted(
          (one, other) => Number(other.isCurrent) - Number(one.isCurrent) || other.keptAt - one.keptAt,
        )
        for (const one of inOrder) if (await hold(one.name)) return one
        return null
      }),
    /** Its work goes on here: it goes as soon as that is kept, or saved. */
    takeOver: ({ name }: Pick<FoundCopy, 'name'>): void => void taken.add(name),
    /** Nobody wants it any more. False: it is still there. */
    remove: ({ name }: Pick<FoundCopy, 'name'>): Promise<boolean> =>
      oneAtATime(() => remove(name)).then(
        () => true,
        () => false,
      ),

    /**
     * Keeps soon what `make` returns then. Later states don't put it off: somebody who goes on editing would lose all of it.
     * `begunBeside` is the saved file in each revision that the user knows.
     */
    keep: (make: () => unknown, begunBeside: Iterable<Revision> = [null]): void => {
      latest = { make, begunBeside: [...begunBeside] }
      atRisk.add(flush)
      guard()
      listen()
      copy.onStatus('waiting')
      timer ??= setTimeout(() => void flush(), delay)
    },
    /** Keeps the latest state now, and tells whether that was possible. */
    flush,
    /** There is nothing unsaved any more. False: what was kept is still there. */
    end: (): Promise<boolean> => {
      latest = null
      atRisk.delete(flush)
      clearTimeout(timer)
      timer = undefined
      copy.onStatus('ended')
      // After what is being written, which would otherwise come back.
      return oneAtATime(async () => {
        if (latest || (!written && taken.size === 0)) return true
        try {
          await remove(own)
          await removeTaken()
          written = null
          return true
        } catch {
          if (!latest) copy.onStatus('stuck')
          return false
        }
      })
    },
  }
  return copy
}
