/** Plain geometry of closed outlines in millimetres. The last point joins the first. */
export type Point = [x: number, y: number]
export type Polygon = Point[]

export interface Box {
  minX: number
  minY: number
  maxX: number
  maxY: number
}

/** How far a flattened curve may lie from the true one. */
const CHORD_ERROR = 0.02
/** Ends closer to each other than this are joined: KiCad does so below 0.01 mm, in whole millionths. */
const NEAR = 0.01 - 5e-7
/** A point this close to an edge lies on it; shorter edges have no sides worth sampling. */
const ON_EDGE = 1e-7
const CLEARANCE_SLACK = 1e-6
/** From here on it pays to sort the edges of an area before the first question about it. */
const MANY_CORNERS = 100

const limited = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

/** Half the angle of the longest chord that stays within the chord error. */
const halfStep = (radius: number) => Math.acos(Math.max(-1, 1 - CHORD_ERROR / Math.max(radius, CHORD_ERROR)))

export function circle([x, y]: Point, radius: number): Polygon {
  const count = limited(Math.ceil(Math.PI / halfStep(radius)), 24, 4096)
  return Array.from({ length: count }, (_, index) => {
    const angle = (index * 2 * Math.PI) / count
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
  })
}

/** The centre of the circle through three points; none when they lie on a line. */
export function circleThrough(a: Point, b: Point, c: Point): Point | undefined {
  const determinant = 2 * cross(a, b, c)
  if (!(Math.abs(determinant) >= 1e-9)) return undefined
  // Relative to `a`, so that places far from the origin lose no digits.
  const [bx, by, cx, cy] = [b[0] - a[0], b[1] - a[1], c[0] - a[0], c[1] - a[1]]
  const [bb, cc] = [bx * bx + by * by, cx * cx + cy * cy]
  return [a[0] + (cy * bb - by * cc) / determinant, a[1] + (bx * cc - cx * bb) / determinant]
}

/** The way round `centre` from `start` to `end` that passes `mid`, in radians; positive from x towards y. */
export function sweep(centre: Point, start: Point, mid: Point, end: Point): number {
  const from = Math.atan2(start[1] - centre[1], start[0] - centre[0])
  const turned = (point: Point) => {
    const angle = (Math.atan2(point[1] - centre[1], point[0] - centre[0]) - from) % (2 * Math.PI)
    return angle < 0 ? angle + 2 * Math.PI : angle
  }
  const total = turned(end)
  return turned(mid) > total ? total - 2 * Math.PI : total
}

/** The points of an arc, from its start to its end. */
export function arc(start: Point, mid: Point, end: Point): Point[] {
  const centre = circleThrough(start, mid, end)
  if (!centre) return [start, mid, end]
  const radius = Math.hypot(start[0] - centre[0], start[1] - centre[1])
  const from = Math.atan2(start[1] - centre[1], start[0] - centre[0])
  const angle = sweep(centre, start, mid, end)
  const count = limited(Math.ceil(Math.abs(angle) / (2 * halfStep(radius))), 8, 4096)
  return Array.from({ length: count + 1 }, (_, index) => {
    const turn = from + (angle * index) / count
    return [centre[0] + radius * Math.cos(turn), centre[1] + radius * Math.sin(turn)]
  })
}

/** The points of a curve from the first of four points to the last; the two between them pull it. */
export function curve(corners: Point[]): Point[] {
  const [a, b, c, d] = corners
  if (!a || !b || !c || !d) return corners
  return Array.from({ length: 17 }, (_, index) => {
    const t = index / 16
    const s = 1 - t
    const at = (axis: 0 | 1) =>
      s * s * s * a[axis] + 3 * s * s * t * b[axis] + 3 * s * t * t * c[axis] + t * t * t * d[axis]
    return [at(0), at(1)]
  })
}

export function rect(a: Point, b: Point): Polygon {
  return [a, [b[0], a[1]], b, [a[0], b[1]]]
}

