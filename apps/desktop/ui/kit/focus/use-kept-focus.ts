import { type RefObject, useLayoutEffect, useRef } from 'react'

/**
 * A control that goes off or out of sight loses the focus. It gets it back afterwards, unless the user has gone elsewhere
 * meanwhile.
 */
export function useKeptFocus(boxRef: RefObject<HTMLElement | null>, isOff: boolean): void {
  const usedRef = useRef<HTMLElement | null>(null)
  useLayoutEffect(() => {
    const focused = document.activeElement
    if (isOff) {
      usedRef.current = focused instanceof HTMLElement && boxRef.current?.contains(focused) ? focused : null
    } else if (usedRef.current && focused?.contains(usedRef.current)) {
      usedRef.current.focus({ preventScroll: true })
    }
  }, [isOff, boxRef])
}
