// Finds a way for a cable through a case. It runs along the axes, so that the box around each of its parts is that part.

export interface SpacePoint {
  x: number
  y: number
  z: number
}

/** `x`, `y` and `z` are its lowest corner. */
export interface SpaceBox extends SpacePoint {
  width: number
  depth: number
  height: number
}

export interface CableRoute {
  points: SpacePoint[]
  length: number
  bends: number
}

export interface CableRouteSearch {
  /** The shortest that was found. */
  route: CableRoute | null
  /** How many ways were looked at. */
  tested: number
  /** Whether there were too many for all of them. */
  limited: boolean
}

/** The coordinates of a point, in the order of the axes. */
type Place = readonly [number, number, number]
/** The lowest corner of a box and its highest one. */
type Room = readonly [...Place, ...Place]

const AXES = [0, 1, 2] as const
/** Along which axis a way runs first, second and last. */
const ORDERS = [
  [0, 1, 2],
  [0, 2, 1],
  [1, 0, 2],
  [1, 2, 0],
  [2, 0, 1],
  [2, 1, 0],
] as const
const MOST_TESTED = 2400
/** Shorter differences between lengths don't count. */
const SLACK = 1e-6
/** From a bend to whatever it passes. */
const PASSING = 0.01

/**
 * Looks for the shortest way from `a` to `b` that keeps `clearance` from the walls of the cavity and all obstacles, with room
 * for its bends. First the direct ways are tried, then those that go out to a plane beside an obstacle or a wall.
 */
export function routeCable(
  a: SpacePoint,
  b: SpacePoint,
  cavity: SpaceBox,
  obstacles: readonly SpaceBox[],
  { diameter, bendRadius }: { diameter: number; bendRadius: number },
  clearance: number,
): CableRouteSearch {
  const keepOut = diameter / 2 + clearance
  const from = placeOf(a)
  const to = placeOf(b)
  const surroundings = { room: roomOf(cavity, -keepOut), blocked: blockedBy(obstacles, keepOut), bendRadius }
  const [wayOut, wayIn] = [freeWays(from, surroundings.blocked), freeWays(to, surroundings.blocked)]
  let best: { points: Place[]; length: number } | undefined
  const isShorter = (length: number) => !best || length < best.length - SLACK
  const consider = (way: Place[]) => {
    const points = simplify(way)
    const length = lengthOf(points)
    if (isShorter(length) && isFree(points, surroundings)) best = { points, length }
  }

  if (wayOut && wayIn) for (const order of ORDERS) consider(dogleg(from, to, order))
  let tested = ORDERS.length
  for (const axis of AXES) {
    const most = (MOST_TESTED - tested) / ORDERS.length
    for (const plane of planesOf(axis, surroundings, most)) {
      // Each order counts, though within a plane only two of them differ.
      tested += ORDERS.length
      if (!wayOut || !wayIn || !isWithin(plane, wayOut[axis]) || !isWithin(plane, wayIn[axis])) continue
      const [entry, exit] = [movedTo(from, axis, plane), movedTo(to, axis, plane)]
      if (!isShorter(lengthOf([from, entry]) + lengthOf(dogleg(entry, exit, ORDERS[0])) + lengthOf([exit, to])))
        continue
      for (const order of [ORDERS[0], ORDERS[5]]) consider([from, ...dogleg(entry, exit, order), to])
    }
  }
  const route = best && {
    points: best.points.map(([x, y, z]) => ({ x, y, z })),
    length: best.length,
    bends: best.points.length - 2,
  }
  return { route: route ?? null, tested, limited: tested >= MOST_TESTED }
}

interface Surroundings {
  /** Where the middle of the cable may lie. */
  room: Room
  /** Where it may not: six numbers for each obstacle, as in `Room`. */
  blocked: Float64Array
  bendRadius: number
}

const placeOf = ({ x, y, z }: SpacePoint): Place => [x, y, z]

const roomOf = ({ x, y, z, width, depth, height }: SpaceBox, more: number): Room => [
  x - more,
  y - more,
  z - more,
  x + width + more,
  y + depth + more,
  z + height + more,
]

function blockedBy(obstacles: readonly SpaceBox[], keepOut: number): Float64Array {
  const blocked = new Float64Array(obstacles.length * 6)
  for (const [index, { x, y, z, width, depth, height }] of obstacles.entries()) {
    const at = index * 6
    blocked[at] = x - keepOut
    blocked[at + 1] = y - keepOut
    blocked[at + 2] = z - keepOut
    blocked[at + 3] = x + width + keepOut
    blocked[at + 4] = y + depth + keepOut
    blocked[at + 5] = z + height + keepOut
  }
  return blocked
}

