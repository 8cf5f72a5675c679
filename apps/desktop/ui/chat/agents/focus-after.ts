import { type RefObject, useEffect } from 'react'
import { focusIfLost } from '../../kit/focus.ts'

/** A control loses the focus when it is off for a while. Gives the focus to an element when that is over. */
export function useFocusAfter(isBusy: boolean, elementRef: RefObject<HTMLElement | null>): void {
  useEffect(() => (isBusy ? () => void focusIfLost(() => elementRef.current) : undefined), [isBusy, elementRef])
}
