import { cross, turning, type Polygon } from '@orvenix/common/polygons'

/** A corner may bend this far the wrong way: flattened curves and turned parts aren't exact. */
const STRAIGHT = 1e-9

/** The way round a convex polygon: 1 from x towards y, -1 from y towards x. 0 when it has a corner that bends inwards. */
export function convexTurn(polygon: Polygon): -1 | 0 | 1 {
  const turn = turning(polygon) > 0 ? 1 : -1
  let a = polygon.at(-2)!
  let b = polygon.at(-1)!
  for (const c of polygon) {
    if (cross(a, b, c) * turn < -STRAIGHT) return 0
    a = b
    b = c
  }
  return turn
}

/**
 * How far `other` reaches at least behind the edges of a convex polygon. Two convex polygons overlap only as far as the
 * smaller of both depths.
 */
export function depthBehind(polygon: Polygon, turn: number, other: Polygon, enough: number): number {
  let least = Infinity
  let a = polygon.at(-1)!
  for (const b of polygon) {
    const [dx, dy] = [b[0] - a[0], b[1] - a[1]]
    const length = Math.hypot(dx, dy)
    if (length > 0) {
      let deepest = -Infinity
      for (let index = 0; index < other.length; index++) {
        const point = other[index]!
        const depth = dx * (point[1] - a[1]) - dy * (point[0] - a[0])
        if (depth * turn > deepest) deepest = depth * turn
      }
      least = Math.min(least, deepest / length)
      if (least <= enough) return least
    }
    a = b
  }
  return least
}
