interface Sleeper {
  due: number
  wake(): void
}

let ahead = 0
const sleepers = new Set<Sleeper>()

/** The time in milliseconds. Everything in the core service goes by it, so that a test can let half an hour pass at once. */
export const now = (): number => Date.now() + ahead

/** The time as records hold it. */
export const timestamp = (): string => new Date(now()).toISOString()

/** Whether it was longer ago than this. A time to come is old, too: the clock has been put back since. */
export const isLongAgo = (time: number, ms: number): boolean => Math.abs(now() - time) > ms

/** Orders records by their last change; those of the same time stay as they are. */
export const newestFirst = (a: { updatedAt: string }, b: { updatedAt: string }): number =>
  Number(a.updatedAt < b.updatedAt) - Number(a.updatedAt > b.updatedAt)

/** Resolves after the time has passed, or as soon as the signal fires. */
export function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(wake, ms)
    timer.unref()
    const sleeper = { due: now() + ms, wake }
    sleepers.add(sleeper)
    signal?.addEventListener('abort', wake)
    if (signal?.aborted) wake()

    function wake() {
      clearTimeout(timer)
      sleepers.delete(sleeper)
      signal?.removeEventListener('abort', wake)
      resolve()
    }
  })
}

/** What the work gives, or the signal's reason as soon as that fires. A signal may see many such waits before it does. */
export async function orAborted<T>(signal: AbortSignal, work: Promise<T>): Promise<T> {
  let end = () => {}
  const aborted = new Promise<never>((_resolve, reject) => {
    end = () => reject(signal.reason as Error)
    signal.addEventListener('abort', end)
    if (signal.aborted) end()
  })
  try {
    return await Promise.race([aborted, work])
  } finally {
    signal.removeEventListener('abort', end)
  }
}

/** Puts the clock forward, for tests: whoever has slept long enough by then wakes at once. */
export function advance(ms: number): void {
  ahead += ms
  for (const sleeper of sleepers) if (sleeper.due <= now()) sleeper.wake()
}
