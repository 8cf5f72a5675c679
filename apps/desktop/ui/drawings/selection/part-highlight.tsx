import type { SelectionPart } from '../../../data/inspections/selection-parts.ts'
import type { DrawingBox } from '../viewer/svg-geometry.ts'

/** The selected part, filled on its drawing. `drawing` is the box of the whole drawing. */
export function PartHighlight({ part: { ref, box, hull }, drawing }: { part: SelectionPart; drawing: DrawingBox }) {
  const { x, y, width, height } = box
  const corners = [
    { x, y },
    { x: x + width, y },
    { x: x + width, y: y + height },
    { x, y: y + height },
  ]
  const outline = hull.length >= 3 ? hull : corners
  return (
    <div
      role="img"
      aria-label={`${ref} highlighted`}
      data-component-ref={ref}
      className="zq-selection"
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
      <b>{ref}</b>
    </div>
  )
}
