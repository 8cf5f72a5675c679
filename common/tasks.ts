/**
 * Returns a function that runs the tasks given to it one after another, in the order of its calls. Each call gets its
 * own task's result; a task that fails doesn't hold up the next.
 */
export function createTaskQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(task: () => T | Promise<T>): Promise<T> => {
    const result = last.then(task)
    last = result.then(forget, forget) // keeping the result itself would hold its memory until the next call
    return result
  }
}

/**
 * Single flight: returns a function that runs the task given to it, unless one is running already. Then the call joins
 * that one, gets its result, and its own task is never started.
 */
export function createSharedTask<T>() {
  let running: Promise<T> | null = null
  return (task: () => Promise<T>): Promise<T> => {
    running ??= (async () => task())().finally(() => {
      running = null
    })
    return running
  }
}

/**
 * Runs the task for every item, at most `limit` of them at a time, and gives the results in the order of the items. Once a
 * task has failed no further one begins, and the call fails when those under way have ended.
 */
export async function mapWithLimit<Item, Result>(
  items: readonly Item[],
  limit: number,
  task: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  const remaining = items.entries()
  let hasFailed = false
  async function work() {
    for (const [index, item] of remaining) {
      try {
        results[index] = await task(item)
      } catch (error) {
        hasFailed = true
        throw error
      }
      if (hasFailed) return
    }
  }
  const workers = await Promise.allSettled(Array.from({ length: Math.min(limit, items.length) }, work))
  const failed = workers.find((worker) => worker.status === 'rejected')
  if (failed) throw failed.reason
  return results
}

function forget() {}
