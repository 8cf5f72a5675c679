import type { RefObject } from 'react'
import type { ShownDrawing } from './shown-drawing.ts'
import { endPoint, type PairGeometry, usePairGeometry } from './pair-geometry.ts'
import { PIN_LABEL_MIN_PX } from './pair-parts.ts'
import { centerOf, type PairLine } from './part-lines.ts'
import './pairs.css'

interface Props {
  /** What holds both boards. */
  boxRef: RefObject<HTMLElement | null>
  lines: readonly PairLine[]
  left: ShownDrawing
  right: ShownDrawing
}

/** How far a line bends at least, and by which part of its width. */
const BEND_PX = 36
const BEND = 0.4

/**
 * The lines over both boards, and over their ends the names of the selected parts' pins. They alone are drawn anew while a
 * board is scrolled or zoomed.
 */
export function PairWires({ boxRef, lines, left, right }: Props) {
  const geometry = usePairGeometry(boxRef)
  const { origin } = geometry
  const names = [...pinNames('left', left, geometry), ...pinNames('right', right, geometry)]
  if (!origin || (lines.length === 0 && names.length === 0)) return null
  return (
    <svg className="zq-wires" aria-hidden>
      {lines.map(({ id, tone, selected, ...ends }) => {
        const a = endPoint(ends.left, left.box, geometry.left, origin)
        const b = endPoint(ends.right, right.box, geometry.right, origin)
        if (!a || !b) return null
        const bend = Math.max(BEND_PX, Math.abs(b.x - a.x) * BEND)
        const way = `M${a.x} ${a.y}C${a.x + bend} ${a.y} ${b.x - bend} ${b.y} ${b.x} ${b.y}`
        return (
          <g key={id} data-tone={tone} data-selected={selected}>
            <path d={way} />
            <path d={way} />
            <circle cx={a.x} cy={a.y} r={a.inside ? 3.5 : 2} />
            <circle cx={b.x} cy={b.y} r={b.inside ? 3.5 : 2} />
          </g>
        )
      })}
      {names.map(({ key, pin, x, y }) => (
        <text key={key} x={x} y={y}>
          {pin}
        </text>
      ))}
    </svg>
  )
}

/** Where there is room for them. */
function pinNames(name: 'left' | 'right', { selected, box }: ShownDrawing, geometry: PairGeometry) {
  const { [name]: side, origin } = geometry
  if (!selected || !box || !side || !origin) return []
  const smallest = (PIN_LABEL_MIN_PX * box.width) / side.host.width
  return selected.pads.flatMap(({ pin, bounds }, index) => {
    const { minX, minY, maxX, maxY } = bounds
    if (maxX - minX < smallest || maxY - minY < smallest) return []
    const at = endPoint(centerOf(bounds), box, side, origin)
    return at?.inside ? [{ key: `${name} ${index}`, pin, x: at.x, y: at.y }] : []
  })
}
