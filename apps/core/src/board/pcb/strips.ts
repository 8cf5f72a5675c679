import type { Polygon } from '@orvenix/common/polygons'

/** To combine areas, or to cut them into triangles, takes the longer for each corner the more there are. */
const CORNERS = 6000

/**
 * Cuts areas that lie over each other into the same upright strips of bounded size. Where a polygon is cut, its edge may run
 * back and forth along the seam: combining takes that away, and triangles there are empty.
 */
export function inStrips<Areas extends Polygon[][]>(...areas: Areas): Areas[] {
  const corners = areas.reduce((sum, area) => sum + area.reduce((count, polygon) => count + polygon.length, 0), 0)
  const places = new Float64Array(corners)
  let at = 0
  for (const area of areas) for (const polygon of area) for (const [x] of polygon) places[at++] = x
  places.sort()
  const strips = Math.ceil(corners / CORNERS)
  const seams = Array.from({ length: strips }, (_, strip) => places[Math.floor((strip * corners) / strips)]!).slice(1)
  return cut(areas, [...new Set(seams)])
}

function cut<Areas extends Polygon[][]>(areas: Areas, seams: number[]): Areas[] {
  const middle = seams.length >> 1
  const seam = seams[middle]
  if (seam === undefined) return [areas]
  const sides = areas.map((area) => area.map((polygon) => cutPolygon(polygon, seam)))
  const side = (index: 0 | 1) =>
    sides.map((area) => area.map((halves) => halves[index]).filter((half) => half.length > 0)) as Areas
  return [...cut(side(0), seams.slice(0, middle)), ...cut(side(1), seams.slice(middle + 1))]
}

function cutPolygon(polygon: Polygon, seam: number): [left: Polygon, right: Polygon] {
  const [left, right]: [Polygon, Polygon] = [[], []]
  let [x, y] = polygon.at(-1) ?? [0, 0]
  for (const corner of polygon) {
    const [nextX, nextY] = corner
    if (x < seam !== nextX < seam) {
      const crossing = y + ((nextY - y) * (seam - x)) / (nextX - x)
      left.push([seam, crossing])
      right.push([seam, crossing])
    }
    if (nextX < seam) left.push(corner)
    else right.push(corner)
    ;[x, y] = [nextX, nextY]
  }
  return [left, right]
}
