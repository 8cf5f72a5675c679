import { bounds, type Box, type Point, type Polygon } from '@orvenix/common/polygons'
import type { Outline } from './close-pairs.ts'

/** In millimetres, the finest first. */
const PITCHES = [0.05, 0.1, 0.2, 0.25, 0.5]
const MOST_CELLS = 1_000_000

/**
 * The routing grid: places in even distances over a part of a board, such as those where tracks may run. Its lines lie on
 * round millimetres, or on a `knot`.
 */
export class BoardGrid {
  readonly pitch: number
  readonly columns: number
  readonly rows: number
  /** The first column and row, counted from the knot. */
  readonly #left: number
  readonly #top: number
  readonly #knot: Point

  constructor(
    { minX, minY, maxX, maxY }: Box,
    finest: number,
    knot: Point = [0, 0],
    pitches: readonly number[] = PITCHES,
  ) {
    const area = (maxX - minX) * (maxY - minY)
    this.pitch =
      pitches.find((pitch) => pitch >= finest && area / pitch ** 2 < MOST_CELLS) ?? Math.sqrt(area / MOST_CELLS)
    this.#knot = knot
    this.#left = Math.floor((minX - knot[0]) / this.pitch)
    this.#top = Math.floor((minY - knot[1]) / this.pitch)
    this.columns = Math.ceil((maxX - knot[0]) / this.pitch) - this.#left + 1
    this.rows = Math.ceil((maxY - knot[1]) / this.pitch) - this.#top + 1
  }

