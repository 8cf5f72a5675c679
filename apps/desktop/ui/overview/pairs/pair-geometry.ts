import { type RefObject, useEffect, useState } from 'react'
import { type DrawingBox, overlap, type Point, type Rect } from '../../drawings/viewer/svg-geometry.ts'

/** Where a board's drawing stands in the window, and the frame through which it is seen. */
interface SideGeometry {
  host: Rect
  view: Rect
}

export interface PairGeometry {
  left: SideGeometry | null
  right: SideGeometry | null
  /** What holds both. */
  origin: Rect | null
}

const UNKNOWN: PairGeometry = { left: null, right: null, origin: null }
const DRAWINGS = '.zq-svg-host, .zq-svg-viewport'

/** Where both drawings stand, however they are scrolled, zoomed or resized, measured at most once a frame. */
export function usePairGeometry(boxRef: RefObject<HTMLElement | null>): PairGeometry {
  const [geometry, setGeometry] = useState(UNKNOWN)
  useEffect(() => {
    const box = boxRef.current // there by now, though it may stand around the caller
    if (!box) return undefined
    let frame = 0
    const measure = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0
        const now = measured(box)
        setGeometry((last) => (JSON.stringify(last) === JSON.stringify(now) ? last : now))
      })
    }
    const sizes = new ResizeObserver(measure)
    let watched: Element[] = []
    const watch = () => {
      const drawings = [box, ...box.querySelectorAll(DRAWINGS)]
      // Marks that come and go while the pointer moves are changes as well.
      if (drawings.length === watched.length && drawings.every((drawing, index) => drawing === watched[index])) return
      watched = drawings
      sizes.disconnect()
      for (const drawing of drawings) sizes.observe(drawing)
      measure()
    }
    watch()
    const changes = new MutationObserver(watch)
    changes.observe(box, { childList: true, subtree: true })
    box.addEventListener('scroll', measure, { capture: true, passive: true })
    window.addEventListener('resize', measure)
    return () => {
      cancelAnimationFrame(frame)
      sizes.disconnect()
      changes.disconnect()
      box.removeEventListener('scroll', measure, { capture: true })
      window.removeEventListener('resize', measure)
    }
  }, [boxRef])
  return geometry
}

function measured(box: HTMLElement): PairGeometry {
  const side = (name: 'left' | 'right') => {
    const panel = box.querySelector(`[data-pair-side="${name}"]`)
    const [host, view] = [panel?.querySelector('.zq-svg-host'), panel?.querySelector('.zq-svg-viewport')]
    return host && view ? { host: rectOf(host), view: rectOf(view) } : null
  }
  return { left: side('left'), right: side('right'), origin: rectOf(box) }
}

function rectOf(element: Element): Rect {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { left, top, width, height }
}

/** A drawing's point in pixels from the corner of what holds both. One that is out of sight lies on the edge of what is seen. */
export function endPoint(
  { x, y }: Point,
  box: DrawingBox | null,
  side: SideGeometry | null,
  origin: Rect,
): (Point & { inside: boolean }) | null {
  if (!box || !side) return null
  const { host } = side
  const view = overlap(host, side.view) ?? side.view
  const at = {
    x: host.left + ((x - box.x) / box.width) * host.width,
    y: host.top + ((y - box.y) / box.height) * host.height,
  }
  const seen = {
    x: Math.min(Math.max(at.x, view.left), view.left + view.width),
    y: Math.min(Math.max(at.y, view.top), view.top + view.height),
  }
  return { x: seen.x - origin.left, y: seen.y - origin.top, inside: seen.x === at.x && seen.y === at.y }
}
