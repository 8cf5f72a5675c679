/*
 * Marks a part by laying a box over its drawing, placed and sized in percent of that drawing, so
 * the mark fits at whatever size the drawing is shown.
 */
import type { SelectionPart } from '../../../data/inspections/selection-parts.ts'
import { cn } from '../../kit/cn.ts'
import type { DrawingBox } from '../viewer/svg-geometry.ts'

interface Props {
  part: SelectionPart
  /** The box of the whole drawing. */
  drawing: DrawingBox
  /** The part is going elsewhere, and is named there. */
  isLeft: boolean
}

/** The selected part, filled on its drawing. */
export function PartHighlight({ part: { ref, box, hull }, drawing, isLeft }: Props) {
  // A box at x 30 with width 10, in a drawing that starts at x 10 and is 100 wide, gets left 20%
  // and width 10%.
  const { x, y, width, height } = box
  const corners = [
    { x, y },
    { x: x + width, y },
    { x: x + width, y: y + height },
    { x, y: y + height },
  ]
  // Fewer than three points enclose no area, so the part's whole box is filled instead.
  const outline = hull.length >= 3 ? hull : corners
  return (
    <div
      role="img"
      aria-label={`${ref} highlighted`}
      data-component-ref={ref}
      className={cn('zq-selection', isLeft && 'opacity-40')}
      style={{
        left: `${((x - drawing.x) / drawing.width) * 100}%`,
        top: `${((y - drawing.y) / drawing.height) * 100}%`,
        width: `${(width / drawing.width) * 100}%`,
        height: `${(height / drawing.height) * 100}%`,
      }}
    >
      <svg viewBox={`${x} ${y} ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
        <polygon points={outline.map((corner) => `${corner.x},${corner.y}`).join(' ')} />
      </svg>
      {!isLeft && <b>{ref}</b>}
    </div>
  )
}
