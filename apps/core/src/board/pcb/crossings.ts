import type { Point, Polygon } from '@orvenix/common/polygons'

/** Combining areas takes as long as their edges cross each other often: this many take about a second. */
const MOST_CROSSINGS = 200_000
/** Edges that lie side by side without crossing are looked at no longer than this. */
const MOST_PAIRS = 100_000_000

interface Edge {
  from: Point
  to: Point
  /** Its reach along the way that is swept, and across it. */
  start: number
  end: number
  low: number
  high: number
}

/** Whether edges cross each other so often that nobody can have meant it: a small file may hold a minute's work so. */
export function crossTooOften(polygons: Polygon[]): boolean {
  if (!mayCrossOften(polygons)) return false
  const edges = edgesOf(polygons)
  let crossings = 0
  let pairs = 0
  let open: Edge[] = []
  for (const edge of edges) {
    open = open.filter((other) => other.end >= edge.start)
    pairs += open.length
    if (pairs > MOST_PAIRS) return false
    for (const other of open) if (cross(edge, other)) crossings++
    if (crossings > MOST_CROSSINGS) return true
    open.push(edge)
  }
  return false
}

/** Lines that lie anyhow cross about as often as the square of their length says, over pi times the room they lie in. */
function mayCrossOften(polygons: Polygon[]) {
  if (polygons.reduce((sum, polygon) => sum + polygon.length, 0) ** 2 < MOST_CROSSINGS) return false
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

/** In the order in which they begin, along the way on which they are shorter. */
function edgesOf(polygons: Polygon[]): Edge[] {
  const ends = polygons.flatMap((polygon) =>
    polygon.map((to, index): [Point, Point] => [polygon.at(index - 1) as Point, to]),
  )
  const reach = (axis: 0 | 1) => ends.reduce((sum, [from, to]) => sum + Math.abs(from[axis] - to[axis]), 0)
  const [along, across] = reach(0) < reach(1) ? ([0, 1] as const) : ([1, 0] as const)
  return ends
    .map(([from, to]) => ({
      from,
      to,
      start: Math.min(from[along], to[along]),
      end: Math.max(from[along], to[along]),
      low: Math.min(from[across], to[across]),
      high: Math.max(from[across], to[across]),
    }))
    .toSorted((a, b) => a.start - b.start)
}

const cross = (a: Edge, b: Edge) =>
  a.low < b.high &&
  b.low < a.high &&
  side(a.from, a.to, b.from) * side(a.from, a.to, b.to) < 0 &&
  side(b.from, b.to, a.from) * side(b.from, b.to, a.to) < 0

const side = ([x, y]: Point, [toX, toY]: Point, [atX, atY]: Point) => (toX - x) * (atY - y) - (toY - y) * (atX - x)
