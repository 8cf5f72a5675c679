import type { Point } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { issues } from '../collisions/findings.ts'
import { overlaps } from '../collisions/overlaps.ts'
import { collision, Crowd } from './crowd.ts'
import { canShift, fitUnit, unitEnvironment } from './fit.ts'
import { isWorse, PadGaps } from './pad-gaps.ts'
import type { RelaxResult } from './results.ts'
import { separations } from './separations.ts'
import { axes, expanded, shift, type Unit } from './units.ts'

interface RelaxOptions {
  /** Their units stay where they are. */
  fixedIds?: Iterable<string>
  passes?: number
  /** Only units that the fixed ones push, or that are pushed by these, and so on. It also has to be quick. */
  activeOnly?: boolean
}

type Places = Map<PlacementPart, Point>

/** Pushes overlapping parts apart, and back onto the board, keeping the best that was reached within its time. */
export function relax(session: PlacementSession, options: RelaxOptions = {}): RelaxResult {
  const { fixedIds = [], passes = 60, activeOnly = false } = options
  const search = new Relaxation(session, new Set(expanded(session, fixedIds)), activeOnly)
  let best: { score: number; places: Places } = { score: Infinity, places: new Map() }
  const reached = new Set<string>()
  for (let pass = 0; pass < passes; pass++) {
    const changed = search.pass()
    if (search.timedOut) break
    const score = search.conflicts() * 100_000 + search.way()
    const places = search.places()
    if (score < best.score) best = { score, places }
    // From a state that was there before, the same would follow again and again.
    const state = [...places.values()].join()
    if (!changed || reached.has(state)) break
    reached.add(state)
  }
  for (const [part, start] of search.starts) [part.x, part.y] = best.places.get(part) ?? start
  if (!activeOnly) search.takeBack()
  const moved = session.parts.filter((part) => search.wayOf(part) > 1e-4).map(({ id }) => id)
  // Parts that are pushed aside while one is dragged have no time for findings that nobody reads.
  return {
    timedOut: search.timedOut,
    moved,
    get issues() {
      return issues(session)
    },
  }
}

/** Pushes aside what is in the way of these parts, which stay where they are. */
export function shove(session: PlacementSession, ids: Iterable<string>): RelaxResult {
  return relax(session, { fixedIds: ids, passes: 30, activeOnly: true })
}

/** The cost from which on a push isn't made: the units would still overlap, or one would leave the board. */
const REFUSED = 1_000_000

/** A move that would separate two units. */
interface Push {
  unit: number
  dx: number
  dy: number
  length: number
  /** A copy of the unit, with which pushes are tried. */
  trial: PlacementPart[]
}

const placeOf = ({ x, y }: PlacementPart): Point => [x, y]

class Relaxation {
  timedOut = false
  /** Where the parts stood that have moved since: of a large board, a dragged part pushes a few. */
  readonly starts: Places = new Map()
  readonly #session: PlacementSession
  readonly #fixed: ReadonlySet<string>
  readonly #activeOnly: boolean
  readonly #end: number
  readonly #crowd: Crowd
  readonly #padGaps: PadGaps
  readonly #active: Uint8Array
  /** Units that may overlap others, of which one is active: the rest needn't be looked at. */
  readonly #involved: Uint8Array

  constructor(session: PlacementSession, fixed: ReadonlySet<string>, activeOnly: boolean) {
    this.#end = performance.now() + (activeOnly ? 30 : 400)
    this.#session = session
    this.#fixed = fixed
    this.#activeOnly = activeOnly
    this.#crowd = new Crowd(session)
    this.#padGaps = new PadGaps(this.#crowd)
    const { units } = this.#crowd
    this.#active = new Uint8Array(units.length)
    this.#involved = new Uint8Array(units.length)
    const isFixed = (unit: Unit) => fixed.has(unit.parts[0]!.id)
    for (const [place, unit] of units.entries()) if (isFixed(unit)) this.#activate(place)
    if (activeOnly) return
    const behind = overlaps(session.parts)
    const overlapping = new Set(session.parts.filter((_, index) => behind[index]!.length > 0))
    for (const [place, { parts }] of units.entries()) {
      if (parts.some((part) => overlapping.has(part))) this.#involve(place)
    }
  }

  #involve(unit: number) {
    this.#involved[unit] = 1
    for (const other of this.#crowd.beside(unit)) this.#involved[other] = 1
  }

