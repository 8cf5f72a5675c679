/** What counts of a `DOMRect`. */
type Box = Pick<DOMRectReadOnly, 'left' | 'top' | 'right' | 'bottom'>

export interface PopoverSurroundings {
  mode: 'parts' | 'outline'
  /** Where there is room on both sides of the control, the popover opens above it. */
  openAbove: boolean
  viewport: { width: number; height: number }
  /** The canvas on which the drawing lies; null in the classic layout. */
  canvas: Box | null
  drawing: Box | null
  /** The mark on the drawing that is worked with. */
  marker: Box | null
  /** The tools that have opened the popover. */
  control: Box
  contentHeight: number
}

export interface PopoverPlace {
  left: number
  top: number
  width: number
  maxHeight: number
}

const EDGE = 12
const HIGHEST = 470
const GAP = 24
const BESIDE_MARKER = 40
/** The tools at the canvas's foot stay free. */
const CANVAS_FOOT = 88

/** Beside the drawing if there is room, else beside the place on it, else below or above the tools. */
export function popoverPlace(around: PopoverSurroundings): PopoverPlace {
  const { mode, viewport, canvas, drawing, marker, contentHeight } = around
  const isOutline = mode === 'outline'
  const safeBottom = viewport.height - (canvas ? CANVAS_FOOT : EDGE)
  if (isOutline && canvas && viewport.width >= 780) {
    const top = canvas.top + 82
    return { left: canvas.right - GAP - 320, top, width: 320, maxHeight: Math.max(160, safeBottom - top) }
  }

  const [leftRoom, rightRoom] = drawing ? [drawing.left, viewport.width - drawing.right] : [0, 0]
  const gutter = Math.max(leftRoom, rightRoom)
  const width = Math.min(
    isOutline ? 390 : 330,
    viewport.width * 0.75,
    gutter >= 256 ? gutter - GAP - EDGE : Number.POSITIVE_INFINITY,
  )
  const maxHeight = Math.min(HIGHEST, safeBottom - EDGE)
  const height = Math.min(maxHeight, contentHeight + 2)
  const within = (top: number) => Math.max(EDGE, Math.min(top, safeBottom - height))
  const inWindow = (left: number) => Math.max(EDGE, Math.min(left, viewport.width - EDGE - width))
  const needed = width + GAP + EDGE

  if (drawing && (isOutline || gutter >= needed)) {
    const left = leftRoom >= needed ? drawing.left - GAP - width : rightRoom >= needed ? drawing.right + GAP : EDGE
    return { left, top: within(drawing.top + 30), width, maxHeight }
  }
  if (marker) {
    const top = within(marker.top + 20)
    if (viewport.width - marker.left >= width + BESIDE_MARKER) {
      return { left: inWindow(marker.left + BESIDE_MARKER), top, width, maxHeight }
    }
    if (marker.left >= width + BESIDE_MARKER) {
      return { left: inWindow(marker.left - BESIDE_MARKER - width), top, width, maxHeight }
    }
  }
  return { ...besideControl(around, safeBottom, width, height), width }
}

function besideControl(
  { control, viewport, openAbove }: PopoverSurroundings,
  safeBottom: number,
  width: number,
  height: number,
) {
  const below = safeBottom - control.bottom - EDGE
  const above = control.top - 2 * EDGE
  const isAbove = (below < HIGHEST && above > below) || (above >= HIGHEST && openAbove)
  const maxHeight = Math.max(100, Math.min(HIGHEST, isAbove ? above : below))
  return {
    left: Math.max(EDGE, Math.min(control.right, viewport.width - EDGE) - width),
    top: isAbove ? Math.max(EDGE, control.top - EDGE - Math.min(height, maxHeight)) : control.bottom + EDGE,
    maxHeight,
  }
}