  /** A place in steps of the grid from its first column and row. */
  #steps(x: number, y: number): Point {
    return [(x - this.#knot[0]) / this.pitch - this.#left, (y - this.#knot[1]) / this.pitch - this.#top]
  }

  get size(): number {
    return this.columns * this.rows
  }

  /** Whether a place lies in the part of the board over which the grid goes. */
  holds([x, y]: Point): boolean {
    const [column, row] = this.#steps(x, y).map(Math.round) as Point
    return column >= 0 && column < this.columns && row >= 0 && row < this.rows
  }

  /** The cell nearest to a place on the grid. */
  cellAt([x, y]: Point): number {
    const [column, row] = this.#steps(x, y).map(Math.round) as Point
    return Math.min(this.rows - 1, Math.max(0, row)) * this.columns + Math.min(this.columns - 1, Math.max(0, column))
  }

  placeOf(cell: number): Point {
    const column = cell % this.columns
    const row = (cell - column) / this.columns
    return [(column + this.#left) * this.pitch + this.#knot[0], (row + this.#top) * this.pitch + this.#knot[1]]
  }

  /** Visits the cells whose middle lies in an outline or closer to it than `reach`; some more than once. */
  visitNear({ points, radius, filled }: Outline, reach: number, visit: (cell: number) => void): void {
    const distance = radius + reach
    const way = filled ? [...points, ...points.slice(0, 1)] : points
    for (let index = 1; index < way.length; index++) {
      this.#visitAlong(way[index - 1] as Point, way[index] as Point, distance, visit)
    }
    if (filled) this.visitInside([points], visit)
  }

  /** Visits what is closer than a distance to one of the cells over which a way leads, straight or slanting. */
  visitAround(way: readonly Point[], distance: number, visit: (cell: number) => void): void {
    const reach = Math.ceil(distance / this.pitch)
    const halves = Array.from(
      { length: 2 * reach + 1 },
      (_, index) => Math.sqrt(distance ** 2 - ((index - reach) * this.pitch) ** 2) / this.pitch,
    )
    for (let index = 1; index < way.length; index++) {
      const [from, to] = [way[index - 1] as Point, way[index] as Point].map(([x, y]) =>
        this.#steps(x, y).map(Math.round),
      ) as [Point, Point]
      const [upper, lower] = from[1] <= to[1] ? [from, to] : [to, from]
      const isFlat = upper[1] === lower[1]
      const aside = isFlat ? 0 : (lower[0] - upper[0]) / (lower[1] - upper[1])
      const [top, bottom] = [Math.max(0, upper[1] - reach), Math.min(this.rows - 1, lower[1] + reach)]
      for (let row = top; row <= bottom; row++) {
        let [least, most] = [Infinity, -Infinity]
        const [first, last] = [Math.max(upper[1], row - reach), Math.min(lower[1], row + reach)]
        for (let at = first; at <= last; at++) {
          const half = halves[at - row + reach] as number
          if (!(half > 0)) continue
          const column = upper[0] + aside * (at - upper[1])
          if (column - half < least) least = column - half
          if (column + half > most) most = column + half
          if (isFlat) [least, most] = [Math.min(upper[0], lower[0]) - half, Math.max(upper[0], lower[0]) + half]
        }
        const right = Math.min(this.columns - 1, Math.ceil(most) - 1)
        for (let column = Math.max(0, Math.floor(least) + 1); column <= right; column++)
          visit(row * this.columns + column)
      }
    }
  }

  /** Visits row by row what is closer to a line than a distance: in each, that is a single stretch. */
  #visitAlong([fromX, fromY]: Point, [toX, toY]: Point, distance: number, visit: (cell: number) => void) {
    const { columns, rows, pitch } = this
    const [dx, dy] = [toX - fromX, toY - fromY]
    const length = Math.hypot(dx, dy)
    const top = this.#steps(0, Math.min(fromY, toY) - distance)[1]
    const bottom = Math.min(rows - 1, Math.floor(this.#steps(0, Math.max(fromY, toY) + distance)[1]))
    for (let row = Math.max(0, Math.ceil(top)); row <= bottom; row++) {
      const y = (row + this.#top) * pitch + this.#knot[1]
      let [least, most] = [Infinity, -Infinity]
      const reach = (x: number, half: number) => {
        if (x - half < least) least = x - half
        if (x + half > most) most = x + half
      }
      if (Math.abs(y - fromY) < distance) reach(fromX, Math.sqrt(distance ** 2 - (y - fromY) ** 2))
      if (Math.abs(y - toY) < distance) reach(toX, Math.sqrt(distance ** 2 - (y - toY) ** 2))
      if (length > 0) {
        // The sides of the line, where they cross the row.
        const [asideX, asideY] = [(-dy / length) * distance, (dx / length) * distance]
        for (const side of [-1, 1]) {
          const along = dy === 0 ? -1 : (y - fromY - side * asideY) / dy
          if (along >= 0 && along <= 1) reach(fromX + side * asideX + along * dx, 0)
        }
      }
      const left = (least - this.#knot[0]) / pitch - this.#left
      const right = (most - this.#knot[0]) / pitch - this.#left
      const first = Math.max(0, Math.floor(left) + 1)
      const last = Math.min(columns - 1, Math.ceil(right) - 1)
      for (let column = first; column <= last; column++) visit(row * columns + column)
    }
  }

  /** Visits the cells that lie in polygons, but not in a polygon within a polygon. */
  visitInside(polygons: Polygon[], visit: (cell: number) => void): void {
    const { minY, maxY } = bounds(polygons)
    const last = Math.min(this.rows - 1, Math.floor(this.#steps(0, maxY)[1]))
    for (let row = Math.max(0, Math.ceil(this.#steps(0, minY)[1])); row <= last; row++) {
      const y = (row + this.#top) * this.pitch + this.#knot[1]
      const crossings: number[] = []
      for (const polygon of polygons) {
        let a = polygon.at(-1) as Point
        for (const b of polygon) {
          if (a[1] > y !== b[1] > y) crossings.push(a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1]))
          a = b
        }
      }
      crossings.sort((a, b) => a - b)
      for (let index = 1; index < crossings.length; index += 2) {
        const from = Math.max(0, Math.ceil(this.#steps(crossings[index - 1] as number, 0)[0]))
        const to = Math.min(this.columns - 1, Math.floor(this.#steps(crossings[index] as number, 0)[0]))
        for (let column = from; column <= to; column++) visit(row * this.columns + column)
      }
    }
  }
}
