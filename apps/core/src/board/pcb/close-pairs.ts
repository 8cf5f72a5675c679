import { bounds, encloses, pointDistance, properCross, type Box, type Point } from '@orvenix/common/polygons'
import { isPlace } from '../shapes.ts'

/** A way with round ends, as wide as twice its radius; filled, it is an area. A disc goes from its middle to its middle. */
export interface Outline {
  points: Point[]
  radius: number
  filled: boolean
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

interface Edge {
  owner: number
  from: Point
  to: Point
  radius: number
}

interface Area {
  owner: number
  box: Box
  points: Point[]
}

/** In millimetres. */
const EDGE_CELL = 1.5
const AREA_CELL = 12
/** No board needs more room between two things. Damaged files may ask for so much that the search would never end. */
const WIDEST = 50

/**
 * All pairs of bodies on a common layer that come closer to each other than `wanted`, found without comparing each of
 * thousands of tracks and pads with all others. Between them it gives nothing now and then, so that its caller can pause.
 */
export function* closePairs<T extends Body>(bodies: readonly T[], wanted: number): Generator<ClosePair<T> | undefined> {
  const limit = Math.min(wanted, WIDEST)
  const edges = new Cells<Edge>(EDGE_CELL)
  const areas = new Cells<Area>(AREA_CELL)
  // The largest first: what lies wholly inside another body, where no edges meet, then finds that one among the known.
  const sized = bodies
    .map((body) => ({ body, box: boxOf(body) }))
    .filter(({ box }) => isPlace(box.minX, box.minY, box.maxX, box.maxY))
    .toSorted((a, b) => boxSize(b.box) - boxSize(a.box))
  for (const [owner, { body }] of sized.entries()) {
    const found = new Map<number, ClosePair<T>>()
    const note = (other: number, gap: number, at: Point) => {
      const known = found.get(other)
      if (!known) found.set(other, { a: body, b: (sized[other] as { body: T }).body, gap, at })
      else if (gap < known.gap) Object.assign(known, { gap, at })
    }
    const sharesLayer = (other: number) => ((sized[other] as { body: T }).body.layers & body.layers) !== 0

    const own = body.outlines.flatMap((outline) => pieces(outline).map((piece) => ({ ...piece, owner })))
    for (const edge of own) {
      for (const other of edges.near(edgeBox(edge, limit))) {
        if (!sharesLayer(other.owner)) continue
        const { distance, at } = edgeDistance(edge, other)
        const gap = distance - edge.radius - other.radius
        if (gap < limit) note(other.owner, Math.max(0, gap), at)
      }
    }
    for (const [point] of body.outlines.map(({ points }) => points)) {
      if (!point) continue
      for (const area of areas.near(bounds([[point]]))) {
        const isFree = sharesLayer(area.owner) && found.get(area.owner)?.gap !== 0
        if (isFree && holds(area.box, point) && encloses(area.points, point)) note(area.owner, 0, point)
      }
    }
    yield* found.values()
    yield

    for (const edge of own) edges.add(edgeBox(edge, 0), edge)
    for (const { filled, points } of body.outlines) {
      if (filled) areas.add(bounds([points]), { owner, box: bounds([points]), points })
    }
  }
}

/** Things by the squares of a grid over which they lie. */
class Cells<T> {
  readonly #size: number
  readonly #cells = new Map<number, T[]>()

  constructor(size: number) {
    this.#size = size
  }

  add(box: Box, item: T): void {
    for (const key of this.#keys(box)) {
      const cell = this.#cells.get(key)
      if (cell) cell.push(item)
      else this.#cells.set(key, [item])
    }
  }

  /** What may reach into the box. A thing that lies over several squares comes several times. */
  *near(box: Box): Generator<T> {
    for (const key of this.#keys(box)) yield* this.#cells.get(key) ?? []
  }

  *#keys({ minX, minY, maxX, maxY }: Box): Generator<number> {
    const [left, right] = [Math.floor(minX / this.#size), Math.floor(maxX / this.#size)]
    const [top, bottom] = [Math.floor(minY / this.#size), Math.floor(maxY / this.#size)]
    for (let y = top; y <= bottom; y++) for (let x = left; x <= right; x++) yield y * 65_536 + x
  }
}

/** The edges of an outline. Long ones come in pieces, or a slanting one would lie over many squares that it doesn't touch. */
function pieces({ points, radius, filled }: Outline): Omit<Edge, 'owner'>[] {
  const way = filled ? [...points, ...points.slice(0, 1)] : points
  return way.slice(1).flatMap((end, index) => {
    const start = way[index] as Point
    const [dx, dy] = [end[0] - start[0], end[1] - start[1]]
    const count = dx === 0 || dy === 0 ? 1 : Math.ceil(Math.hypot(dx, dy) / (4 * EDGE_CELL)) || 1
    const at = (step: number): Point => [start[0] + (dx * step) / count, start[1] + (dy * step) / count]
    return Array.from({ length: count }, (_, step) => ({ from: at(step), to: at(step + 1), radius }))
  })
}

const edgeBox = ({ from, to, radius }: Omit<Edge, 'owner'>, more: number): Box => ({
  minX: Math.min(from[0], to[0]) - radius - more,
  minY: Math.min(from[1], to[1]) - radius - more,
  maxX: Math.max(from[0], to[0]) + radius + more,
  maxY: Math.max(from[1], to[1]) + radius + more,
})

function edgeDistance(a: Edge, b: Edge): { distance: number; at: Point } {
  if (properCross(a.from, a.to, b.from, b.to)) return { distance: 0, at: a.from }
  let distance = Infinity
  let at = a.from
  for (const [point, edge] of [
    [a.from, b],
    [a.to, b],
    [b.from, a],
    [b.to, a],
  ] as const) {
    const found = pointDistance(point, edge.from, edge.to)
    if (found < distance) [distance, at] = [found, point]
  }
  return { distance, at }
}

export function boxOf({ outlines }: Body): Box {
  const boxes = outlines.map(({ points, radius }) => {
    const { minX, minY, maxX, maxY } = bounds([points])
    return { minX: minX - radius, minY: minY - radius, maxX: maxX + radius, maxY: maxY + radius }
  })
  return {
    minX: Math.min(...boxes.map((box) => box.minX)),
    minY: Math.min(...boxes.map((box) => box.minY)),
    maxX: Math.max(...boxes.map((box) => box.maxX)),
    maxY: Math.max(...boxes.map((box) => box.maxY)),
  }
}

const boxSize = ({ minX, minY, maxX, maxY }: Box) => (maxX - minX) * (maxY - minY)

const holds = ({ minX, minY, maxX, maxY }: Box, [x, y]: Point) => x >= minX && x <= maxX && y >= minY && y <= maxY
