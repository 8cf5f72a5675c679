import { bounds } from '@orvenix/common/polygons'
import { padAreas } from '@orvenix/common/kicad/copper'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { COPPER_GAP, EDGE_GAP, maskRules, missingAtEdge, missingBetween, type MaskRules } from '../collisions/copper.ts'
import { pairKey, type Crowd } from './crowd.ts'

/** The corners of the roughest circle, and how far two of its kind reach beyond the lines by which they are drawn. */
const ROUND = 24
export const ROUNDING = 0.04

/** Finds where the copper of a unit comes too close to others or to the edge, among parts that move. */
export class Gaps {
  readonly #session: PlacementSession
  readonly #crowd: Crowd
  readonly #mask: MaskRules
  /** The distance between pads that ask for nothing else. */
  readonly #usual: number
  /** The largest distance that copper has to keep here. */
  readonly #gap: number
  /** How close the outlines of two parts have to come before their copper can be too close. */
  readonly #reach: number

  constructor(session: PlacementSession, crowd: Crowd) {
    this.#session = session
    this.#crowd = crowd
    this.#mask = maskRules(session)
    const { margin, least } = this.#mask
    this.#usual = Math.max(COPPER_GAP, 2 * margin + least)
    let [beyond, gap, opening] = [0, EDGE_GAP, margin]
    for (const part of session.parts) {
      beyond = Math.max(beyond, beyondOutline(part))
      for (const { clearance, maskMargin = 0 } of part.pads) {
        gap = Math.max(gap, clearance)
        opening = Math.max(opening, maskMargin)
      }
    }
    this.#gap = Math.max(gap, 2 * opening + least)
    this.#reach = this.#gap + 2 * beyond
  }

  /** What has to stay free between the outlines of two parts. Courtyards have room for that, pads and drawings don't. */
  between(part: PlacementPart, other: PlacementPart): number {
    if (!part.contourSides || !other.contourSides) return this.#usual
    return [...part.contours, ...other.contours].some(({ length }) => length >= ROUND) ? ROUNDING : 0
  }

  /** What is missing for each part and each pair. `parts` are those of the unit, or copies of them that stand elsewhere. */
  missing(place: number, parts = this.#crowd.units[place]!.parts): Map<string, number> {
    const found = new Map<string, number>()
    const note = (about: string, missing: number) => missing > 0 && found.set(about, missing)
    for (const part of parts) note(part.id, missingAtEdge(this.#session, part))
    for (const neighbour of this.#crowd.beside(place, -1, parts, this.#reach)) {
      for (const part of parts) {
        for (const other of this.#crowd.units[neighbour]!.parts) {
          note(pairKey(part, other), missingBetween(part, other, this.#mask, this.#gap))
        }
      }
    }
    return found
  }
}

/** Whether something is wrong that wasn't before, or more so. */
export const isWorse = (now: Map<string, number>, before: Map<string, number>) =>
  [...now].some(([about, size]) => size > (before.get(about) ?? 0) + 1e-4)

const known = new WeakMap<PlacementPart['pads'], number>()

/** How far copper reaches out of what counts as the outline of its part, which all copies of the part share. */
function beyondOutline({ pads, obstacles, contours }: PlacementPart): number {
  let most = known.get(pads)
  if (most !== undefined) return most
  const { minX, minY, maxX, maxY } = bounds(contours)
  most = 0
  for (const { points, round } of [...pads.flatMap(padAreas), ...obstacles.flatMap(({ areas }) => areas)]) {
    const box = bounds([points])
    most = Math.max(
      most,
      minX - box.minX + round,
      minY - box.minY + round,
      box.maxX + round - maxX,
      box.maxY + round - maxY,
    )
  }
  known.set(pads, most)
  return most
}
