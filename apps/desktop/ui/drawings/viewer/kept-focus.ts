import { type RefObject, useLayoutEffect, useRef } from 'react'
import { focusIfLost } from '../../kit/focus.ts'

/** What is hidden loses the focus. Here it gets it back when it shows again, unless the user has gone elsewhere. */
export function useKeptFocus(boxRef: RefObject<HTMLElement | null>, isShown: boolean): void {
  const focusedBefore = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    if (isShown) return focusIfLost(() => focusedBefore.current)
    const { activeElement } = document // the browser takes the focus away only when it draws the page
    const isInside = activeElement instanceof HTMLElement && boxRef.current?.contains(activeElement)
    focusedBefore.current = isInside ? activeElement : null
    return undefined
  }, [boxRef, isShown])
}
