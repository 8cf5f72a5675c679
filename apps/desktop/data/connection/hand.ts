/** As long after its last step a gesture may still go on. */
const REST_MS = 500

let movedAt = -Infinity

/** Tell it with each step of a gesture that a large drawing has to follow. */
export function handMoved(): void {
  movedAt = performance.now()
}

/** Resolves once no drawing follows the user's hand: what nobody waits for would cost it frames. */
export async function handAtRest(): Promise<void> {
  for (;;) {
    const left = movedAt + REST_MS - performance.now()
    if (left <= 0) return
    await new Promise((resolve) => setTimeout(resolve, left))
  }
}
