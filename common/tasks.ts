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
 * Returns a function that runs the task given to it, unless one is running already: then the call joins that one, gets
 * its result, and its own task is never started.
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

function forget() {}
