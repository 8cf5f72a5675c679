import { type PointerEvent, type RefObject, useCallback, useLayoutEffect, useRef } from 'react'
import { menuPlaceAt, type Place } from './popup.ts'

const storageKey = (name: string) => `orvenix.panel-place.${name}`

/**
 * Lets a panel be dragged within the element that it is placed in, and remembers where it was left. The result starts a
 * drag; Escape takes it back.
 */
export function useDraggedPlace(panelRef: RefObject<HTMLElement | null>, name: string | undefined) {
  /** Where it was left; in a smaller window it may stand elsewhere for a while. */
  const wantedRef = useRef<Place>(undefined)

  const put = useCallback(
    (wanted: Place | undefined) => {
      wantedRef.current = wanted
      const panel = panelRef.current
      const room = panel?.offsetParent
      if (!panel || !room) return
      const size = { width: panel.offsetWidth, height: panel.offsetHeight }
      const place =
        wanted && menuPlaceAt(wanted.left, wanted.top, size, { width: room.clientWidth, height: room.clientHeight })
      panel.style.inset = place ? `${place.top}px auto auto ${place.left}px` : ''
    },
    [panelRef],
  )

  useLayoutEffect(() => {
    const panel = panelRef.current
    if (!name || !panel) return undefined
    put(readPlace(name))
    const sizes = new ResizeObserver(() => put(wantedRef.current))
    for (const element of [panel, panel.offsetParent]) if (element) sizes.observe(element)
    return () => sizes.disconnect()
  }, [panelRef, name, put])

  return (event: PointerEvent<HTMLElement>) => {
    const { currentTarget: head, target, button, pointerId, clientX, clientY } = event
    const panel = panelRef.current
    if (!name || !panel || button !== 0 || (target as Element).closest('button, a, input, select, summary')) return
    const before = wantedRef.current
    const start = { left: panel.offsetLeft, top: panel.offsetTop }
    const ending = new AbortController()
    const { signal } = ending
    const follow = (to: globalThis.PointerEvent) =>
      put({ left: start.left + to.clientX - clientX, top: start.top + to.clientY - clientY })
    head.setPointerCapture(pointerId)
    head.addEventListener('pointermove', follow, { signal })
    head.addEventListener(
      'lostpointercapture',
      () => {
        ending.abort()
        if (wantedRef.current) storePlace(name, wantedRef.current)
      },
      { signal },
    )
    const takeBack = (key: KeyboardEvent) => {
      if (key.key !== 'Escape') return
      key.preventDefault()
      key.stopPropagation()
      put(before)
      head.releasePointerCapture(pointerId)
    }
    addEventListener('keydown', takeBack, { signal, capture: true })
  }
}

function storePlace(name: string, place: Place): void {
  try {
    localStorage.setItem(storageKey(name), JSON.stringify(place))
  } catch {
    // full or closed: it stays where it is for now
  }
}

function readPlace(name: string): Place | undefined {
  try {
    const { left, top } = JSON.parse(localStorage.getItem(storageKey(name)) ?? '{}') as Partial<Place>
    return Number.isFinite(left) && Number.isFinite(top) ? { left: left!, top: top! } : undefined
  } catch {
    return undefined // closed, or written by something else
  }
}