export function bounds(polygons: Polygon[]): Box {
  const box = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity }
  for (const polygon of polygons) {
    for (const [x, y] of polygon) {
      if (x < box.minX) box.minX = x
      if (x > box.maxX) box.maxX = x
      if (y < box.minY) box.minY = y
      if (y > box.maxY) box.maxY = y
    }
  }
  return box
}

export function edges(polygon: Polygon): [Point, Point][] {
  return polygon.map((point, index) => [point, polygon[(index + 1) % polygon.length] as Point])
}

/** Twice the signed area. */
export function turning(polygon: Polygon): number {
  let sum = 0
  let [x, y] = polygon.at(-1) ?? [0, 0]
  for (const [nextX, nextY] of polygon) {
    sum += x * nextY - nextX * y
    ;[x, y] = [nextX, nextY]
  }
  return sum
}

export function pointDistance([x, y]: Point, a: Point, b: Point): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]]
  const length = dx * dx + dy * dy
  const along = length === 0 ? 0 : limited(((x - a[0]) * dx + (y - a[1]) * dy) / length, 0, 1)
  return Math.hypot(x - a[0] - along * dx, y - a[1] - along * dy)
}

/** Whether a point lies in a polygon; `boundary` is the answer for a point on an edge. */
export function inside(point: Point, polygon: Polygon, boundary = true): boolean {
  let a = polygon.at(-1) as Point
  for (const b of polygon) {
    if (pointDistance(point, a, b) < ON_EDGE) return boundary
    a = b
  }
  return encloses(polygon, point)
}

/** The same, many times faster, where it doesn't matter what comes out for a point on an edge. */
export function encloses(polygon: Polygon, [x, y]: Point): boolean {
  let odd = false
  let a = polygon.at(-1) as Point
  for (const b of polygon) {
    if (a[1] > y !== b[1] > y && x < a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1])) odd = !odd
    a = b
  }
  return odd
}

/**
 * Tells whether points lie in an area: inside an odd number of polygons. For many questions about large ones, since it looks
 * only at the edges beside each point.
 */
export function enclosing(area: Polygon[]): (point: Point) => boolean {
  const corners = area.reduce((sum, polygon) => sum + polygon.length, 0)
  if (corners < MANY_CORNERS) return (point) => area.filter((polygon) => encloses(polygon, point)).length % 2 === 1
  const rows = new Map<number, [Point, Point][]>()
  for (const polygon of area) {
    let a = polygon.at(-1) as Point
    for (const b of polygon) {
      const [edge, last]: [[Point, Point], number] = [[a, b], Math.max(a[1], b[1])]
      for (let row = Math.floor(Math.min(a[1], b[1])); row <= last; row++) {
        const known = rows.get(row)
        if (known) known.push(edge)
        else rows.set(row, [edge])
      }
      a = b
    }
  }
  return ([x, y]) => {
    let odd = false
    for (const [a, b] of rows.get(Math.floor(y)) ?? []) {
      if (a[1] > y !== b[1] > y && x < a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1])) odd = !odd
    }
    return odd
  }
}

/** Twice the area of the triangle; positive when the three points turn from x towards y. */
export function cross(a: Point, b: Point, c: Point): number {
  return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])
}

/** Whether two segments cross; touching is not crossing. */
export function properCross(a: Point, b: Point, c: Point, d: Point): boolean {
  return onBothSides(a, b, cross(a, b, c), cross(a, b, d)) && onBothSides(c, d, cross(c, d, a), cross(c, d, b))
}

/** An end on the other's line isn't beyond it, though sums of turned places say so by a millionth of a millionth. */
function onBothSides(a: Point, b: Point, one: number, other: number) {
  if (one * other >= -1e-12) return false
  return Math.min(Math.abs(one), Math.abs(other)) > ON_EDGE * Math.hypot(b[0] - a[0], b[1] - a[1])
}

