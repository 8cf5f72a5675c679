import { bounds, type Point, type Polygon } from '@orvenix/common/polygons'

interface Corner {
  at: Point
  next: Corner
}

/** Keyhole cuts: boards store filled areas without holes, so a cut leads from each hole to the edge and back. */
export function withoutHoles([edge = [], ...holes]: Polygon[]): Polygon {
  if (holes.length === 0) return edge
  const rows = new Rows(edge)
  const first = ringOf(edge)
  rows.add(first)
  // From left to right, so that each cut meets only what belongs to the outline by then.
  for (const hole of holes.map(fromLeftmost).toSorted((a, b) => (a[0] as Point)[0] - (b[0] as Point)[0])) {
    const start = ringOf(hole)
    const cut = rows.edgeToTheLeft(start.at)
    if (!cut) continue
    rows.add(start)
    const back: Corner = { at: cut.at, next: cut.corner.next }
    let last = start
    while (last.next !== start) last = last.next
    last.next = { at: start.at, next: back }
    cut.corner.next = { at: cut.at, next: start }
    rows.addEdge(back)
  }
  const outline: Point[] = [first.at]
  for (let corner = first.next; corner !== first; corner = corner.next) outline.push(corner.at)
  return outline
}

function fromLeftmost(hole: Polygon): Polygon {
  const start = hole.reduce((least, [x], index) => (x < (hole[least] as Point)[0] ? index : least), 0)
  return [...hole.slice(start), ...hole.slice(0, start)]
}

function ringOf(polygon: Polygon): Corner {
  const corners = polygon.map((at) => ({ at }) as Corner)
  for (const [index, corner] of corners.entries()) corner.next = corners[(index + 1) % corners.length] as Corner
  return corners[0] as Corner
}

const COUNT = 1024

/** The edges of an outline by their height: patterns have tens of thousands of holes. */
class Rows {
  readonly #rows: Corner[][] = Array.from({ length: COUNT }, () => [])
  readonly #top: number
  readonly #height: number

  constructor(edge: Polygon) {
    const { minY, maxY } = bounds([edge])
    this.#top = minY
    this.#height = (maxY - minY) / COUNT || 1
  }

  #rowOf(y: number): number {
    return Math.min(COUNT - 1, Math.max(0, Math.floor((y - this.#top) / this.#height)))
  }

  /** All edges of a ring. */
  add(first: Corner): void {
    let corner = first
    do {
      this.addEdge(corner)
      corner = corner.next
    } while (corner !== first)
  }

  /** The edge that begins at a corner. */
  addEdge(corner: Corner): void {
    const [from, to] = [this.#rowOf(corner.at[1]), this.#rowOf(corner.next.at[1])]
    for (let row = Math.min(from, to); row <= Math.max(from, to); row++) this.#rows[row]?.push(corner)
  }

  /** Where a line to the left first meets an edge, and the corner at which that begins. */
  edgeToTheLeft([x, y]: Point): { at: Point; corner: Corner } | undefined {
    let [nearest, found]: [number, Corner | undefined] = [-Infinity, undefined]
    for (const corner of this.#rows[this.#rowOf(y)] ?? []) {
      const [a, b] = [corner.at, corner.next.at]
      if (a[1] > y === b[1] > y) continue
      const crossing = a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1])
      if (crossing < x && crossing > nearest) [nearest, found] = [crossing, corner]
    }
    return found && { at: [nearest, y], corner: found }
  }
}
