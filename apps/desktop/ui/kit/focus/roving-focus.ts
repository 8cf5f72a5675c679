import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { tabDestination } from './tab-stops.ts'

/** Those that are off with all of a form count: nothing tells when it is on again. */
const CONTROLS =
  ':is(button, a[href], summary, input[type="checkbox"]):not([disabled], [role="tab"], .zq-workspace-menu-content *)'

const AS_IN_ROWS: Record<string, string> = { ArrowDown: 'ArrowRight', ArrowUp: 'ArrowLeft' }

/**
 * Makes a row of buttons or check boxes one tab stop: the one last used, else the one that is on. Arrow keys, Home and End
 * move in it, in a column also those that point up and down.
 * Fields and tab lists in it stay stops of their own, since they need the arrow keys themselves.
 */
export function useRovingFocus(boxRef: RefObject<HTMLElement | null>, { isColumn = false } = {}) {
  const usedRef = useRef<Element | null>(null)

  useLayoutEffect(() => {
    const box = boxRef.current
    if (!box) return undefined
    const mark = () => {
      const controls = controlsIn(box)
      // Only as many are asked as it takes: a long list would be laid out for it as a whole.
      const stop =
        controls.find((control) => control === usedRef.current && isShown(control)) ??
        controls.find((control) => control.matches('[aria-pressed="true"], [aria-current]') && isShown(control)) ??
        controls.find(isShown)
      for (const control of controls) {
        const tabIndex = control === stop ? 0 : -1
        if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex
      }
    }
    mark()
    // Its buttons come, go and are switched off by themselves.
    const changes = new MutationObserver(mark)
    changes.observe(box, {
      subtree: true,
      childList: true,
      attributeFilter: ['disabled', 'aria-pressed', 'aria-current'],
    })
    const keepUsed = ({ target }: FocusEvent) => {
      const used = (target as Element).closest(CONTROLS)
      if (!used) return
      usedRef.current = used
      mark()
    }
    box.addEventListener('focusin', keepUsed)
    return () => {
      changes.disconnect()
      box.removeEventListener('focusin', keepUsed)
    }
  }, [boxRef])

  return (event: KeyboardEvent<HTMLElement>) => {
    if (event.defaultPrevented) return
    const controls = controlsIn(event.currentTarget).filter(isShown)
    const index = controls.findIndex((control) => control === event.target)
    if (index < 0) return
    const key = (isColumn && AS_IN_ROWS[event.key]) || event.key
    const target = tabDestination(key, index, controls.length)
    if (target === undefined) return
    event.preventDefault()
    controls[target]?.focus()
  }
}

const controlsIn = (box: Element): HTMLElement[] => [...box.querySelectorAll<HTMLElement>(CONTROLS)]

const isShown = (control: HTMLElement) => control.getClientRects().length > 0
