import { FIT_SLACK, overlap, shift } from '@orvenix/common/board-in-case'
import type { Box } from '@orvenix/common/polygons'
import type { EnclosureDesign, MechanicalBox } from '@orvenix/model/enclosure'
import { AxisPlaces } from './axis-places.ts'
import type { LayoutOption, PlacedBoard } from './layout-records.ts'
import { LugRoom } from './lug-room.ts'
import type { Spacing } from './spacing.ts'
import { type Turned, turnedBoards } from './turned-board.ts'

// Each board goes to the best of a few places: along the walls, beside other boards and beside obstacles. There are millions
// of them to look at, so what depends on x or y alone is summed up first, and the best places are looked at before others.

/** What each millimetre between the ends of a cable costs. */
const CABLE = 100
/** Smaller differences come from rounding. The place that was found first stays. */
const TIE = 1e-6

/** Where the corner of a turned board lies. */
interface Place {
  turned: Turned
  x: number
  y: number
}

interface Obstacle {
  box: MechanicalBox
  /** From the corner of the inside. */
  room: Box
}

/** Places the boards of a design in cases of any size. */
export class BoardPlacer {
  readonly #design: EnclosureDesign
  readonly #spacing: Spacing
  readonly #boards: Turned[][]
  readonly #obstacles: Obstacle[]
  readonly #columns: AxisPlaces
  readonly #rows: AxisPlaces
  /** How many boards have been placed. */
  #placed = 0
  /** Those of them that are in the way in a row. */
  readonly #beside: Uint8Array
  #besideCount = 0

  constructor(design: EnclosureDesign, boards: LayoutOption[][], spacing: Spacing) {
    const { space, obstacles, closure } = design
    this.#design = design
    this.#spacing = spacing
    this.#boards = turnedBoards(design, boards, spacing)
    this.#obstacles = obstacles.map((box) => {
      const [minX, minY] = [box.x - space.x, box.y - space.y]
      return { box, room: { minX, minY, maxX: minX + box.width, maxY: minY + box.depth } }
    })
    const hasScrews = closure?.kind === 'screws'
    const axis = (from: 'minX' | 'minY', to: 'maxX' | 'maxY') => {
      const ranges = this.#obstacles.map(({ room }) => ({ from: room[from], to: room[to] }))
      return new AxisPlaces(boards.length, { ...spacing, hasScrews, obstacles: ranges })
    }
    this.#columns = axis('minX', 'maxX')
    this.#rows = axis('minY', 'maxY')
    this.#beside = new Uint8Array(boards.length)
  }

  /** One board after another, by their numbers; undefined as soon as one finds no place. */
  place(order: readonly number[], width: number, depth: number): PlacedBoard[] | undefined {
    const places: Place[] = []
    const placed: PlacedBoard[] = []
    const isScrewed = this.#design.closure?.kind === 'screws'
    const lugs = isScrewed ? new LugRoom(this.#design, this.#spacing, width, depth) : undefined
    this.#placed = 0
    for (const board of order) {
      const place = this.#bestPlace(this.#boards[board]!, places, width, depth, lugs)
      if (!place) return undefined
      const [alongX, alongY] = place.turned.along
      this.#columns.take(this.#placed, place.x, alongX.length)
      this.#rows.take(this.#placed, place.y, alongY.length)
      this.#placed++
      places[board] = place
      const one = placedBoard(place)
      placed.push(one)
      lugs?.add(one)
    }
    return placed
  }

  #bestPlace(board: Turned[], places: Place[], width: number, depth: number, lugs?: LugRoom): Place | undefined {
    const [columns, rows] = [this.#columns, this.#rows]
    let best: Place | undefined
    let limit = Infinity
    for (const turned of board) {
      const [alongX, alongY] = turned.along
      columns.find(alongX, width, 1, this.#placed)
      rows.find(alongY, depth, width, this.#placed)
      if (columns.count === 0) continue
      for (let row = 0; row < rows.count; row++) {
        const rowCost = rows.cost[row]!
        if (rowCost + columns.cost[0]! >= limit) break
        const y = rows.at[row]!
        if (row > 0 && y === rows.at[row - 1]) continue
        this.#findBeside(y, alongY.length)
        // Without ports along x, columns go from left to right: what is in the way rules out all of them up to its end.
        let start = -Infinity
        for (let column = 0; column < columns.count; column++) {
          const x = columns.at[column]!
          if (x < start) continue
          let cost = rowCost + columns.cost[column]!
          if (cost >= limit) break
          const blocker = this.#blockerAt(x, alongX.length)
          if (blocker >= 0) {
            if (alongX.ports.length === 0) start = columns.ends[blocker]! - FIT_SLACK
            continue
          }
          if (turned.cables.length > 0) cost += CABLE * cableLength(turned, x, y, places)
          if (cost >= limit || (this.#obstacles.length > 0 && this.#hitsObstacle(turned.option, x, y))) continue
          const place = { turned, x, y }
          if (lugs && !lugs.isFreeWith(placedBoard(place))) continue
          best = place
          limit = cost - TIE
        }
      }
    }
    return best
  }

  /** Finds the boards that are in the way of one between `y` and `y + length`, wherever it lies along x. */
  #findBeside(y: number, length: number) {
    const { starts, ends } = this.#rows
    const [front, back] = [y + FIT_SLACK, y + length - FIT_SLACK]
    this.#besideCount = 0
    for (let board = 0; board < this.#placed; board++) {
      if (front < ends[board]! && back > starts[board]!) this.#beside[this.#besideCount++] = board
    }
  }

  /** The one of them that is in the way at `x`, too; below 0 for none. */
  #blockerAt(x: number, length: number): number {
    const { starts, ends } = this.#columns
    const [left, right] = [x + FIT_SLACK, x + length - FIT_SLACK]
    for (let index = 0; index < this.#besideCount; index++) {
      const board = this.#beside[index]!
      if (left < ends[board]! && right > starts[board]!) return board
    }
    return -1
  }

  #hitsObstacle({ rect, obstacleRegions }: LayoutOption, x: number, y: number): boolean {
    const { clearance } = this.#spacing
    return obstacleRegions.some((region) => {
      const taken = shift(region, x - rect.minX, y - rect.minY)
      return this.#obstacles.some(
        ({ box, room: obstacle }) =>
          region.minZ < box.z + box.height + clearance - FIT_SLACK &&
          region.maxZ > box.z - clearance + FIT_SLACK &&
          overlap(taken, obstacle, clearance),
      )
    })
  }
}

function placedBoard({ turned: { option, along }, x, y }: Place): PlacedBoard {
  // Written out, as copying with "..." takes longer than finding the place.
  const { fixed, board, rotation, rect, wallRect, z, top, obstacleRegions, ports } = option
  const world = { minX: x, minY: y, maxX: x + along[0].length, maxY: y + along[1].length }
  const [left, front] = [x - rect.minX, y - rect.minY]
  return { fixed, board, rotation, rect, wallRect, z, top, obstacleRegions, ports, x: left, y: front, world }
}

/** Between a board's connectors and those of boards that have been placed; infinite when one of its cables is too short. */
function cableLength({ cables }: Turned, x: number, y: number, places: Place[]): number {
  let sum = 0
  for (const end of cables) {
    const place = places[end.other]
    const other = place?.turned.cables.find(({ cable }) => cable === end.cable)
    if (!place || !other) continue
    const distance = Math.hypot(x + end.x - place.x - other.x, y + end.y - place.y - other.y, end.z - other.z)
    if (distance > end.longest) return Infinity
    sum += distance
  }
  return sum
}
