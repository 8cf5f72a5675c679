import { type RefObject, useEffect } from 'react'
import { focusIfLost } from '../../kit/focus/focus.ts'

/**
 * Gives the focus to an element when something is done: the button that was pressed for it has lost the focus meanwhile, or
 * holds it for nothing.
 */
export function useFocusAfter(isBusy: boolean, elementRef: RefObject<HTMLElement | null>): void {
  useEffect(() => (isBusy ? () => takeFocus(elementRef) : undefined), [isBusy, elementRef])
}

function takeFocus({ current }: RefObject<HTMLElement | null>): void {
  if (document.activeElement?.ariaDisabled === 'true') current?.focus()
  else focusIfLost(() => current)
}
