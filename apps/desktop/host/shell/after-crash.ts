const LEAST_BETWEEN_CRASHES = 10_000 // ms

/** Whether to bring back what has just crashed. Not what crashes again at once: that would go on for ever. */
export function crashPatience(): () => boolean {
  let last = -Infinity
  return () => {
    const now = performance.now()
    const patient = now - last > LEAST_BETWEEN_CRASHES
    last = now
    return patient
  }
}
