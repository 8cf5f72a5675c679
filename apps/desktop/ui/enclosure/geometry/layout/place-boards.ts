import { FIT_SLACK, overlap, shift } from '@orvenix/common/board-in-case'
import type { Box } from '@orvenix/common/polygons'
import { type EnclosureDesign, type MechanicalBox } from '@orvenix/model/enclosure'
import { accessPoint } from '@orvenix/model/enclosure-cables'
import { chooseLidScrews } from '@orvenix/model/enclosure-lid-screws'
import { enclosureOpeningBounds, portEnvelopes, portVerticalBounds, runsAlongY } from '@orvenix/model/enclosure-ports'
import { staysInPlace } from '../design-boards.ts'
import type { LayoutOption, LayoutPort, PlacedBoard } from './layout-records.ts'
import { boardOpenings, caseHeight, hasPinnedOpening, inCase, widestGap } from './placed-boards.ts'
import type { Spacing } from './spacing.ts'

// Each board goes to the best of a few places: along the walls, beside other boards and beside obstacles. There are millions
// of them to look at, so what depends on x or y alone is summed up first, and the best places are looked at before others.

/** What it costs when a port can't reach its wall, for each millimetre between them, and for each between a cable's ends. */
const [MISSED, GAP, CABLE] = [1e7, 1e3, 100]
/** Beside an obstacle: rounding must not put a board into it. */
const ASIDE = 1e-3
/** Smaller differences come from rounding. The place that was found first stays. */
const TIE = 1e-6

/** One way to turn a board, and all that its best place depends on. */
interface Turned {
  option: LayoutOption
  along: [x: Extent, y: Extent]
  cables: CableEnd[]
}

/** A board along one axis. */
interface Extent {
  length: number
  /** How much farther than the board the wall reaches that it needs for its openings. */
  before: number
  behind: number
  ports: PortFront[]
  /** Where it has to lie. */
  place?: number
}

/** A port that looks along an axis. */
interface PortFront {
  /** Whether its wall is the one at the far end. */
  isFar: boolean
  /** How far it lies behind the board's own edge. */
  depth: number
  widestGap: number
  /** Its opening would reach into the floor or the lid. */
  isMisplaced: boolean
}

interface CableEnd {
  /** The cable's number, and that of the board at its other end. */
  cable: number
  other: number
  /** From the corner of the turned board. */
  x: number
  y: number
  z: number
  /** The farthest that the other end may be. */
  longest: number
}

interface Place {
  turned: Turned
  x: number
  y: number
  score: number
}

/** Places along one axis, the best first. */
class Places {
  readonly at: Float64Array
  readonly score: Float64Array
  count = 0
  #extent!: Extent
  #size = 0
  #weight = 0
  #first = 0
  #last = 0

  constructor(most: number) {
    this.at = new Float64Array(most)
    this.score = new Float64Array(most)
  }

  /** For a board between `first` and `last` in a case of this size. Each millimetre from the corner costs `weight`. */
  begin(extent: Extent, size: number, weight: number, first: number, last: number) {
    this.count = 0
    this.#extent = extent
    this.#size = size
    this.#weight = weight
    this.#first = first - FIT_SLACK
    this.#last = last + FIT_SLACK
  }