/** The smallest distance between the edges of two polygons, also when one lies inside the other. */
export function polygonDistance(one: Polygon, other: Polygon): number {
  const otherEdges = edges(other)
  let least = Infinity
  for (const [a, b] of edges(one)) {
    for (const [c, d] of otherEdges) {
      if (properCross(a, b, c, d)) return 0
      least = Math.min(
        least,
        pointDistance(a, c, d),
        pointDistance(b, c, d),
        pointDistance(c, a, b),
        pointDistance(d, a, b),
      )
    }
  }
  return least
}

/** The smallest box that holds all of these. */
export const boxAround = (boxes: readonly Box[]): Box => ({
  minX: Math.min(...boxes.map(({ minX }) => minX)),
  minY: Math.min(...boxes.map(({ minY }) => minY)),
  maxX: Math.max(...boxes.map(({ maxX }) => maxX)),
  maxY: Math.max(...boxes.map(({ maxY }) => maxY)),
})

/** The box with `margin` more on each side. */
export const grown = ({ minX, minY, maxX, maxY }: Box, margin: number): Box => {
  return { minX: minX - margin, minY: minY - margin, maxX: maxX + margin, maxY: maxY + margin }
}

/** How long an open way through some points is. */
export const wayLength = (way: readonly Point[]): number =>
  way.slice(1).reduce((sum, [x, y], index) => sum + Math.hypot(x - way[index]![0], y - way[index]![1]), 0)

/** What two boxes have in common. */
export const common = (a: Box, b: Box): Box => ({
  minX: Math.max(a.minX, b.minX),
  minY: Math.max(a.minY, b.minY),
  maxX: Math.min(a.maxX, b.maxX),
  maxY: Math.min(a.maxY, b.maxY),
})

/** How far two boxes are apart; nothing where they meet. */
export const boxDistance = (a: Box, b: Box): number =>
  Math.hypot(Math.max(0, a.minX - b.maxX, b.minX - a.maxX), Math.max(0, a.minY - b.maxY, b.minY - a.maxY))

/** The same of a place and a box. */
export const distanceToBox = ({ minX, minY, maxX, maxY }: Box, x: number, y: number): number =>
  Math.hypot(Math.max(minX - x, 0, x - maxX), Math.max(minY - y, 0, y - maxY))

/** Whether two boxes are further apart than `clearance` in x or y. */
export function apart(a: Box, b: Box, clearance = 0): boolean {
  return (
    a.maxX + clearance < b.minX ||
    b.maxX + clearance < a.minX ||
    a.maxY + clearance < b.minY ||
    b.maxY + clearance < a.minY
  )
}

/** Boxes that cover the same and don't touch each other. */
export function joinedBoxes(boxes: Iterable<Box>): Box[] {
  const joined: Box[] = []
  for (const box of boxes) {
    let larger = box
    const touching = () => joined.findIndex((other) => !apart(other, larger))
    for (let next = touching(); next >= 0; next = touching()) larger = boxAround([larger, ...joined.splice(next, 1)])
    joined.push(larger)
  }
  return joined
}

/** Whether two polygons overlap or come closer than `clearance`. Polygons that only touch don't overlap. */
export function overlap(one: Polygon, other: Polygon, clearance = 0): boolean {
  if (apart(bounds([one]), bounds([other]), clearance)) return false
  if (one.some((point) => inside(point, other, false)) || other.some((point) => inside(point, one, false))) return true
  const otherEdges = edges(other)
  if (edges(one).some(([a, b]) => otherEdges.some(([c, d]) => properCross(a, b, c, d)))) return true
  // Polygons that share edges overlap without a vertex inside the other or a crossing.
  const shared = (point: Point) => inside(point, one, false) && inside(point, other, false)
  if ([one, other].some((polygon) => samples(polygon).some(shared))) return true
  return clearance > 0 && polygonDistance(one, other) < clearance - CLEARANCE_SLACK
}