/** How far one gets from a point along each axis, as the coordinates of what is in the way; undefined in an obstacle. */
function freeWays(point: Place, blocked: Float64Array): [number, number][] | undefined {
  const ways = AXES.map((): [number, number] => [-Infinity, Infinity])
  for (let at = 0; at < blocked.length; at += 6) {
    let beside = -1
    let count = 0
    for (const axis of AXES) {
      if (point[axis] >= blocked[at + axis]! && point[axis] <= blocked[at + axis + 3]!) continue
      beside = axis
      count++
    }
    if (count === 0) return undefined
    const way = ways[beside]!
    if (count > 1) continue
    if (blocked[at + beside]! > point[beside]!) way[1] = Math.min(way[1], blocked[at + beside]!)
    else way[0] = Math.max(way[0], blocked[at + beside + 3]!)
  }
  return ways
}

const isWithin = (value: number, way: readonly [number, number] | undefined) =>
  way !== undefined && value > way[0] && value < way[1]

/** The first places where ways may turn aside: at the walls, and just before and behind each obstacle. */
function planesOf(axis: 0 | 1 | 2, { room, blocked, bendRadius }: Surroundings, most: number): number[] {
  const planes = new Set([room[axis] + bendRadius, room[axis + 3]! - bendRadius])
  for (let at = axis; at < blocked.length && planes.size < most; at += 6) {
    planes.add(blocked[at]! - bendRadius - PASSING)
    planes.add(blocked[at + 3]! + bendRadius + PASSING)
  }
  return [...planes].slice(0, most)
}

function movedTo(point: Place, axis: 0 | 1 | 2, value: number): Place {
  return [axis === 0 ? value : point[0], axis === 1 ? value : point[1], axis === 2 ? value : point[2]]
}

/** From one point to another along one axis at a time. */
function dogleg(from: Place, to: Place, order: (typeof ORDERS)[number]): Place[] {
  const first = movedTo(from, order[0], to[order[0]])
  return [from, first, movedTo(first, order[1], to[order[1]]), to]
}

/** Leaves out points that are repeated, or on the way from one to the next. Where the way doubles back its point stays. */
function simplify(points: readonly Place[]): Place[] {
  const kept: Place[] = []
  for (const point of points) {
    const last = kept.at(-1)
    if (last && distance(last, point) < SLACK) continue
    const before = kept.at(-2)
    if (last && before && distance(before, last) + distance(last, point) - distance(before, point) < SLACK) kept.pop()
    kept.push(point)
  }
  return kept
}

const distance = (a: Place, b: Place) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2])

const lengthOf = (points: readonly Place[]) =>
  points.reduce((sum, point, index) => sum + (index > 0 ? distance(points[index - 1]!, point) : 0), 0)

function isFree(points: readonly Place[], { room, blocked, bendRadius }: Surroundings): boolean {
  const last = points.length - 1
  if (last < 1) return false
  const [lowest, highest] = [[...points[0]!], [...points[0]!]]
  for (const [index, point] of points.entries()) {
    const isBend = index > 0 && index < last
    const margin = isBend ? bendRadius : 0
    for (const axis of AXES) {
      if (point[axis] - margin < room[axis] || point[axis] + margin > room[axis + 3]!) return false
      lowest[axis] = Math.min(lowest[axis]!, point[axis] - margin)
      highest[axis] = Math.max(highest[axis]!, point[axis] + margin)
    }
    // A bend takes its radius from the straight parts on both sides.
    const straight = (index > 1 ? bendRadius : 0) + (isBend ? bendRadius : 0)
    if (index > 0 && distance(points[index - 1]!, point) + SLACK < straight) return false
  }
  for (let at = 0; at < blocked.length; at += 6) {
    if (!touches(blocked, at, lowest, highest, 0)) continue
    for (let index = 1; index <= last; index++) {
      const [start, end] = [points[index - 1]!, points[index]!]
      if (touches(blocked, at, start, end, 0)) return false
      if (index < last && touches(blocked, at, end, end, bendRadius)) return false
    }
  }
  return true
}

/** Whether the box between two corners comes within `margin` of an obstacle. */
function touches(
  blocked: Float64Array,
  at: number,
  one: readonly number[],
  other: readonly number[],
  margin: number,
): boolean {
  for (const axis of AXES) {
    const [p, q] = [one[axis]!, other[axis]!]
    if ((p < q ? q : p) < blocked[at + axis]! - margin || (p < q ? p : q) > blocked[at + axis + 3]! + margin)
      return false
  }
  return true
}
