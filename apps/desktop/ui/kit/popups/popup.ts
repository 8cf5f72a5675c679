export interface Size {
  width: number
  height: number
}

export interface Place {
  left: number
  top: number
}

const EDGE = 8 // nothing that floats comes nearer to the window's edge

/** Where a box that should begin at a coordinate stands so that it ends inside the window. */
const inside = (wanted: number, size: number, available: number): number =>
  Math.max(EDGE, Math.min(wanted, available - size - EDGE))

/** Centred below its anchor, or above it where there is no room below. */
export function labelPlace(anchor: DOMRect, label: Size, viewport: Size): Place {
  const fitsBelow = anchor.bottom + label.height + 2 * EDGE < viewport.height
  return {
    left: inside(anchor.left + anchor.width / 2 - label.width / 2, label.width, viewport.width),
    top: fitsBelow ? anchor.bottom + EDGE : Math.max(EDGE, anchor.top - label.height - EDGE),
  }
}

/** At the pointer, moved back into the window where the menu would leave it. */
export const menuPlaceAt = (x: number, y: number, menu: Size, viewport: Size): Place => ({
  left: inside(x, menu.width, viewport.width),
  top: inside(y, menu.height, viewport.height),
})

/** Below its button, or above it where there is no room below. */
export const menuPlaceBelow = (button: DOMRect, menu: Size, viewport: Size): Place => ({
  left: inside(button.left, menu.width, viewport.width),
  top:
    button.bottom + 6 + menu.height <= viewport.height - EDGE
      ? button.bottom + 6
      : Math.max(EDGE, button.top - menu.height - 6),
})

export interface AnchoredMenuLimits {
  /** What stays free between the menu's anchor and the window's edge. */
  reserve: number
  maxHeight: number
  /** Which edges of menu and anchor stand in line. */
  align: 'start' | 'end'
}

/** On the side of the anchor that has more room; a menu that is higher than the room scrolls. */
export function anchoredMenuPlace(
  anchor: DOMRect,
  menu: Size,
  viewport: Size,
  { reserve, maxHeight: cap, align }: AnchoredMenuLimits,
): Place & { maxHeight: number } {
  const above = anchor.top - reserve
  const below = viewport.height - anchor.bottom - reserve
  const maxHeight = Math.max(80, Math.min(cap, Math.max(above, below)))
  const height = Math.min(menu.height, maxHeight)
  return {
    left: inside(align === 'end' ? anchor.right - menu.width : anchor.left, menu.width, viewport.width),
    top: above >= below ? Math.max(EDGE, anchor.top - height - 6) : anchor.bottom + 6,
    maxHeight,
  }
}

/** Places something beside its anchor, and again whenever either may have moved. The result ends it. */
export function keepPlaced(place: () => void, observed: Iterable<Element>): () => void {
  place()
  const sizes = new ResizeObserver(place)
  for (const element of observed) sizes.observe(element)
  addEventListener('resize', place)
  addEventListener('scroll', place, true) // on its way down: scrolling containers don't let the event bubble
  return () => {
    sizes.disconnect()
    removeEventListener('resize', place)
    removeEventListener('scroll', place, true)
  }
}
