import { child, num, val } from '@orvenix/common/kicad/tree'
import { arc, cross, type Point, type Polygon } from '@orvenix/common/polygons'
import type { Zone } from '../scene.ts'

/**
 * An area with its corners cut or round as the designer of the zone asks. No corner takes more than half of an edge, so that
 * narrow areas stay.
 */
export function withSmoothCorners(area: Polygon[], { node }: Zone): Polygon[] {
  const fill = child(node, 'fill') ?? []
  const kind = val(child(fill, 'smoothing')?.[1])
  const radius = num(fill, 'radius')
  if (!kind || kind === 'none' || radius <= 0) return area
  return area.map((polygon) =>
    polygon.flatMap((corner, index): Point[] => {
      const [before, after] = [polygon.at(index - 1)!, polygon[(index + 1) % polygon.length]!]
      // Inner corners stay: copper would reach beyond what was drawn.
      if (cross(before, corner, after) <= 0) return [corner]
      const [to, from] = [before, after].map((end) => Math.hypot(end[0] - corner[0], end[1] - corner[1])) as [
        number,
        number,
      ]
      const towards = (end: Point, length: number, way: number): Point => [
        corner[0] + ((end[0] - corner[0]) * way) / length,
        corner[1] + ((end[1] - corner[1]) * way) / length,
      ]
      const cosine =
        ((before[0] - corner[0]) * (after[0] - corner[0]) + (before[1] - corner[1]) * (after[1] - corner[1])) /
        (to * from)
      const half = Math.acos(Math.max(-1, Math.min(1, cosine))) / 2
      const way = Math.min(kind === 'chamfer' ? radius : radius / Math.tan(half), to / 2, from / 2)
      const [start, end] = [towards(before, to, way), towards(after, from, way)]
      if (kind === 'chamfer') return [start, end]
      // The circle that touches both edges there comes so near to the corner.
      const near = way * Math.tan(half) * (1 / Math.sin(half) - 1)
      const middle: Point = [(start[0] + end[0]) / 2, (start[1] + end[1]) / 2]
      return arc(start, towards(middle, way * Math.cos(half), near), end)
    }),
  )
}
