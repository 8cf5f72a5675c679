import { grown, type Box } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { collide, worldGeometry } from '../collisions/parts.ts'
import { units, type Unit } from './units.ts'

/**
 * Who stands beside whom, for searches that move parts all the time. The boxes of all parts lie side by side in memory: to
 * look through 1,500 of them takes a microsecond or two, and nothing has to be kept in order when one moves.
 */
export class Crowd {
  readonly units: Unit[]
  readonly #parts: PlacementPart[] = []
  /** For each part the place of its unit, and for each unit that of its first part. */
  readonly #unitOf: Int32Array
  readonly #first: Int32Array
  readonly #boxes: Record<keyof Box, Float64Array>
  readonly #back: Uint8Array

  constructor(session: PlacementSession) {
    this.units = units(session)
    const count = session.parts.length
    const numbers = () => new Float64Array(count)
    this.#unitOf = new Int32Array(count)
    this.#first = new Int32Array(this.units.length)
    this.#boxes = { minX: numbers(), minY: numbers(), maxX: numbers(), maxY: numbers() }
    this.#back = new Uint8Array(count)
    for (const [place, { parts }] of this.units.entries()) {
      this.#first[place] = this.#parts.length
      for (const part of parts) {
        this.#unitOf[this.#parts.length] = place
        this.#back[this.#parts.length] = part.side === 'B' ? 1 : 0
        this.#parts.push(part)
      }
    }
    for (const place of this.units.keys()) this.update(place)
  }

  /** Has to be called whenever a unit has moved. */
  update(unit: number): void {
    const { minX, minY, maxX, maxY } = this.#boxes
    for (const [index, part] of this.units[unit]!.parts.entries()) {
      const at = this.#first[unit]! + index
      const { bounds } = worldGeometry(part)
      minX[at] = bounds.minX
      minY[at] = bounds.minY
      maxX[at] = bounds.maxX
      maxY[at] = bounds.maxY
    }
  }

  /**
   * The places, in order, of the units whose boxes overlap that of a part of this one, as far as they stand behind `after`.
   * `parts` are those of the unit, or copies of them that stand elsewhere. With a margin both sides of the board count, and
   * boxes that come as close as that.
   */
  beside(unit: number, after = -1, parts = this.units[unit]!.parts, margin?: number): number[] {
    const found: number[] = []
    const { minX, minY, maxX, maxY } = this.#boxes
    const [sides, unitOf, end] = [this.#back, this.#unitOf, this.#parts.length]
    const start = after + 1 < this.units.length ? this.#first[after + 1]! : end
    for (const part of parts) {
      const { minX: left, minY: top, maxX: right, maxY: bottom } = grown(worldGeometry(part).bounds, margin ?? 0)
      const back = part.side === 'B' ? 1 : 0
      for (let other = start; other < end; other++) {
        if (minX[other]! >= right || maxX[other]! <= left || minY[other]! >= bottom || maxY[other]! <= top) continue
        if ((margin !== undefined || sides[other] === back) && unitOf[other] !== unit) found.push(unitOf[other]!)
      }
    }
    return found.length > 1 ? [...new Set(found)].sort((a, b) => a - b) : found
  }
}

/** Whether two parts that overlap, the first of which belongs to the unit, pass a test. */
export function someOverlap(
  crowd: Crowd,
  place: number,
  test: (part: PlacementPart, other: PlacementPart) => boolean,
  clearance = 0,
) {
  const { parts } = crowd.units[place]!
  const meets = (part: PlacementPart, other: PlacementPart) => collide(part, other, clearance) && test(part, other)
  for (const neighbour of crowd.beside(place, -1, parts, clearance || undefined)) {
    const others = crowd.units[neighbour]!.parts
    if (parts.some((part) => others.some((other) => meets(part, other)))) return true
  }
  return parts.some((part, index) => parts.some((other, behind) => behind > index && meets(part, other)))
}

export const pairKey = (part: PlacementPart, other: PlacementPart) => `${part.id}\n${other.id}`

/** All pairs of parts that overlap, or come closer than `clearance`, the first of which belongs to the unit. */
export function overlapping(crowd: Crowd, place: number, clearance?: number): Set<string> {
  const found = new Set<string>()
  const note = (part: PlacementPart, other: PlacementPart) => {
    found.add(pairKey(part, other))
    return false
  }
  someOverlap(crowd, place, note, clearance)
  return found
}

/** The first two parts of two units that overlap. */
export function collision(one: Pick<Unit, 'parts'>, other: Unit): [PlacementPart, PlacementPart] | undefined {
  for (const part of one.parts) {
    for (const candidate of other.parts) if (collide(part, candidate)) return [part, candidate]
  }
  return undefined
}
