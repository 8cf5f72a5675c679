import { type RefObject, useEffect } from 'react'

/** What a key has pressed. Tabs are left out: their own arrow keys go on from there. */
const PRESSED_BY_KEY = ':is(button, summary):focus-visible:not([role="tab"])'

/**
 * A panel that was opened from a button with the keyboard takes the focus: it may stand a dozen tab stops further on, and
 * nobody would hear of it. Another subject is another panel.
 */
export function useFocusArrival(panelRef: RefObject<HTMLElement | null>, subject?: string): void {
  useEffect(() => {
    const panel = panelRef.current
    const opener = document.activeElement
    if (panel && opener?.matches(PRESSED_BY_KEY) && !panel.contains(opener)) panel.focus({ preventScroll: true })
  }, [panelRef, subject])
}
