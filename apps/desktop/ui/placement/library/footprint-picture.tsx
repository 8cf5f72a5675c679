/*
 * Draws a footprint as SVG, alone or over a previous one. Both modes use Outline, which draws
 * contours first, pads next and the dots for pin 1 last, so that the dots stay visible. In a
 * comparison the pads are left out and each footprint has one colour for outline and dot.
 */
import { areaOutlines } from '@orvenix/common/kicad/copper'
import { boxAround, grown, type Polygon } from '@orvenix/common/polygons'
import type { FootprintPart } from '@orvenix/common/kicad/footprint'

interface Props {
  part: FootprintPart
  /** Lies below it, to be compared. */
  previous?: FootprintPart | undefined
  className?: string
}

/** A footprint as its file has it: front side up, not turned. */
export function FootprintPicture({ part, previous, className }: Props) {
  // Covers both footprints in a comparison, so neither is cut off, and leaves a margin around
  // them.
  const box = grown(previous ? boxAround([part.bounds, previous.bounds]) : part.bounds, 1)
  const color = previous ? 'var(--zq-after)' : 'var(--zq-accent)'
  return (
    <svg
      role="img"
      aria-label={previous ? 'Current and replacement footprint overlay' : 'Footprint geometry'}
      viewBox={[box.minX, box.minY, box.maxX - box.minX, box.maxY - box.minY].join(' ')}
      className={className}
    >
      {previous && <Outline part={previous} color="var(--zq-before)" pinColor="var(--zq-before)" />}
      <Outline part={part} color={color} pinColor={previous ? color : 'var(--zq-pin-1)'} hasPads={!previous} />
    </svg>
  )
}

interface OutlineProps {
  part: FootprintPart
  color: string
  pinColor: string
  hasPads?: boolean
}

/**
 * Pads with areas are drawn from their real outlines, others as a rectangle around the centre. The
 * angle is negated because SVG turns clockwise for positive angles, while KiCad counts
 * anticlockwise.
 */
const Outline = ({ part: { contours, pads }, color, pinColor, hasPads = false }: OutlineProps) => (
  <>
    <path d={contours.map(pathOf).join('')} fill={color} fillOpacity={0.15} stroke={color} strokeWidth={0.06} />
    {hasPads &&
      pads.map(({ x, y, w, h, angle, areas }, index) =>
        areas ? (
          <path key={index} d={areas.flatMap(areaOutlines).map(pathOf).join('')} fill="var(--zq-pad-front)" />
        ) : (
          <rect
            key={index}
            x={x - w / 2}
            y={y - h / 2}
            width={w}
            height={h}
            fill="var(--zq-pad-front)"
            transform={`rotate(${-angle} ${x} ${y})`}
          />
        ),
      )}
    {pads.map(
      ({ number, x, y }, index) =>
        number === '1' && (
          <circle key={index} cx={x} cy={y} r={0.22} fill={pinColor} stroke="white" strokeWidth={0.04} />
        ),
    )}
  </>
)

/**
 * A closed path: the points (0, 0), (1, 0), (1, 1) give "M0 0L1 0L1 1Z". As each starts with its
 * own M, several can be joined into one path.
 */
const pathOf = (polygon: Polygon) => `M${polygon.map(([x, y]) => `${x} ${y}`).join('L')}Z`
