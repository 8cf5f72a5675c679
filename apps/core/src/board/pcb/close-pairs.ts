import {
  bounds,
  type Box,
  boxAround,
  encloses,
  enclosing,
  grown,
  type Point,
  pointDistance,
  properCross,
} from '@orvenix/common/polygons'
import { isPlace } from '../shapes.ts'

/** A way with round ends, as wide as twice its radius; filled, it is an area. A disc goes from its middle to its middle. */
export interface Outline {
  points: Point[]
  radius: number
  filled: boolean
  /** On which layers, where it doesn't lie on all of its body. */
  layers?: number
}

export const disc = (middle: Point, radius: number): Outline => ({ points: [middle, middle], radius, filled: false })

/** Something that takes room on some layers. */
export interface Body {
  /** One bit for each layer. */
  layers: number
  outlines: Outline[]
}

export interface ClosePair<T> {
  a: T
  b: T
  /** The room between the two; 0 when they touch or overlap. */
  gap: number
  /** Where they come closest. */
  at: Point
}

/** In millimetres. */
const CELL = 1
/** Long slanting edges go into the grid in parts, or they would lie over many squares that they don't touch. */
const LONGEST_PART = 4
const MOST_CELLS = 1_000_000
/** No board needs more room between two things. Damaged files may ask for so much that the search would never end. */
const WIDEST = 50

/**
 * Proximity search in a uniform grid: all pairs of bodies on a common layer that come closer to each other than is `wanted`,
 * by all or by one of the two, found without comparing each of thousands of tracks and pads with all others. `mayMatter`
 * tells which are worth a look. Between them it gives nothing now and then, so that its caller can pause.
 */
export function* closePairs<T extends Body>(
  bodies: readonly T[],
  wanted: number | ((body: T) => number),
  mayMatter?: (a: T, b: T) => boolean,
): Generator<ClosePair<T> | undefined> {
  // The largest first: what lies wholly inside another body, where no edges meet, then finds that one among the known.
  const sized = bodies
    .map((body) => ({ body, box: boxOf(body) }))
    .filter(({ box }) => isPlace(box.minX, box.minY, box.maxX, box.maxY))
    .toSorted((a, b) => boxSize(b.box) - boxSize(a.box))
  const all = bounds(
    sized.map(({ box }): Point[] => [
      [box.minX, box.minY],
      [box.maxX, box.maxY],
    ]),
  )
  const limits = sized.map(({ body }) => Math.min(typeof wanted === 'number' ? wanted : wanted(body), WIDEST))
  const edges = new Edges(
    all,
    sized.map(({ body }) => body),
    limits,
  )
  const areas = new Cells(all, AREA_CELL)
  const known: Area[] = []
  /** How close each of the others comes to the body in turn, as far as that is known. */
  const gaps = new Float64Array(sized.length).fill(Infinity)
  for (const [owner, { body }] of sized.entries()) {
    const found = new Map<number, ClosePair<T>>()
    const note = (other: number, gap: number, at: Point) => {
      gaps[other] = gap
      const pair = found.get(other)
      if (pair) Object.assign(pair, { gap, at })
      else found.set(other, { a: body, b: (sized[other] as { body: T }).body, gap, at })
    }
    const mayBeCloser = (other: number) =>
      gaps[other] !== 0 && (!mayMatter || mayMatter(body, (sized[other] as { body: T }).body))

    const limitOf = (other: number, limit: number) => (mayBeCloser(other) ? Math.min(limit, gaps[other] as number) : 0)
    for (const outline of body.outlines) edges.findNear(outline, outline.layers ?? body.layers, owner, limitOf, note)
    for (const { points, layers = body.layers } of body.outlines) {
      const [point] = points
      if (!point) continue
      const [x, y] = point
      areas.visit(x, y, x, y, (index) => {
        const area = known[index] as Area
        if ((area.layers & layers) === 0 || !mayBeCloser(area.owner) || !holds(area.box, point)) return
        area.holds ??= enclosing([area.points])
        if (area.holds(point)) note(area.owner, 0, point)
      })
    }
    yield* found.values()
    yield

    for (const other of found.keys()) gaps[other] = Infinity
    for (const outline of body.outlines) {
      edges.add(outline, outline.layers ?? body.layers, owner)
      const { filled, points } = outline
      if (!filled) continue
      const box = bounds([points])
      areas.add(known.length, box.minX, box.minY, box.maxX, box.maxY)
      known.push({ owner, layers: outline.layers ?? body.layers, box, points })
    }
  }
}

