import { type RefObject, useEffect } from 'react'
import { focusIfLost } from '../../kit/focus.ts'

/**
 * Gives the focus to an element when something is done: the button that was pressed for it has lost the focus meanwhile, or
 * holds it for nothing.
 */
export function useFocusAfter(isBusy: boolean, elementRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    if (!isBusy) return undefined
    return () => {
      if (document.activeElement?.ariaDisabled === 'true') elementRef.current?.focus()
      else focusIfLost(() => elementRef.current)
    }
  }, [isBusy, elementRef])
}
