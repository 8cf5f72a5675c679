import { edges, type Point, type Polygon } from '@orvenix/common/polygons'
import { asArea } from '../pcb/areas.ts'

/**
 * An area with holes as one outline that runs into each hole and back on the same way, since manufacturing files know no
 * holes.
 */
export function cutOpen(edge: Polygon, holes: Polygon[]): Polygon {
  const leftmost = (hole: Polygon) => hole.reduce((at, [x], index) => (x < (hole[at] as Point)[0] ? index : at), 0)
  const waiting = holes
    .filter((hole) => hole.length > 2)
    .map((given) => {
      const hole = asArea(given).toReversed()
      const start = leftmost(hole)
      return [...hole.slice(start), ...hole.slice(0, start)]
    })
    .toSorted((a, b) => (a[0] as Point)[0] - (b[0] as Point)[0])
  let outline = asArea(edge)
  // From left to right, so that the way to the left meets only what belongs to the outline by then.
  for (const hole of waiting) {
    const [x, y] = hole[0] as Point
    let best: { index: number; x: number } | undefined
    for (const [index, [a, b]] of edges(outline).entries()) {
      if (a[1] > y === b[1] > y) continue
      const meets = a[0] + ((y - a[1]) / (b[1] - a[1])) * (b[0] - a[0])
      if (meets <= x && (!best || meets > best.x)) best = { index, x: meets }
    }
    if (!best) continue
    const door: Point = [best.x, y]
    outline = [
      ...outline.slice(0, best.index + 1),
      door,
      ...hole,
      hole[0] as Point,
      door,
      ...outline.slice(best.index + 1),
    ]
  }
  return outline
}
