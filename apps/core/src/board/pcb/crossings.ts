import type { Point, Polygon } from '@orvenix/common/polygons'

/** Combining areas takes as long as their edges cross each other often: this many take about a second. */
const MOST_CROSSINGS = 200_000
/** Where shapes lie side by side, an edge crosses hardly more others. */
const MOST_FOR_EACH = 5
/** So many pairs of edges tell how often all of them cross. */
const PAIRS = 2_000_000
/** Fewer could be chance. */
const LEAST_HITS = 10

/** Whether edges cross each other so often that nobody can have meant it: a small file may hold a minute's work so. */
export function crossTooOften(polygons: Polygon[]): boolean {
  const ends = new Uint32Array(polygons.length)
  let count = 0
  for (const [index, polygon] of polygons.entries()) ends[index] = count += polygon.length
  if (count ** 2 < MOST_CROSSINGS || !mayCrossOften(polygons)) return false
  const edgeAt = (number: number): [Point, Point] => {
    let [low, high] = [0, ends.length - 1]
    while (low < high) {
      const middle = (low + high) >> 1
      if (ends[middle]! > number) high = middle
      else low = middle + 1
    }
    const polygon = polygons[low]!
    const at = number - ends[low]! + polygon.length
    return [polygon.at(at - 1)!, polygon[at]!]
  }
  let seed = 1
  const anyEdge = () => edgeAt((seed = (seed * 48_271) % 2_147_483_647) % count)
  let hits = 0
  for (let pair = 0; pair < PAIRS; pair++) if (cross(anyEdge(), anyEdge())) hits++
  const crossings = (hits / PAIRS) * (count ** 2 / 2)
  return hits > LEAST_HITS && crossings > Math.max(MOST_CROSSINGS, MOST_FOR_EACH * count)
}

/** Lines that lie anyhow cross about as often as the square of their length says, over pi times the room they lie in. */
function mayCrossOften(polygons: Polygon[]) {
  let [left, top, right, bottom, length] = [Infinity, Infinity, -Infinity, -Infinity, 0]
  for (const polygon of polygons) {
    let [x, y] = polygon.at(-1) ?? [0, 0]
    for (const [nextX, nextY] of polygon) {
      length += Math.abs(nextX - x) + Math.abs(nextY - y)
      ;[x, y] = [nextX, nextY]
      ;[left, top] = [Math.min(left, x), Math.min(top, y)]
      ;[right, bottom] = [Math.max(right, x), Math.max(bottom, y)]
    }
  }
  return length ** 2 > MOST_CROSSINGS * (right - left) * (bottom - top)
}

const cross = ([from, to]: [Point, Point], [start, end]: [Point, Point]) =>
  side(from, to, start) * side(from, to, end) < 0 && side(start, end, from) * side(start, end, to) < 0

const side = ([x, y]: Point, [toX, toY]: Point, [atX, atY]: Point) => (toX - x) * (atY - y) - (toY - y) * (atX - x)
