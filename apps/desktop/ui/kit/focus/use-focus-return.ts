import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react'

interface Options {
  /** What gets the focus. Without it, what had the focus last before it came here. */
  openerRef?: RefObject<HTMLElement | null> | undefined
  /** For an element that stays in the page while it is closed. */
  isOpen?: boolean
}

/** An element that goes with the focus in it hands it back. */
export function useFocusReturn(
  boxRef: RefObject<HTMLElement | null>,
  { openerRef, isOpen = true }: Options = {},
): void {
  const focusedBefore = useRef<Element | null>(null)
  useLayoutEffect(() => {
    const focused = document.activeElement
    if (isOpen && focused !== document.body && !boxRef.current?.contains(focused)) focusedBefore.current = focused
  })
  const handBack = useEffectEvent((box: HTMLElement) => {
    const opener = openerRef ? openerRef.current : focusedBefore.current
    if (box.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus()
  })
  useLayoutEffect(() => {
    const box = boxRef.current
    return isOpen && box ? () => handBack(box) : undefined
  }, [isOpen, boxRef])
}