/** Points just beside the middle of each edge, on both sides, and the mean of all corners. */
function samples(polygon: Polygon): Point[] {
  const points: Point[] = []
  for (const [a, b] of edges(polygon)) {
    const length = Math.hypot(b[0] - a[0], b[1] - a[1])
    if (length <= ON_EDGE) continue
    const [x, y] = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]
    const [dx, dy] = [(-(b[1] - a[1]) / length) * 1e-5, ((b[0] - a[0]) / length) * 1e-5]
    points.push([x + dx, y + dy], [x - dx, y - dy])
  }
  const mean = (axis: 0 | 1) => polygon.reduce((sum, point) => sum + point[axis], 0) / polygon.length
  return [...points, [mean(0), mean(1)]]
}

/** What of a polygon lies on one side of a line along x or y: where `sign * (coordinate - bound)` isn't negative. */
export function clip(polygon: Polygon, axis: 0 | 1, bound: number, sign: 1 | -1): Polygon {
  const kept: Polygon = []
  for (let index = 0; index < polygon.length; index++) {
    const a = polygon[index] as Point
    const b = polygon[index + 1] ?? (polygon[0] as Point)
    const [isKept, isNextKept] = [sign * (a[axis] - bound) >= 0, sign * (b[axis] - bound) >= 0]
    if (isKept) kept.push(a)
    if (isKept !== isNextKept) kept.push(crossing(a, b, axis, bound))
  }
  return kept
}

/** Where the line between two points on different sides of a bound crosses it. */
function crossing(a: Point, b: Point, axis: 0 | 1, bound: number): Point {
  const [before, after] = [a[axis] - bound, b[axis] - bound]
  const along = before / (before - after)
  return [a[0] + (b[0] - a[0]) * along, a[1] + (b[1] - a[1]) * along]
}

/** The corners of the smallest convex outline around some points. */
export function hull(points: Point[]): Polygon {
  const sorted = points
    .toSorted((a, b) => a[0] - b[0] || a[1] - b[1])
    .filter(([x, y], index, all) => index === 0 || x !== all[index - 1]![0] || y !== all[index - 1]![1])
  if (sorted.length < 3) return sorted
  const side = (ordered: Point[]) => {
    const chain: Point[] = []
    for (const next of ordered) {
      while (chain.length > 1 && cross(chain.at(-2)!, chain.at(-1)!, next) <= 0) chain.pop()
      chain.push(next)
    }
    return chain.slice(0, -1)
  }
  return [...side(sorted), ...side(sorted.toReversed())]
}

/** What of a polygon lies in a box, with lines along the sides of that where it leaves it. */
export const within = (polygon: Polygon, { minX, minY, maxX, maxY }: Box): Polygon =>
  clip(clip(clip(clip(polygon, 0, minX, 1), 0, maxX, -1), 1, minY, 1), 1, maxY, -1)

/** The same, each piece by itself: no line leads over the gaps between them. */
export const piecesWithin = (polygon: Polygon, { minX, minY, maxX, maxY }: Box): Polygon[] =>
  piecesBeside(polygon, 0, minX, 1)
    .flatMap((piece) => piecesBeside(piece, 0, maxX, -1))
    .flatMap((piece) => piecesBeside(piece, 1, minY, 1))
    .flatMap((piece) => piecesBeside(piece, 1, maxY, -1))

