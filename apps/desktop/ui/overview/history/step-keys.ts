import { useEffect, useEffectEvent } from 'react'

/** Where the arrows have a meaning of their own. */
const OWN_ARROWS =
  'input, select, textarea, [contenteditable]:not([contenteditable="false"]), dialog, [role="dialog"], .zq-assistant-dock'

const scrolls = (element: Element) =>
  element.scrollWidth > element.clientWidth + 1 || element.scrollHeight > element.clientHeight + 1

/**
 * Whether the arrow keys step through the history from here. On a drawing that is larger than its frame they move the
 * drawing.
 */
function stepsFrom(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return true
  const frame = target.closest('.zq-svg-viewport')
  return !target.closest(OWN_ARROWS) && !(frame && scrolls(frame))
}

/** Steps to the older or newer revision with the arrow keys, wherever the focus is. `step` tells whether there is one. */
export function useStepKeys(isOn: boolean, step: (direction: 1 | -1) => boolean): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const direction = event.key === 'ArrowLeft' ? -1 : event.key === 'ArrowRight' ? 1 : null
    if (!direction || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    if (stepsFrom(event.target) && step(direction)) event.preventDefault()
  })
  useEffect(() => {
    if (!isOn) return undefined
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [isOn])
}
