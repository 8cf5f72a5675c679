/*
 * Lays marks over one board's drawing. Shapes go into an SVG whose viewBox is the drawing's own
 * box, so they use the board's coordinates, while chips are HTML placed by percentages and keep
 * their text size. Markers, pins and the hover name parts only by reference; the shapes come from
 * looking these up in the parts, and a reference that isn't there draws nothing. Later shapes lie
 * on top: the veil comes first, the hover last.
 */
import type { BoardPart, DrawingBounds } from '@orvenix/model/board-workspace'
import { useMemo } from 'react'
import { type DrawingBox, placeOnDrawing } from '../../drawings/viewer/svg-geometry.ts'
import { cn } from '../../kit/cn.ts'
import type { PairMarker, PairPinMarker } from './pair-parts.ts'
import './pairs.css'

/** What the pointer is on. */
export interface PairHover {
  ref: string
  /**
   * Null while the pointer is on a part but no pad of it is within reach.
   */
  pin: string | null
  hint: string
}

interface Props {
  box: DrawingBox | null
  parts: readonly BoardPart[]
  markers: readonly PairMarker[]
  pins: readonly PairPinMarker[]
  selected: BoardPart | undefined
  hover: PairHover | null
}

/** Around a part, and how round its corners are, in the drawing's units. */
const MARGIN = 0.3
const RADIUS = 0.25

/** The marks on a board's drawing. */
export function PairOverlay({ box, parts, markers, pins, selected, hover }: Props) {
  // Stands before the early return, because React needs the same hooks in each render. Of two
  // parts with the same reference the later one wins.
  const byRef = useMemo(() => new Map(parts.map((part) => [part.ref, part])), [parts])
  if (!box) return null
  const marked = markers.flatMap((marker) => {
    const part = byRef.get(marker.ref)
    return part ? [{ ...marker, bounds: part.bounds }] : []
  })
  const hovered = hover ? byRef.get(hover.ref) : undefined
  const hoveredPad = hovered && padOf(hovered, hover?.pin)
  return (
    <>
      <svg
        className="zq-marks overflow-hidden"
        viewBox={`${box.x} ${box.y} ${box.width} ${box.height}`}
        preserveAspectRatio="none"
        aria-hidden
      >
        {selected && <path data-veil d={`${outline(box)}${outline(rectOf(selected.bounds, MARGIN))}`} />}
        {marked.map(({ ref, tone, bounds }) => (
          <rect key={ref} data-tone={tone} {...rectOf(bounds, MARGIN)} rx={RADIUS} />
        ))}
        {pins.map(({ ref, pin, tone }, index) => {
          const pad = padOf(byRef.get(ref), pin)
          // By their order: a pad is marked once for each pin that it meets.
          return pad && <rect key={index} data-pad data-tone={tone} {...rectOf(pad.bounds)} />
        })}
        {selected && <rect data-selected {...rectOf(selected.bounds, MARGIN)} rx={RADIUS} />}
        {hovered && <rect data-hover="part" {...rectOf(hovered.bounds, MARGIN)} rx={RADIUS} />}
        {hoveredPad && <rect data-hover="pad" {...rectOf(hoveredPad.bounds)} />}
      </svg>
      {marked.map(({ ref, tone, chip, bounds }) => {
        // Above and at its left a part has its reference.
        const corner = { x: bounds.maxX + MARGIN, y: bounds.minY - MARGIN }
        const place = chip ? placeOnDrawing(box, corner) : null
        return (
          place && (
            <span
              key={ref}
              aria-hidden
              data-tone={tone}
              className={cn(
                'zq-chip pointer-events-none absolute -translate-x-1 -translate-y-1/2',
                selected && selected.ref !== ref && 'opacity-40', // it may lie on the selected part's pads
              )}
              style={{ left: `${place.left}%`, top: `${place.top}%` }}
            >
              {chip}
            </span>
          )
        )
      })}
    </>
  )
}

/**
 * Takes a missing part or pin as well, so callers needn't check first. If several pads share a
 * pin, the first is meant.
 */
const padOf = (part: BoardPart | undefined, pin: string | null | undefined) => part?.pads.find((pad) => pad.pin === pin)

/**
 * The margin is added on all four sides: a part from (0, 0) to (4, 2) with 0.3 becomes x -0.3, y
 * -0.3, width 4.6, height 2.6.
 */
const rectOf = ({ minX, minY, maxX, maxY }: DrawingBounds, margin = 0): DrawingBox => ({
  x: minX - margin,
  y: minY - margin,
  width: maxX - minX + 2 * margin,
  height: maxY - minY + 2 * margin,
})

/**
 * A closed path that runs clockwise on the screen. The veil joins two of them, and as both run the
 * same way, the inner one is a hole only under the even-odd fill rule.
 */
const outline = ({ x, y, width, height }: DrawingBox) => `M${x} ${y}h${width}v${height}h${-width}z`
