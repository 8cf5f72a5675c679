import { type ReactNode, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'

/**
 * Where a view's tools belong: in the empty element that the bar above it marks with an attribute, or where the view draws
 * them when there is none. The place is looked up when the view appears and when `canvas` changes, which tells whether the
 * layout has that bar. The result puts tools there.
 */
export function useToolbarSlot(attribute: `data-${string}-slot`, canvas = true): (tools: ReactNode) => ReactNode {
  const [slot, setSlot] = useState<Element | null>() // undefined until it is looked up: nothing is drawn in two places
  // oxlint-disable-next-line react/set-state-in-effect -- a bar that appears together with the view can't be found before
  useLayoutEffect(() => setSlot(canvas ? document.querySelector(`[${attribute}]`) : null), [attribute, canvas])
  return (tools) => (slot ? createPortal(tools, slot) : slot === null && tools)
}