  #activate(unit: number) {
    this.#active[unit] = 1
    this.#involve(unit)
  }

  /** Goes once through all units, and tells whether any pair was separated. */
  pass(): boolean {
    const { units } = this.#crowd
    for (const [place, unit] of units.entries()) {
      if (this.#activeOnly && !this.#active[place]) continue
      const before = unit.parts.map(placeOf)
      const padGaps = () => this.#padGaps.missing(place)
      if (fitUnit(this.#session, unit, this.#fixed, padGaps)) this.#moved(place, before)
    }
    let changed = false
    for (let unit = 0; unit < units.length && !this.#isOver(); unit++) {
      let others = this.#involved[unit] ? this.#crowd.beside(unit, unit) : []
      for (let next = 0; next < others.length && !this.#isOver(); next++) {
        const other = others[next]!
        if (this.#activeOnly && !this.#active[unit] && !this.#active[other]) continue
        if (!this.#separate(unit, other)) continue
        changed = true
        others = this.#crowd.beside(unit, other)
        next = -1
      }
    }
    return changed
  }

  #isOver() {
    this.timedOut ||= performance.now() > this.#end
    return this.timedOut
  }

  #moved(unit: number, before: Point[]) {
    for (const [index, part] of this.#crowd.units[unit]!.parts.entries()) {
      if (!this.starts.has(part)) this.starts.set(part, before[index]!)
    }
    this.#crowd.update(unit)
    this.#activate(unit)
  }

  /** Moves one of two units that overlap to where it is in nobody's way, or in that of as few as possible. */
  #separate(first: number, second: number): boolean {
    const pair = collision(this.#crowd.units[first]!, this.#crowd.units[second]!)
    if (!pair) return false
    const [part, other] = pair
    const pushes = [...this.#pushes(second, part, other), ...this.#pushes(first, other, part)]
    let best: { push: Push; order: number; cost: number } | undefined
    // The shortest first: by then most others cost more by their length alone.
    const byLength = [...pushes.entries()].sort(([, a], [, b]) => a.length - b.length)
    for (const [order, push] of byLength) {
      if (best && push.length > best.cost) break
      const cost = this.#cost(push, push.unit === first ? second : first, best?.cost)
      if (!best || cost < best.cost || (cost === best.cost && order < best.order)) best = { push, order, cost }
    }
    if (!best || best.cost >= REFUSED) return false
    const { unit, dx, dy } = best.push
    const before = this.#crowd.units[unit]!.parts.map(placeOf)
    shift(this.#crowd.units[unit]!, dx, dy)
    this.#moved(unit, before)
    return true
  }

  #pushes(unit: number, stays: PlacementPart, moves: PlacementPart): Push[] {
    const { parts } = this.#crowd.units[unit]!
    const trial = parts.map((part) => ({ ...part }))
    return separations(stays, moves)
      .filter(([dx, dy]) => canShift({ parts }, dx, dy, this.#fixed))
      .map(([dx, dy]) => ({ unit, dx, dy, length: Math.hypot(dx, dy), trial }))
  }

  /** What a push costs: the way, and far more for units that would be in its way then. Above `most` it isn't worked out. */
  #cost({ unit, dx, dy, length, trial }: Push, other: number, most = Infinity): number {
    const { units } = this.#crowd
    for (const [index, { x, y }] of units[unit]!.parts.entries()) Object.assign(trial[index]!, { x, y })
    shift({ parts: trial }, dx, dy)
    let [held, others] = [0, 0]
    for (const neighbour of this.#crowd.beside(unit, -1, trial)) {
      if (!collision({ parts: trial }, units[neighbour]!)) continue
      if (neighbour === other) return REFUSED
      others++
      if (this.#isHeld(units[neighbour]!)) held++
      if (others * 0.4 + length > most) return REFUSED
    }
    if (unitEnvironment(this.#session, { parts: trial }) > 0) return REFUSED
    // No overlap is worth a short circuit with the pins of a part on the other side.
    if (isWorse(this.#padGaps.missing(unit, trial), this.#padGaps.missing(unit))) return REFUSED
    return held * 100_000 + others * 0.4 + length
  }

  #isHeld(unit: Unit) {
    const free = axes(unit, this.#fixed)
    return !free.x && !free.y
  }

  /** Who was pushed off one part and into several others, and found no way out, stood better before. */
  takeBack(): void {
    const moved = [...this.#crowd.units.keys()].filter((place) =>
      this.#crowd.units[place]!.parts.some((part) => this.starts.has(part)),
    )
    for (const place of moved) this.#crowd.update(place)
    for (const place of moved) {
      const unit = this.#crowd.units[place]!
      const [conflicts, padGaps] = [this.#conflictsOf(unit, place), this.#padGaps.missing(place)]
      if (conflicts === 0) continue
      const pushed = unit.parts.map(placeOf)
      const put = (places: Point[]) => {
        for (const [index, part] of unit.parts.entries()) [part.x, part.y] = places[index]!
        this.#crowd.update(place)
      }
      put(unit.parts.map((part) => this.starts.get(part) ?? placeOf(part)))
      if (this.#conflictsOf(unit, place) >= conflicts || isWorse(this.#padGaps.missing(place), padGaps)) put(pushed)
    }
  }

  #conflictsOf(unit: Unit, place: number): number {
    const others = this.#crowd.beside(place).filter((other) => collision(unit, this.#crowd.units[other]!))
    return unitEnvironment(this.#session, unit) + others.length
  }

  /** Where the parts stand now that have moved. */
  places(): Places {
    return new Map([...this.starts.keys()].map((part) => [part, placeOf(part)]))
  }

  wayOf(part: PlacementPart): number {
    const [x, y] = this.starts.get(part) ?? placeOf(part)
    return Math.hypot(part.x - x, part.y - y)
  }

  /** How far all parts together stand from where they were. */
  way(): number {
    let sum = 0
    for (const part of this.starts.keys()) sum += this.wayOf(part)
    return sum
  }

  /** How many units are in each other's way, or in that of the board; of the active ones only, where only they count. */
  conflicts(): number {
    let count = 0
    for (const [place, unit] of this.#crowd.units.entries()) {
      const counts = !this.#activeOnly || this.#active[place]
      if (counts) count += unitEnvironment(this.#session, unit)
      if (!this.#involved[place]) continue
      for (const other of this.#crowd.beside(place, place)) {
        if ((counts || this.#active[other]) && collision(unit, this.#crowd.units[other]!)) count++
      }
    }
    return count
  }
}
