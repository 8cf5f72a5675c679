/*
 * Runs routeCable in a small cavity and checks which way it picks, when it finds none and when it
 * stops looking. The fixed cases share one cavity and one cable, so their expected numbers follow
 * from the same margins. The last test instead draws random cases and judges each result with
 * hasRoom, which works out the room for a way separately from the search.
 */
import { expect, test } from 'vitest'
import { routeCable, type SpaceBox, type SpacePoint } from './cable-route.ts'
import { segmentMeetsBox } from './segment-box.ts'

const cavity = { x: 0, y: 0, z: 0, width: 100, depth: 100, height: 50 }
const cable = { diameter: 2, bendRadius: 5 }
const at = (x: number, y: number, z: number) => ({ x, y, z })
const box = (x: number, y: number, z: number, width: number, depth: number, height: number) => ({
  ...at(x, y, z),
  width,
  depth,
  height,
})
/**
 * With a clearance of 1 the middle of the cable stays 2 / 2 + 1 = 2 from walls and obstacles, so x
 * and y run from 2 to 98 and z from 2 to 48.
 */
const route = (from: ReturnType<typeof at>, to: ReturnType<typeof at>, obstacles: ReturnType<typeof box>[] = []) =>
  routeCable(from, to, cavity, obstacles, cable, 1)

test('a straight way needs no room for bends', () => {
  // The ends differ only along x, so the corners of the direct way coincide with them and are
  // dropped. Without a bend, 2 mm is enough.
  const [from, to] = [at(10, 10, 10), at(12, 10, 10)]
  expect(route(from, to).route).toEqual({ points: [from, to], length: 2, bends: 0 })
})

test('of ways of the same length the first one counts: along x, then y, then z', () => {
  // All six orders are 30 + 30 + 20 = 80 long, and a later way replaces an earlier one only if it
  // is shorter.
  expect(route(at(10, 10, 10), at(40, 40, 30)).route?.points).toEqual([
    at(10, 10, 10),
    at(40, 10, 10),
    at(40, 40, 10),
    at(40, 40, 30),
  ])
})

test('bends need straight parts beside them', () => {
  // Only 8 mm along y: too short between two bends, long enough at an end.
  const points = route(at(10, 10, 10), at(40, 18, 30)).route?.points
  // Along x, y, z the 8 mm would need 5 + 5 for two bends. Along x, z, y they come last and need
  // only 5.
  expect(points).toEqual([at(10, 10, 10), at(40, 10, 10), at(40, 10, 30), at(40, 18, 30)])
})

test('goes around what is in the way, just far enough for its bends', () => {
  // 2 mm of cable and clearance, 5 mm of bend.
  const around = route(at(10, 50, 10), at(90, 50, 10), [box(40, 0, 0, 20, 60, 50)]).route
  // The obstacle ends at y = 60, and 60 + 2 + 5 leaves the bends just touching, so 0.01 is added.
  expect(around?.points.map(({ y }) => y)).toEqual([50, 67.01, 67.01, 50])
  expect(around?.length).toBeCloseTo(80 + 2 * 17.01)
})

test.each([
  ['begins beside a wall', at(1, 10, 10), []],
  ['begins in what it has to keep away from', at(10, 10, 10), [box(0, 0, 0, 100, 100, 8.5)]],
  ['is walled off', at(10, 10, 10), [box(40, 0, 0, 5, 100, 50)]],
])('there is no way for a cable that %s', (_case, from, obstacles) => {
  const search = route(from, at(90, 90, 30), obstacles)
  expect(search).toMatchObject({ route: null, limited: false })
  // The planes beside walls and obstacles count as tested even if an end is already blocked, so
  // the count passes the six direct orders.
  expect(search.tested).toBeGreaterThan(6)
})

