const LEAST_BETWEEN_CRASHES = 10_000 // ms

/** Brings a page back when it has crashed, but not one that crashes again at once: that would go on for ever. */
export function afterCrash(reload: () => void): () => void {
  let last = -Infinity
  return () => {
    const now = performance.now()
    if (now - last > LEAST_BETWEEN_CRASHES) reload()
    last = now
  }
}
