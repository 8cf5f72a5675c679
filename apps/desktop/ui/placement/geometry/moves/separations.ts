import type { Point, Polygon } from '@orvenix/common/polygons'
import { polygons, type Body } from '../collisions/parts.ts'

/** Kept between parts beyond what is asked for, so that rounding doesn't bring them together again. */
const SPARE = 0.005

/**
 * The shortest ways to move `other` off a part, on both sides of each direction that an edge of theirs suggests, so that
 * `clearance` is left between them.
 */
export function separations(part: Body, other: Body, clearance = 0): Point[] {
  const [own, others] = [polygons(part), polygons(other)]
  return directions([...own, ...others]).flatMap(([x, y]): Point[] => {
    const [from, to] = extent(own, x, y)
    const [otherFrom, otherTo] = extent(others, x, y)
    const low = from - otherTo - clearance - SPARE
    const high = to - otherFrom + clearance + SPARE
    return [
      [x * low, y * low],
      [x * high, y * high],
    ]
  })
}

function directions(outlines: Polygon[]): Point[] {
  const found: Point[] = [
    [1, 0],
    [0, 1],
  ]
  for (const outline of outlines) {
    for (let index = 0; index < outline.length; index++) {
      const from = outline[index]!
      const to = outline[index + 1] ?? outline[0]!
      const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
      const length = Math.hypot(dx, dy)
      if (length <= 1e-6) continue
      const [x, y] = [-dy / length, dx / length]
      if (!found.some((known) => Math.abs(known[0] * x + known[1] * y) > 0.999)) found.push([x, y])
    }
  }
  return found
}

/** From where to where outlines reach in a direction. */
function extent(outlines: Polygon[], x: number, y: number): [number, number] {
  let [from, to] = [Infinity, -Infinity]
  for (const outline of outlines) {
    for (const point of outline) {
      const along = point[0] * x + point[1] * y
      if (along < from) from = along
      if (along > to) to = along
    }
  }
  return [from, to]
}