test('gives up after 2400 ways and keeps the best so far', () => {
  // Each pin adds two planes along x. After the six direct ways 2394 / 6 = 399 planes remain, and
  // x alone uses them up.
  const pins = Array.from({ length: 250 }, (_, index) => box(20 + index / 10, 0, 0, 0.05, 1, 1))
  // The way around this wall turns at y = 87.01, a plane that is not reached before the limit.
  const wall = box(48, 0, 0, 4, 80, 50)
  expect(route(at(10, 50, 10), at(90, 50, 10), [wall, ...pins])).toMatchObject({
    route: null,
    tested: 2400,
    limited: true,
  })
  expect(route(at(10, 50, 10), at(90, 50, 10), pins)).toMatchObject({
    route: { length: 80 },
    tested: 2400,
    limited: true,
  })
})

/** Whether a way has room, asked of each of its parts and bends. */
function hasRoom(points: number[][], room: SpaceBox, obstacles: SpaceBox[], keepOut: number, radius: number): boolean {
  const corners = ({ x, y, z, width, depth, height }: SpaceBox, more: number): [number[], number[]] => [
    [x - more, y - more, z - more],
    [x + width + more, y + depth + more, z + height + more],
  ]
  const [low, high] = corners(room, -keepOut)
  return points.every((point, index) => {
    const before = points[index - 1]
    const isBend = index > 0 && index < points.length - 1
    // Only inner points are bends; the ends may lie right at the edge of the room.
    const reach = isBend ? radius : 0
    if (!point.every((value, axis) => value - reach >= low[axis]! && value + reach <= high[axis]!)) return false
    // From the third point on, the part also begins at a bend, so a middle part needs twice the
    // radius.
    const straight = reach + (index > 1 ? radius : 0)
    if (before && Math.hypot(...point.map((value, axis) => value - before[axis]!)) + 1e-6 < straight) return false
    return obstacles.every(
      (box) =>
        !segmentMeetsBox(before ?? point, point, ...corners(box, keepOut)) &&
        !(isBend && segmentMeetsBox(point, point, ...corners(box, keepOut + radius))),
    )
  })
}

test('a way that is found has room, and is direct wherever a direct one has', () => {
  // A fixed start gives the same 300 cases on every run, and the products stay small enough to be
  // exact.
  let state = 1
  const next = (below: number) => (state = (state * 48_271) % 2_147_483_647) % below
  const list = ({ x, y, z }: SpacePoint) => [x, y, z]
  const orders = [
    [0, 1],
    [0, 2],
    [1, 0],
    [1, 2],
    [2, 0],
    [2, 1],
  ]
  const wrong = Array.from({ length: 300 }, () => {
    const [from, to] = [0, 1].map(() => at(3 + next(94), 3 + next(94), 3 + next(44))) as [SpacePoint, SpacePoint]
    const obstacles = Array.from({ length: next(8) }, () =>
      box(next(90), next(90), next(30), 5 + next(30), 5 + next(30), 5 + next(30)),
    )
    const found = route(from, to, obstacles).route
    const [a, b] = [list(from), list(to)]
    // If the ends share a coordinate, one part has no length and hasRoom refuses it. Such a case
    // is then not held to the shortest length.
    const isDirect = orders.some(([first, second]) => {
      const one = a.map((value, axis) => (axis === first ? b[axis]! : value))
      const other = one.map((value, axis) => (axis === second ? b[axis]! : value))
      return hasRoom([a, one, other, b], cavity, obstacles, 2, 5)
    })
    const shortest = a.reduce((sum, value, axis) => sum + Math.abs(value - b[axis]!), 0)
    const isSound = !found || hasRoom(found.points.map(list), cavity, obstacles, 2, 5)
    // No route counts as infinitely long, so missing a direct way fails too.
    const isShort = !isDirect || Math.abs((found?.length ?? Infinity) - shortest) < 1e-6
    // Flattening drops the empty lists and keeps the failed cases, which the assertion then prints
    // with their input.
    return isSound && isShort ? [] : { from, to, obstacles, found }
  }).flat()
  expect(wrong).toEqual([])
})