interface Area {
  owner: number
  layers: number
  box: Box
  points: Point[]
  holds?: (point: Point) => boolean
}

/** In millimetres. */
const AREA_CELL = 12

/** Numbers of things by the squares of a grid over which they lie. */
export class Cells {
  readonly #size: number
  readonly #left: number
  readonly #top: number
  readonly #columns: number
  readonly #rows: number
  readonly #cells: (number[] | undefined)[] = []

  constructor({ minX, minY, maxX, maxY }: Box, size: number) {
    const [width, height] = [Math.max(0, maxX - minX), Math.max(0, maxY - minY)]
    this.#size = Math.max(size, Math.sqrt((width * height) / MOST_CELLS), Math.max(width, height) / MOST_CELLS)
    this.#left = minX
    this.#top = minY
    this.#columns = Math.floor(width / this.#size) + 1
    this.#rows = Math.floor(height / this.#size) + 1
    this.#cells.length = this.#columns * this.#rows
  }

  add(thing: number, minX: number, minY: number, maxX: number, maxY: number): void {
    const [left, right] = [this.#column(minX), this.#column(maxX)]
    const bottom = this.#row(maxY)
    for (let row = this.#row(minY); row <= bottom; row++) {
      for (let cell = row * this.#columns + left; cell <= row * this.#columns + right; cell++) {
        const things = this.#cells[cell]
        if (things) things.push(thing)
        else this.#cells[cell] = [thing]
      }
    }
  }

  /** Visits what may reach into a box. A thing that lies over several squares comes several times. */
  visit(minX: number, minY: number, maxX: number, maxY: number, visit: (thing: number) => void): void {
    const [left, right] = [this.#column(minX), this.#column(maxX)]
    const bottom = this.#row(maxY)
    for (let row = this.#row(minY); row <= bottom; row++) {
      for (let cell = row * this.#columns + left; cell <= row * this.#columns + right; cell++) {
        const things = this.#cells[cell]
        if (things) for (let index = 0; index < things.length; index++) visit(things[index] as number)
      }
    }
  }

  #column(x: number): number {
    return Math.min(this.#columns - 1, Math.max(0, Math.floor((x - this.#left) / this.#size)))
  }

  #row(y: number): number {
    return Math.min(this.#rows - 1, Math.max(0, Math.floor((y - this.#top) / this.#size)))
  }
}

/** The edges of all bodies that are known by now. A board has a hundred thousand, so each is a row of numbers only. */
class Edges {
  readonly #cells: Cells
  /** Four for each: from x and y to x and y. */
  readonly #ends: Float64Array
  readonly #radius: Float64Array
  readonly #owner: Int32Array
  readonly #layers: Int32Array
  /** In which search each was last met. */
  readonly #met: Int32Array
  #count = 0
  #search = 0
  /** How far each owner looks around, and the least of that. */
  readonly #limits: readonly number[]
  readonly #least: number

  constructor(box: Box, bodies: readonly Body[], limits: readonly number[]) {
    const most = bodies.reduce(
      (sum, { outlines }) => sum + outlines.reduce((all, { points }) => all + points.length, 0),
      0,
    )
    this.#cells = new Cells(box, CELL)
    this.#ends = new Float64Array(4 * most)
    this.#radius = new Float64Array(most)
    this.#owner = new Int32Array(most)
    this.#layers = new Int32Array(most)
    this.#met = new Int32Array(most)
    this.#limits = limits
    this.#least = limits.reduce((least, limit) => Math.min(least, limit), WIDEST)
  }

  add(outline: Outline, layers: number, owner: number): void {
    const { radius } = outline
    // Those who look less far than this one have to find it, too.
    const more = radius + (this.#limits[owner] as number) - this.#least
    visitEdges(outline, (from, to) => {
      const edge = this.#count++
      const ends = this.#ends
      ends[4 * edge] = from[0]
      ends[4 * edge + 1] = from[1]
      ends[4 * edge + 2] = to[0]
      ends[4 * edge + 3] = to[1]
      this.#radius[edge] = radius
      this.#owner[edge] = owner
      this.#layers[edge] = layers
      visitParts(from, to, more, (minX, minY, maxX, maxY) => this.#cells.add(edge, minX, minY, maxX, maxY))
    })
  }

  /** Finds edges that are closer to an outline than `limitOf` their owners, which is never more than the `limit` it is given. */
  findNear(
    outline: Outline,
    layers: number,
    searcher: number,
    limitOf: (owner: number, limit: number) => number,
    note: (owner: number, gap: number, at: Point) => void,
  ): void {
    const { radius } = outline
    const own = this.#limits[searcher] as number
    visitEdges(outline, (from, to) => {
      const search = ++this.#search
      const [minX, maxX] = from[0] < to[0] ? [from[0], to[0]] : [to[0], from[0]]
      const [minY, maxY] = from[1] < to[1] ? [from[1], to[1]] : [to[1], from[1]]
      const meet = (edge: number) => {
        if (((this.#layers[edge] as number) & layers) === 0 || this.#met[edge] === search) return
        this.#met[edge] = search
        const owner = this.#owner[edge] as number
        const limit = Math.max(own, this.#limits[owner] as number)
        const around = this.#radius[edge] as number
        const reach = limit + radius + around
        const [startX, startY, endX, endY] = this.#endsOf(edge)
        if ((startX < endX ? startX : endX) - reach > maxX || (startX > endX ? startX : endX) + reach < minX) return
        if ((startY < endY ? startY : endY) - reach > maxY || (startY > endY ? startY : endY) + reach < minY) return
        const most = limitOf(owner, limit)
        if (most === 0) return
        const { distance, at } = edgeDistance(from, to, [startX, startY], [endX, endY])
        const gap = Math.max(0, distance - radius - around)
        if (gap < most) note(owner, gap, at)
      }
      visitParts(from, to, radius + own, (left, top, right, bottom) => {
        this.#cells.visit(left, top, right, bottom, meet)
      })
    })
  }

  #endsOf(edge: number): [number, number, number, number] {
    const [ends, first] = [this.#ends, 4 * edge]
    return [ends[first] as number, ends[first + 1] as number, ends[first + 2] as number, ends[first + 3] as number]
  }
}

/** The room between two outlines; 0 when they touch or one lies in the other. */
export function gapBetween(one: Outline, other: Outline): number {
  const isWithin = (inner: Outline, outer: Outline) => {
    const [point] = inner.points
    return outer.filled && point !== undefined && encloses(outer.points, point)
  }
  if (isWithin(one, other) || isWithin(other, one)) return 0
  let least = Infinity
  visitEdges(one, (from, to) =>
    visitEdges(other, (start, end) => {
      least = Math.min(least, edgeDistance(from, to, start, end).distance)
    }),
  )
  return Math.max(0, least - one.radius - other.radius)
}

function visitEdges({ points, filled }: Outline, visit: (from: Point, to: Point) => void): void {
  for (let index = 1; index < points.length; index++) visit(points[index - 1] as Point, points[index] as Point)
  if (filled && points.length > 1) visit(points.at(-1) as Point, points[0] as Point)
}

/** Visits boxes around the parts of a line that is as wide as twice a radius. */
function visitParts(
  [fromX, fromY]: Point,
  [toX, toY]: Point,
  radius: number,
  visit: (minX: number, minY: number, maxX: number, maxY: number) => void,
): void {
  const [dx, dy] = [toX - fromX, toY - fromY]
  const count = dx === 0 || dy === 0 ? 1 : Math.ceil(Math.hypot(dx, dy) / LONGEST_PART) || 1
  for (let part = 0; part < count; part++) {
    const [x, y] = [fromX + (dx * part) / count, fromY + (dy * part) / count]
    const [endX, endY] = [fromX + (dx * (part + 1)) / count, fromY + (dy * (part + 1)) / count]
    visit(
      Math.min(x, endX) - radius,
      Math.min(y, endY) - radius,
      Math.max(x, endX) + radius,
      Math.max(y, endY) + radius,
    )
  }
}

function edgeDistance(from: Point, to: Point, start: Point, end: Point): { distance: number; at: Point } {
  if (properCross(from, to, start, end)) return { distance: 0, at: from }
  let [distance, at] = [pointDistance(from, start, end), from]
  const compare = (found: number, point: Point) => {
    if (found < distance) [distance, at] = [found, point]
  }
  compare(pointDistance(to, start, end), to)
  compare(pointDistance(start, from, to), start)
  compare(pointDistance(end, from, to), end)
  return { distance, at }
}

export function boxOf({ outlines }: Body): Box {
  return boxAround(outlines.map(({ points, radius }) => grown(bounds([points]), radius)))
}

const boxSize = ({ minX, minY, maxX, maxY }: Box) => (maxX - minX) * (maxY - minY)

const holds = ({ minX, minY, maxX, maxY }: Box, [x, y]: Point) => x >= minX && x <= maxX && y >= minY && y <= maxY
