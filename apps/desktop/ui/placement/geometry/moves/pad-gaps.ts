import type { FootprintPad } from '@orvenix/common/kicad/footprint'
import { worldPoint } from '@orvenix/common/kicad/pose'
import { bounds } from '@orvenix/common/polygons'
import type { PlacementPart } from '../board/session.ts'
import { worldGeometry, type WorldGeometry } from '../collisions/parts.ts'
import type { Crowd } from './crowd.ts'

/** Pads and holes of different parts keep at least this distance: with less, hardly any board can be made. */
const PAD_GAP = 0.3

/** A pad where it lies on the board: a box with round corners, `x` and `y` its middle, `w` and `h` half of it without them. */
interface PlacedPad {
  x: number
  y: number
  w: number
  h: number
  round: number
  /** It reaches through the board. */
  isThrough: boolean
  net: string
  /** The distance that it keeps to others. */
  gap: number
}

/**
 * How much distance is missing between those pads of two parts that lie closest to each other. Outlines don't tell: pins
 * reach through the board to parts on its other side, and some outlines are smaller than what is soldered.
 */
function missingPadGap(part: PlacementPart, other: PlacementPart): number {
  const sameSide = part.side === other.side
  const others = placedPads(other)
  let missing = 0
  for (const pad of placedPads(part)) {
    for (const against of others) {
      if (!sameSide && !pad.isThrough && !against.isThrough) continue
      const dx = Math.abs(pad.x - against.x) - pad.w - against.w
      const dy = Math.abs(pad.y - against.y) - pad.h - against.h
      const gap = Math.max(pad.gap, against.gap)
      const enough = gap + pad.round + against.round
      if (dx >= enough || dy >= enough) continue
      const apart = dx > 0 && dy > 0 ? Math.sqrt(dx * dx + dy * dy) : Math.max(dx, dy)
      const lack = Math.min(gap, enough - apart)
      // Pads of one net may lie on each other on purpose, for parts of which only one is soldered.
      missing = Math.max(missing, pad.net && pad.net === against.net ? lack / 2 : lack)
    }
  }
  return missing
}

const padsOfWorld = new WeakMap<WorldGeometry, PlacedPad[]>()

/** Remembered as long as the part stands where it does. */
function placedPads(part: PlacementPart): PlacedPad[] {
  const world = worldGeometry(part)
  let placed = padsOfWorld.get(world)
  if (!placed) padsOfWorld.set(world, (placed = part.pads.map((pad) => placedPad(part, pad))))
  return placed
}

function placedPad(part: PlacementPart, { x, y, w, h, angle, shape, type, net, clearance }: FootprintPad): PlacedPad {
  const at = worldPoint(part, x, y)
  const turn = ((part.angle + angle) * Math.PI) / 180
  const [cos, sin] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))]
  const round = shape === 'circle' || shape === 'oval' ? Math.min(w, h) / 2 : 0
  const [halfWidth, halfHeight] = [w / 2 - round, h / 2 - round]
  return {
    x: at[0],
    y: at[1],
    w: cos * halfWidth + sin * halfHeight,
    h: sin * halfWidth + cos * halfHeight,
    round,
    isThrough: type.endsWith('thru_hole'),
    net,
    gap: Math.max(PAD_GAP, clearance),
  }
}

/** Finds where the pads of a unit come too close to others, among parts that move. */
export class PadGaps {
  readonly #crowd: Crowd
  /** How close the outlines of two parts have to come before their pads can be too close. */
  readonly #reach: number

  constructor(crowd: Crowd) {
    this.#crowd = crowd
    let [most, gap] = [0, PAD_GAP]
    for (const part of crowd.units.flatMap(({ parts }) => parts)) {
      most = Math.max(most, padsBeyond(part))
      for (const { clearance } of part.pads) gap = Math.max(gap, clearance)
    }
    this.#reach = gap + 2 * most
  }

  /** What is missing for each pair of parts. `parts` are those of the unit, or copies of them that stand elsewhere. */
  missing(place: number, parts = this.#crowd.units[place]!.parts): Map<string, number> {
    const found = new Map<string, number>()
    for (const neighbour of this.#crowd.beside(place, -1, parts, this.#reach)) {
      for (const part of parts) {
        for (const other of this.#crowd.units[neighbour]!.parts) {
          const missing = missingPadGap(part, other)
          if (missing > 0) found.set(pairKey(part, other), missing)
        }
      }
    }
    return found
  }
}

export const pairKey = (part: PlacementPart, other: PlacementPart) => `${part.id}\n${other.id}`

/** Whether something is wrong that wasn't before, or more so. */
export const isWorse = (now: Map<string, number>, before: Map<string, number>) =>
  [...now].some(([about, size]) => size > (before.get(about) ?? 0) + 1e-6)

const beyondOutline = new WeakMap<FootprintPad[], number>()

/** How far pads reach out of what counts as the outline of their part, which all copies of the part share. */
function padsBeyond({ pads, contours }: PlacementPart): number {
  const known = beyondOutline.get(pads)
  if (known !== undefined) return known
  const { minX, minY, maxX, maxY } = bounds(contours)
  const most = pads.reduce((most, { x, y, w, h }) => {
    const half = Math.hypot(w, h) / 2
    const beyond = [Math.max(0, minX - x + half, x + half - maxX), Math.max(0, minY - y + half, y + half - maxY)]
    return Math.max(most, Math.hypot(...beyond))
  }, 0)
  beyondOutline.set(pads, most)
  return most
}
