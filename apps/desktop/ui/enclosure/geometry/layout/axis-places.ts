import { FIT_SLACK } from '@orvenix/common/board-in-case'

/** What it costs when a port can't reach its wall, and for each millimetre between them. */
const [MISSED, GAP] = [1e7, 1e3]
/** Beside an obstacle: rounding must not put a board into it. */
const ASIDE = 1e-3

/** A board along one axis. */
export interface Extent {
  length: number
  /** How much farther than the board the wall reaches that it needs for its openings. */
  before: number
  behind: number
  ports: PortFront[]
  /** Where it has to lie. */
  place?: number
}

/** A port that looks along an axis. */
export interface PortFront {
  /** Whether its wall is the one at the far end. */
  isFar: boolean
  /** How far it lies behind the board's own edge. */
  depth: number
  widestGap: number
  /** Its opening would reach into the floor or the lid. */
  isMisplaced: boolean
}

interface Surroundings {
  margin: number
  boardGap: number
  /** Lid screws like boards in the middle. */
  hasScrews: boolean
  obstacles: { from: number; to: number }[]
}

/** Along one axis of the case. */
interface Span {
  size: number
  weight: number
  /** Between these a board may begin. */
  first: number
  last: number
}

/** One axis of a case that is being filled: what is taken along it, and where the next board may begin. */
export class AxisPlaces {
  /** Each board that has been placed, with the gap around it. */
  readonly starts: Float64Array
  readonly ends: Float64Array
  /** The places for the next board, the best first, with what each of them costs. */
  readonly at: Float64Array
  readonly cost: Float64Array
  count = 0
  readonly #surroundings: Surroundings

  constructor(boards: number, surroundings: Surroundings) {
    const most = 3 + 2 * (boards + surroundings.obstacles.length)
    this.starts = new Float64Array(boards)
    this.ends = new Float64Array(boards)
    this.at = new Float64Array(most)
    this.cost = new Float64Array(most)
    this.#surroundings = surroundings
  }

  take(board: number, place: number, length: number) {
    const { boardGap } = this.#surroundings
    this.starts[board] = place - boardGap
    this.ends[board] = place + length + boardGap
  }

  /** Finds the places beside as many boards as are `placed`, in a case of this size. A millimetre from its corner costs `weight`. */
  find(extent: Extent, size: number, weight: number, placed: number) {
    const { margin, hasScrews, obstacles } = this.#surroundings
    const { length, before, behind, place } = extent
    const span = { size, weight, first: margin + before, last: size - margin - length - behind }
    this.count = 0
    if (place !== undefined) return this.#add(place, extent, span)
    this.#add(span.first, extent, span)
    this.#add(span.last, extent, span)
    if (hasScrews) this.#add((size - length) / 2, extent, span)
    for (let board = 0; board < placed; board++) {
      this.#add(this.ends[board]!, extent, span)
      this.#add(this.starts[board]! - length, extent, span)
    }
    for (const { from, to } of obstacles) {
      this.#add(from - length - margin - ASIDE, extent, span)
      this.#add(to + margin + ASIDE, extent, span)
    }
  }

  #add(place: number, { length, ports }: Extent, { size, weight, first, last }: Span) {
    if (place < first - FIT_SLACK || place > last + FIT_SLACK) return
    let cost = place * weight
    for (const port of ports) {
      const gap = port.depth + (port.isFar ? size - place - length : place)
      const isMissed = gap > port.widestGap
      if (!isMissed && port.isMisplaced) return
      cost += gap * GAP + (isMissed ? MISSED : 0)
    }
    const { at, cost: costs } = this
    let index = this.count++
    for (; index > 0 && costs[index - 1]! > cost; index--) {
      costs[index] = costs[index - 1]!
      at[index] = at[index - 1]!
    }
    costs[index] = cost
    at[index] = place
  }
}
