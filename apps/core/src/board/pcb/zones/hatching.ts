import { child, num } from '@orvenix/common/kicad/tree'
import { bounds, type Point, type Polygon, rect, turning } from '@orvenix/common/polygons'
import { textOf } from '../../read.ts'
import { type Areas, asArea } from '../areas.ts'
import type { Zone } from '../scene.ts'

/** In millimetres: finer patterns can't be etched. */
const FINEST = 0.1
/** Damaged files may ask for more lines across a zone than memory can hold. */
const MOST_LINES = 2000

/** Hatched fill: whether a zone is a grid of copper lines, as touch surfaces and flexible boards have them. */
export const isHatched = ({ node }: Zone): boolean => textOf(child(node, 'fill'), 'mode') === 'hatch'

/**
 * Cuts the holes of a zone's pattern into its area, where KiCad 10 has them. Along each edge the copper stays as wide as a
 * line, so that everything hangs together as before.
 */
export function hatched(area: Polygon[], { node }: Zone, areas: Areas): Polygon[] {
  const fill = child(node, 'fill') ?? []
  const thinnest = num(node, 'min_thickness', 1, 0.25)
  const size = bounds(area)
  const finest = Math.max(FINEST, Math.hypot(size.maxX - size.minX, size.maxY - size.minY) / MOST_LINES / 2)
  const line = Math.max(finest, thinnest, num(fill, 'hatch_thickness', 1, 1))
  const gap = Math.max(finest, num(fill, 'hatch_gap', 1, 1.5))
  const inner = areas.grow(area, -line)
  if (inner.length === 0) return area

  const angle = (num(fill, 'hatch_orientation') * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const { minX, minY, maxX, maxY } = bounds(
    inner.map((edge) => edge.map(([x, y]) => [x * cos - y * sin, x * sin + y * cos])),
  )
  const hole = holeOf(gap, num(fill, 'hatch_smoothing_level') > 0 ? num(fill, 'hatch_smoothing_value') : 0, areas)
  const holes: Polygon[] = []
  const [step, start] = [line + gap, thinnest / 2]
  const before = (least: number) => Math.floor((least - start) / step) * step + start
  for (let left = before(minX); left < maxX; left += step) {
    for (let top = before(minY); top < maxY; top += step) {
      holes.push(hole.map(([x, y]): Point => [(x + left) * cos + (y + top) * sin, (y + top) * cos - (x + left) * sin]))
    }
  }
  const least = num(fill, 'hatch_min_hole_area', 1, 0.3) * gap * gap
  const cut = areas.islands(areas.combine(holes, [], inner)).filter((island) => sizeOf(island) > least)
  return areas.combine(area, cut.flat())
}

/** A square hole at 0, 0, its corners as round as asked. */
function holeOf(gap: number, smoothing: number, areas: Areas): Polygon {
  const square = asArea(rect([0, 0], [gap, gap]))
  const radius = (Math.min(1, smoothing) * gap) / 2
  const [round] = radius > 0 ? areas.grow(areas.grow([square], -radius * 0.99), radius * 0.99) : []
  return round ?? square
}

const sizeOf = (island: Polygon[]) => island.reduce((sum, polygon) => sum + turning(polygon) / 2, 0)