  add(place: number) {
    if (place < this.#first || place > this.#last) return
    const { length, ports } = this.#extent
    let score = place * this.#weight
    for (const port of ports) {
      const gap = port.depth + (port.isFar ? this.#size - place - length : place)
      const isMissed = gap > port.widestGap
      if (!isMissed && port.isMisplaced) return
      score += gap * GAP + (isMissed ? MISSED : 0)
    }
    const { at, score: scores } = this
    let index = this.count++
    for (; index > 0 && scores[index - 1]! > score; index--) {
      scores[index] = scores[index - 1]!
      at[index] = at[index - 1]!
    }
    scores[index] = score
    at[index] = place
  }
}

/** Places the boards of a design in cases of any size. */
export class BoardPlacer {
  readonly #design: EnclosureDesign
  readonly #spacing: Spacing
  readonly #boards: Turned[][]
  readonly #hasScrews: boolean
  readonly #obstacles: { box: MechanicalBox; room: Box }[]
  readonly #columns: Places
  readonly #rows: Places
  /** The room of the boards that have been placed, with the gap around it. */
  readonly #taken: Record<keyof Box, Float64Array>
  #count = 0
  /** Those of them that are in the way in a row. */
  readonly #beside: Uint8Array
  #besideCount = 0

  constructor(design: EnclosureDesign, options: LayoutOption[][], spacing: Spacing) {
    const { space, obstacles, closure } = design
    this.#design = design
    this.#spacing = spacing
    this.#hasScrews = closure?.kind === 'screws'
    this.#obstacles = obstacles.map((box) => {
      const [minX, minY] = [box.x - space.x, box.y - space.y]
      return { box, room: { minX, minY, maxX: minX + box.width, maxY: minY + box.depth } }
    })
    const most = 3 + 2 * (options.length + obstacles.length)
    this.#columns = new Places(most)
    this.#rows = new Places(most)
    const room = () => new Float64Array(options.length)
    this.#taken = { minX: room(), minY: room(), maxX: room(), maxY: room() }
    this.#beside = new Uint8Array(options.length)
    const paths = options.map(([option]) => option?.board.placement.path ?? '')
    this.#boards = options.map((board) =>
      withoutTwins(
        board.flatMap((option) =>
          isUsable(option, design, spacing) ? turnedBoard(option, design, spacing, paths) : [],
        ),
        obstacles.length > 0,
      ),
    )
  }

  /** One board after another; undefined as soon as one finds no place. */
  place(order: readonly number[], width: number, depth: number): PlacedBoard[] | undefined {
    const { boardGap } = this.#spacing
    const { minX, minY, maxX, maxY } = this.#taken
    const places: Place[] = []
    const placed: PlacedBoard[] = []
    this.#count = 0
    const lugs = this.#hasScrews ? new LugRoom(this.#design, this.#spacing, width, depth) : undefined
    for (const board of order) {
      const place = this.#bestPlace(board, places, width, depth, lugs)
      if (!place) return undefined
      const { turned, x, y } = place
      places[board] = place
      minX[this.#count] = x - boardGap
      minY[this.#count] = y - boardGap
      maxX[this.#count] = x + turned.along[0].length + boardGap
      maxY[this.#count] = y + turned.along[1].length + boardGap
      this.#count++
      const one = placedBoard(place)
      placed.push(one)
      lugs?.add(one)
    }
    return placed
  }

  #bestPlace(board: number, places: Place[], width: number, depth: number, lugs?: LugRoom): Place | undefined {
    const [columns, rows] = [this.#columns, this.#rows]
    let best: Place | undefined
    let limit = Infinity
    for (const turned of this.#boards[board]!) {
      const [alongX, alongY] = turned.along
      this.#collect(columns, alongX, width, 1, this.#taken.minX, this.#taken.maxX, 'minX', 'maxX')
      this.#collect(rows, alongY, depth, width, this.#taken.minY, this.#taken.maxY, 'minY', 'maxY')
      if (columns.count === 0) continue
      for (let row = 0; row < rows.count; row++) {
        const rowScore = rows.score[row]!
        if (rowScore + columns.score[0]! >= limit) break
        const y = rows.at[row]!
        if (row > 0 && y === rows.at[row - 1]) continue
        this.#findBeside(y, alongY.length)
        /** Without ports along x, columns go from left to right, and whatever is in the way rules out all up to its end. */
        let start = -Infinity
        for (let column = 0; column < columns.count; column++) {
          const x = columns.at[column]!
          if (x < start) continue
          let score = rowScore + columns.score[column]!
          if (score >= limit) break
          const blocker = this.#blockerAt(x, alongX.length)
          if (blocker >= 0) {
            if (alongX.ports.length === 0) start = this.#taken.maxX[blocker]! - FIT_SLACK
            continue
          }
          if (turned.cables.length > 0) score += CABLE * cableLength(turned, x, y, places)
          if (score >= limit || (this.#obstacles.length > 0 && this.#hitsObstacle(turned.option, x, y))) continue
          const place = { turned, x, y, score }
          if (lugs && !lugs.isFreeWith(placedBoard(place))) continue
          best = place
          limit = score - TIE
        }
      }
    }
    return best
  }

  /** Where a board may begin along an axis, scored by the distance from the case's corner and by the ports that look along it. */
  #collect(
    places: Places,
    extent: Extent,
    size: number,
    weight: number,
    starts: Float64Array,
    ends: Float64Array,
    start: 'minX' | 'minY',
    end: 'maxX' | 'maxY',
  ) {
    const { length, before, behind, place } = extent
    const { margin } = this.#spacing
    places.begin(extent, size, weight, margin + before, size - margin - length - behind)
    if (place !== undefined) return places.add(place)
    places.add(margin + before)
    places.add(size - margin - length - behind)
    if (this.#hasScrews) places.add((size - length) / 2)
    for (let board = 0; board < this.#count; board++) {
      places.add(ends[board]!)
      places.add(starts[board]! - length)
    }
    for (const { room: obstacle } of this.#obstacles) {
      places.add(obstacle[start] - length - margin - ASIDE)
      places.add(obstacle[end] + margin + ASIDE)
    }
  }

  /** Finds the boards that are in the way of one between `y` and `y + length`, wherever it lies along x. */
  #findBeside(y: number, length: number) {
    const { minY, maxY } = this.#taken
    const [front, back] = [y + FIT_SLACK, y + length - FIT_SLACK]
    this.#besideCount = 0
    for (let board = 0; board < this.#count; board++) {
      if (front < maxY[board]! && back > minY[board]!) this.#beside[this.#besideCount++] = board
    }
  }

  /** The board that is in the way at `x`, below 0 for none. */
  #blockerAt(x: number, length: number): number {
    const { minX, maxX } = this.#taken
    const [left, right] = [x + FIT_SLACK, x + length - FIT_SLACK]
    for (let index = 0; index < this.#besideCount; index++) {
      const board = this.#beside[index]!
      if (left < maxX[board]! && right > minX[board]!) return board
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

/** Whether a board may be turned like this at all, wherever it lies. */
function isUsable({ board, z, top, ports }: LayoutOption, design: EnclosureDesign, spacing: Spacing): boolean {
  const { components = [] } = board.features
  const below = Math.max(
    0,
    ...components.flatMap(({ bottom, heightMm }) => (bottom ? heightMm : [])),
    -(board.modelBounds?.minZ ?? 0),
  )
  const { floor, height } = design.space
  const pinned = design.openings.filter(staysInPlace)
  const isWithinWalls = (opening: (typeof pinned)[number]) => isInside(design, opening.z, opening.z + opening.height)
  return (
    z - below >= floor + spacing.clearance - FIT_SLACK &&
    ports.every(({ wall, edge }) => !wall || wall === edge) &&
    (!spacing.fixedCase || (top + spacing.margin <= floor + height && pinned.every(isWithinWalls)))
  )
}

function turnedBoard(option: LayoutOption, design: EnclosureDesign, spacing: Spacing, paths: string[]): Turned {
  const { fixed, board, rect, wallRect, ports, rotation, z } = option
  const { placement, features } = board
  const { space, connections = [] } = design
  const fronts = (alongY: boolean) =>
    ports.filter(({ edge }) => runsAlongY(edge) === !alongY).map((port) => portFront(port, option, design, spacing))
  const cables = connections.flatMap(({ from, to, length, slack }, cable): CableEnd | [] => {
    const [here, there] = from.boardPath === placement.path ? [from, to] : [to, from]
    if (here.boardPath !== placement.path || there.boardPath === placement.path) return []
    const end = accessPoint(
      { placement: { ...placement, x: -rect.minX, y: -rect.minY, z, rotation }, features },
      here.ref,
    )
    const other = paths.indexOf(there.boardPath)
    return end ? { cable, other, ...end, longest: length - slack + FIT_SLACK } : []
  })
  return {
    option,
    along: [
      {
        length: rect.maxX - rect.minX,
        before: rect.minX - wallRect.minX,
        behind: wallRect.maxX - rect.maxX,
        ports: fronts(false),
        ...(fixed && { place: placement.x - space.x + rect.minX }),
      },
      {
        length: rect.maxY - rect.minY,
        before: rect.minY - wallRect.minY,
        behind: wallRect.maxY - rect.maxY,
        ports: fronts(true),
        ...(fixed && { place: placement.y - space.y + rect.minY }),
      },
    ],
    cables,
  }
}

function portFront(
  port: LayoutPort,
  { board, rect, z }: LayoutOption,
  design: EnclosureDesign,
  spacing: Spacing,
): PortFront {
  const { edge, bounds, ref } = port
  const isFar = edge === 'maxX' || edge === 'maxY'
  const { min, max } = portVerticalBounds(design, port, z, board.features.thicknessMm)
  const isPinned = hasPinnedOpening(design, board.placement.path, ref)
  return {
    isFar,
    depth: isFar ? rect[edge] - bounds[edge] : bounds[edge] - rect[edge],
    widestGap: widestGap(port, design, spacing.margin),
    isMisplaced: spacing.fixedCase && !isPinned && !isInside(design, min, max),
  }
}

/** Whether an opening ends before the floor and the lid. */
function isInside({ space: { floor, height } }: EnclosureDesign, low: number, high: number): boolean {
  return low >= floor - FIT_SLACK && high <= floor + height + FIT_SLACK
}

/** Without those turns that can't be better than an earlier one, as nothing on the board tells them apart. */
function withoutTwins(board: Turned[], hasObstacles: boolean): Turned[] {
  const sizes = ({ along }: Turned) => along.map(({ length }) => length.toFixed(6)).join()
  return board.filter((turned, index) => {
    const { option, cables } = turned
    if (option.ports.length > 0 || cables.length > 0 || hasObstacles) return true
    return board.findIndex((other) => sizes(other) === sizes(turned)) === index
  })
}

/** Whether the lid's screws still find room beside the openings, plugs and obstacles of a case that is being filled. */
class LugRoom {
  readonly #design: EnclosureDesign
  readonly #spacing: Spacing
  readonly #placed: PlacedBoard[] = []
  readonly #access: MechanicalBox[]

  constructor(design: EnclosureDesign, spacing: Spacing, width: number, depth: number) {
    this.#design = {
      ...design,
      space: { ...design.space, width, depth },
      openings: design.openings.filter(staysInPlace),
    }
    this.#spacing = spacing
    this.#access = [...enclosureOpeningBounds(this.#design), ...design.obstacles]
  }

  add(board: PlacedBoard) {
    this.#placed.push(board)
    this.#access.push(...this.#accessOf(board))
  }

  isFreeWith(board: PlacedBoard): boolean {
    // Nothing is plugged into such a board, so all is as it was before.
    if (board.ports.length === 0 && this.#placed.length > 0) return true
    const { fixedCase, margin } = this.#spacing
    const height = caseHeight(this.#design, [...this.#placed, board], fixedCase, margin)
    const space = { ...this.#design.space, height }
    return chooseLidScrews({ ...this.#design, space }, [...this.#access, ...this.#accessOf(board)]).conflicts === 0
  }

  /** What a board needs in and before the walls. */
  #accessOf(board: PlacedBoard): MechanicalBox[] {
    const { width, depth } = this.#design.space
    const { openings } = boardOpenings(this.#design, board, width, depth, this.#spacing.margin)
    const plugs = board.ports.some(({ reach }) => reach !== undefined)
      ? portEnvelopes(this.#design, [inCase(board, this.#design)]).flatMap(({ plug }) => plug ?? [])
      : []
    return [...enclosureOpeningBounds({ ...this.#design, openings }), ...plugs]
  }
}
