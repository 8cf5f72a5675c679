export const sleep = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/** Lets the page show what has just been changed. */
export async function settle(): Promise<void> {
  await nextFrame()
  await nextFrame()
  await sleep(0)
}

/** A page that isn't visible draws no frames. */
function nextFrame(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, 50)
    requestAnimationFrame(() => {
      clearTimeout(timer)
      resolve()
    })
  })
}

/** Looks every 50 ms whether the condition holds; false when it still doesn't at the deadline. */
export async function holdsUntil(condition: () => boolean, deadline: number): Promise<boolean> {
  while (!condition()) {
    if (performance.now() >= deadline) return false
    await sleep(50)
  }
  return true
}
