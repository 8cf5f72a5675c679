/** What floating panels cover of a view, in pixels of the page. */
export interface ViewportInsets {
  left: number
  right: number
  top: number
  bottom: number
}

export interface ViewportFrame extends ViewportInsets {
  width: number
  height: number
  /** What the panels leave. */
  availableWidth: number
  availableHeight: number
}

/** Panels never leave less than this to the models. */
const LEAST_CLEAR = 200

/**
 * Shrinks opposite insets by one factor, so their proportion stays. With a width of 500 and insets
 * of 300 and 200, the factor is 300 / 500 = 0.6: they become 180 and 120, and 200 stays available.
 */
export function viewportFrame(hostWidth: number, hostHeight: number, insets: ViewportInsets): ViewportFrame {
  // A host without size counts as 1 pixel, so no available side becomes 0.
  const [width, height] = [Math.max(1, hostWidth), Math.max(1, hostHeight)]
  const across = share(width, insets.left + insets.right)
  const down = share(height, insets.top + insets.bottom)
  const [left, right] = [insets.left * across, insets.right * across]
  const [top, bottom] = [insets.top * down, insets.bottom * down]
  const [availableWidth, availableHeight] = [width - left - right, height - top - bottom]
  return { width, height, left, right, top, bottom, availableWidth, availableHeight }
}

/**
 * At 200 pixels or less this is 0: the insets vanish and the models get the whole side. The inner
 * 1 prevents division by zero without panels.
 */
const share = (size: number, covered: number) => Math.min(1, Math.max(0, size - LEAST_CLEAR) / Math.max(1, covered))

/**
 * NaN and infinities become 0 as negative values do; NaN would otherwise spread through the whole
 * frame.
 */
export function cleanInsets({ left, right, top, bottom }: ViewportInsets): ViewportInsets {
  const clean = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0)
  return { left: clean(left), right: clean(right), top: clean(top), bottom: clean(bottom) }
}