/** What `clip` keeps, in pieces. */
function piecesBeside(polygon: Polygon, axis: 0 | 1, bound: number, sign: 1 | -1): Polygon[] {
  const isKept = (point: Point) => sign * (point[axis] - bound) >= 0
  const first = polygon.findIndex((point, index) => isKept(point) && !isKept(polygon.at(index - 1)!))
  if (first < 0) return polygon.some(isKept) ? [polygon] : []
  // Each from where the outline comes in to where it leaves again.
  const runs: Polygon[] = []
  let last = polygon.at(first - 1)!
  for (const corner of [...polygon.slice(first), ...polygon.slice(0, first)]) {
    if (isKept(corner) && !isKept(last)) runs.push([crossing(last, corner, axis, bound), corner])
    else if (isKept(corner)) runs.at(-1)!.push(corner)
    else if (isKept(last)) runs.at(-1)!.push(crossing(last, corner, axis, bound))
    last = corner
  }
  // Along the line, what is inside begins and ends by turns.
  const ends = runs
    .flatMap((run) =>
      [run[0]!, run.at(-1)!].map((point, index) => ({ run, at: point[1 - axis]!, leaves: index === 1 })),
    )
    .toSorted((one, other) => one.at - other.at)
  const next = new Map<Polygon, Polygon>()
  for (let end = ends.shift(); end; end = ends.shift()) {
    const { leaves, run } = end
    const [other] = ends.splice(
      ends.findIndex((one) => one.leaves !== leaves),
      1,
    )
    if (leaves) next.set(run, other!.run)
    else next.set(other!.run, run)
  }
  const pieces: Polygon[] = []
  for (let start of runs) {
    const piece: Polygon = []
    for (let run = next.get(start); run; run = next.get(start)) {
      next.delete(start)
      piece.push(...run)
      start = run
    }
    if (piece.length > 0) pieces.push(piece)
  }
  return pieces
}

/** The edge of a board with its cut-outs, and how many of its lines don't close. */
export interface Outline {
  loops: Polygon[]
  open: number
}

/** As long as the edge around them is open, cut-outs alone are no outline: parts would float beside a board of holes. */
export function boardOutline(lines: Point[][]): Outline {
  const { loops, open } = joinPieces(lines)
  const isEdgeOpen = open.length > 0 && loops.length > 0 && surrounds(bounds(open), bounds(loops))
  return { loops: isEdgeOpen ? [] : loops, open: open.length }
}

const surrounds = (outer: Box, inner: Box) =>
  outer.minX <= inner.minX && outer.minY <= inner.minY && outer.maxX >= inner.maxX && outer.maxY >= inner.maxY

/** Joins lines, each a row of points, to closed loops. The lines that don't close are `open`, as far as they could be joined. */
export function joinPieces(lines: Point[][], reach = NEAR): { loops: Polygon[]; open: Point[][] } {
  const remaining = lines.filter((line) => line.length > 0)
  const loops: Polygon[] = []
  const open: Point[][] = []
  for (let first = remaining.shift(); first; first = remaining.shift()) {
    const chain = [...first]
    const start = chain[0] as Point
    let end = chain.at(-1) as Point
    // Of several ends within reach the nearest goes on, so that lines shorter than the reach don't close on themselves.
    for (let next = takeNext(remaining, end, start, reach); next; next = takeNext(remaining, end, start, reach)) {
      chain.push(...next.slice(1))
      end = chain.at(-1) as Point
    }
    if (distance(start, end) >= reach) open.push(chain)
    else if (chain.length > 3) loops.push(chain.slice(0, -1))
  }
  return { loops, open }
}

/** Takes the line that goes on from `end`, turned that way; none when the chain's own start is as near. */
function takeNext(lines: Point[][], end: Point, start: Point, reach: number): Point[] | undefined {
  let least = distance(start, end)
  let found: { index: number; isTurned: boolean } | undefined
  for (let index = 0; index < lines.length && least > 0; index++) {
    const line = lines[index] as Point[]
    for (const isTurned of [false, true]) {
      const point = line.at(isTurned ? -1 : 0) as Point
      // An outline drawn in thousands of lines is compared millions of times, nearly always with points far away.
      if (Math.abs(point[0] - end[0]) >= reach) continue
      const gap = distance(point, end)
      if (gap >= Math.min(reach, least)) continue
      least = gap
      found = { index, isTurned }
    }
  }
  const [next] = found ? lines.splice(found.index, 1) : []
  return found?.isTurned ? next?.toReversed() : next
}

const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1])
