interface Point {
  x: number
  y: number
}

/** What two fingers have done since the last time. */
export interface Pinch {
  /** The places of their middle in the window. */
  from: Point
  to: Point
  /** Above 1 they have moved apart. */
  factor: number
}

/**
 * Follows two fingers on an element, which keeps the browser from zooming its whole page. One that is enlarged belongs to the
 * browser: there may be nothing else in sight where fingers could make it small again.
 */
export function listenToPinch(element: HTMLElement, onPinch: (pinch: Pinch) => void, signal: AbortSignal): void {
  let last: ReturnType<typeof twoFingers> = null
  const follow = (event: TouchEvent) => {
    const now = isEnlarged() ? null : twoFingers(element, event)
    if (now && event.cancelable) event.preventDefault()
    if (now && last && event.type === 'touchmove') {
      onPinch({ from: last.middle, to: now.middle, factor: now.distance / last.distance })
    }
    last = now
  }
  for (const type of ['touchstart', 'touchmove', 'touchend', 'touchcancel'] as const)
    element.addEventListener(type, follow, { signal, passive: false })
}

const isEnlarged = () => (visualViewport?.scale ?? 1) > 1

/** Tells the style sheet whether the page is enlarged. */
export function markEnlarged(): () => void {
  const mark = () => document.documentElement.toggleAttribute('data-enlarged', isEnlarged())
  mark()
  visualViewport?.addEventListener('resize', mark)
  return () => visualViewport?.removeEventListener('resize', mark)
}

function twoFingers(element: HTMLElement, { touches }: TouchEvent) {
  const [first, second] = [...touches].filter(({ target }) => element.contains(target as Node))
  if (!first || !second) return null
  const [x, y] = [second.clientX - first.clientX, second.clientY - first.clientY]
  return { middle: { x: first.clientX + x / 2, y: first.clientY + y / 2 }, distance: Math.max(1, Math.hypot(x, y)) }
}

/** Tells that a drag can't go on: the window has lost the focus, or a second finger has come, to zoom. */
export function listenToInterruption(end: () => void): () => void {
  const onTouch = ({ touches }: TouchEvent) => touches.length > 1 && end()
  addEventListener('blur', end)
  addEventListener('touchstart', onTouch, { capture: true, passive: true })
  return () => {
    removeEventListener('blur', end)
    removeEventListener('touchstart', onTouch, { capture: true })
  }
}
