import type { Point } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { issues } from '../collisions/findings.ts'
import { overlaps } from '../collisions/overlaps.ts'
import { collision, Crowd, overlapping } from './crowd.ts'
import { canShift, fitUnit, unitEnvironment } from './fit.ts'
import { Gaps, isWorse } from './gaps.ts'
import type { RelaxResult } from './results.ts'
import { separations } from './separations.ts'
import { staysPut } from './stays-put.ts'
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
  /** What was wrong with the unit's copper before. */
  known: () => Map<string, number>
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
  readonly #gaps: Gaps
  readonly #active: Uint8Array
  /** Units that may overlap others, of which one is active: the rest needn't be looked at. */
  readonly #involved: Uint8Array

  constructor(session: PlacementSession, fixed: ReadonlySet<string>, activeOnly: boolean) {
    this.#session = session
    const resting = session.parts.filter((part) => staysPut(session, part)).map(({ id }) => id)
    this.#fixed = new Set([...fixed, ...expanded(session, resting)])
    this.#activeOnly = activeOnly
    this.#crowd = new Crowd(session)
    this.#gaps = new Gaps(session, this.#crowd)
    const { units } = this.#crowd
    this.#active = new Uint8Array(units.length)
    this.#involved = new Uint8Array(units.length)
    const isFixed = (unit: Unit) => fixed.has(unit.parts[0]!.id)
    for (const [place, unit] of units.entries()) if (isFixed(unit)) this.#activate(place)
    const behind = activeOnly ? [] : overlaps(session.parts)
    const overlapping = new Set(session.parts.filter((_, index) => behind[index]?.length))
    for (const [place, { parts }] of units.entries()) {
      if (parts.some((part) => overlapping.has(part))) this.#involve(place)
    }
    // On a busy computer all this can take as long as the search itself.
    this.#end = performance.now() + (activeOnly ? 30 : 400)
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
      const gaps = () => this.#gaps.missing(place)
      if (fitUnit(this.#session, unit, this.#fixed, gaps)) this.#moved(place, before)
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
    let gaps: Map<string, number> | undefined
    const known = () => (gaps ??= this.#gaps.missing(unit))
    return separations(stays, moves, this.#gaps.between(stays, moves))
      .filter(([dx, dy]) => canShift({ parts }, dx, dy, this.#fixed))
      .map(([dx, dy]) => ({ unit, dx, dy, length: Math.hypot(dx, dy), trial, known }))
  }

  /** What a push costs: the way, and far more for units that would be in its way then. Above `most` it isn't worked out. */
  #cost({ unit, dx, dy, length, trial, known }: Push, other: number, most = Infinity): number {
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
    if (isWorse(this.#gaps.missing(unit, trial), known())) return REFUSED
    return held * 100_000 + others * 0.4 + length
  }

  #isHeld(unit: Unit) {
    const free = axes(unit, this.#fixed)
    return !free.x && !free.y
  }

  /**
   * Puts back whoever was pushed into others, or too close to their pads, and found no way out; and then whoever has taken his
   * place. No two parts are worse off together than they were.
   */
  takeBack(): void {
    const { units } = this.#crowd
    const parts = this.#session.parts.map((part) => {
      const [x, y] = this.starts.get(part) ?? placeOf(part)
      return { ...part, x, y }
    })
    const before = new Crowd({ ...this.#session, parts })
    const gapsBefore = new Gaps(this.#session, before)
    let moved = [...units.keys()].filter((place) => units[place]!.parts.some((part) => this.starts.has(part)))
    for (const place of moved) this.#crowd.update(place)
    const known = new Map(moved.map((place) => [place, troubles(before, gapsBefore, place)]))
    for (let count = Infinity; moved.length < count;) {
      count = moved.length
      moved = moved.filter((place) => {
        if (!isWorse(troubles(this.#crowd, this.#gaps, place), known.get(place)!)) return true
        for (const part of units[place]!.parts) [part.x, part.y] = this.starts.get(part) ?? placeOf(part)
        this.#crowd.update(place)
        return false
      })
    }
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

/** How much a unit is in the way of others, and of their copper. */
function troubles(crowd: Crowd, gaps: Gaps, place: number): Map<string, number> {
  const found = gaps.missing(place)
  for (const pair of overlapping(crowd, place)) found.set(`overlap ${pair}`, 1)
  return found
}
