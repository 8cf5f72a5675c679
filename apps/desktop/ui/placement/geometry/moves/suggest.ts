import { copySession, type PlacementPart, type PlacementSession } from '../board/session.ts'
import { ownFindings } from '../collisions/findings.ts'
import { issueKey } from './analysis.ts'
import { turn } from './arrange.ts'
import { isNet, netWeight } from './connections.ts'
import { Crowd, overlapping, pairKey, someOverlap } from './crowd.ts'
import { canShift, EIGHT_WAYS } from './fit.ts'
import { NetTree } from './net-tree.ts'
import { Gaps, isWorse, ROUNDING } from './gaps.ts'
import { poses, restore } from './poses.ts'
import type { PartPose } from './results.ts'
import { staysPut } from './stays-put.ts'
import { axes, expanded, shift, type Unit } from './units.ts'

interface SuggestOptions {
  budgetMs?: number
  maxSweeps?: number
  allowRotation?: boolean
}

export interface PlacementSuggestion {
  candidate: PlacementSession
  timedOut: boolean
  evaluated: number
  accepted: number
  sweeps: number
}

/** By how much the score has to fall. */
const WORTH = 0.001

/**
 * Looks for places with shorter connections, unit by unit, first in large steps and then in small ones. A move may take
 * findings away, never bring one.
 */
export function suggestPlacement(
  session: PlacementSession,
  ids: string[] = [],
  { budgetMs = 1500, maxSweeps = 8, allowRotation = true }: SuggestOptions = {},
): PlacementSuggestion {
  const end = performance.now() + budgetMs
  const candidate = copySession(session)
  const search = new Search(candidate, end, allowRotation)
  const chosen = new Set(expanded(candidate, ids))
  const places = [...search.crowd.units.keys()].filter(
    (place) => ids.length === 0 || chosen.has(search.crowd.units[place]!.parts[0]!.id),
  )
  let sweeps = 0
  for (const step of stepSizes(candidate)) {
    for (let sweep = 0; sweep < maxSweeps && !search.timedOut; sweep++) {
      sweeps++
      const accepted = search.accepted
      for (const place of places) search.improve(place, step)
      if (search.accepted === accepted) break
    }
  }
  const { timedOut, evaluated, accepted } = search
  return { candidate, timedOut, evaluated, accepted, sweeps }
}

function stepSizes({ board }: PlacementSession) {
  const largest = Math.min(10, Math.max(2, Math.max(board.w, board.h) / 8))
  return [...new Set([largest, 2, 1, 0.5, 0.25])]
}

class Search {
  timedOut = false
  evaluated = 0
  accepted = 0
  readonly crowd: Crowd
  readonly #session: PlacementSession
  readonly #end: number
  readonly #allowRotation: boolean
  readonly #nets: Map<PlacementPart, WeighedNet[]>
  readonly #gaps: Gaps
  readonly #resting: ReadonlySet<PlacementPart>

  constructor(session: PlacementSession, end: number, allowRotation: boolean) {
    this.crowd = new Crowd(session)
    this.#session = session
    this.#end = end
    this.#allowRotation = allowRotation
    this.#nets = weighedNets(session)
    this.#gaps = new Gaps(session, this.crowd)
    this.#resting = new Set(session.parts.filter((part) => staysPut(session, part)))
  }

  /** Tries moves of a unit and keeps the best one. */
  improve(place: number, step: number): void {
    const unit = this.crowd.units[place]!
    const nets = [...new Set(unit.parts.flatMap((part) => this.#nets.get(part) ?? []))]
    const free = axes(unit)
    if ((!free.x && !free.y) || nets.length === 0 || unit.parts.some((part) => this.#resting.has(part))) return
    const start = poses(unit)
    const put = (places: PartPose[]) => {
      restore(unit, places)
      this.crowd.update(place)
    }
    const shorter = this.#shorterPlaces(place, step, nets)
    put(start)
    // What else a place may be bad for is looked at only where somebody would like to be, the best place first.
    const known = shorter.length > 0 ? this.#drawbacks(place) : new Map<string, number>()
    const best = shorter
      .toSorted((a, b) => a.score - b.score)
      .find(({ places }) => {
        put(places)
        return !isWorse(this.#drawbacks(place), known)
      })
    if (best) this.accepted++
    else put(start)
    for (const { tree } of nets) tree.settle(best !== undefined)
  }

  /** Where a unit would have shorter connections and overlap no part that it doesn't overlap now. */
  #shorterPlaces(place: number, step: number, nets: WeighedNet[]): { places: PartPose[]; score: number }[] {
    const unit = this.crowd.units[place]!
    const start = poses(unit)
    const known = overlapping(this.crowd, place)
    const present = nets.reduce((sum, { tree, weight }) => sum + tree.length * weight, 0)
    for (const { tree } of nets) tree.lift(unit.parts)
    const found: { places: PartPose[]; score: number }[] = []
    for (const trial of this.#trials(unit, step)) {
      if (performance.now() >= this.#end) {
        this.timedOut = true
        return []
      }
      this.evaluated++
      restore(unit, start)
      trial()
      const score = nets.reduce((sum, { tree, weight }) => sum + tree.lengthNow() * weight, 0)
      if (score >= present - WORTH) continue
      this.crowd.update(place)
      if (someOverlap(this.crowd, place, (part, other) => !known.has(pairKey(part, other)))) continue
      found.push({ places: poses(unit), score })
    }
    return found
  }

  *#trials(unit: Unit, step: number): Generator<() => void> {
    for (const [x, y] of EIGHT_WAYS) {
      if (canShift(unit, x * step, y * step)) yield () => shift(unit, x * step, y * step)
    }
    if (!this.#allowRotation || unit.parts.some(({ locked, anchor }) => locked || anchor)) return
    for (const degrees of [90, 180, 270]) yield () => turn(unit, degrees)
  }

  /**
   * What is wrong with where a unit stands, and how much. Beside findings these are places so close to the pads of others or to
   * the board's edge that the board could hardly be made: a suggestion that brings them would be worth nothing.
   */
  #drawbacks(place: number): Map<string, number> {
    const found = this.#gaps.missing(place)
    for (const part of this.crowd.units[place]!.parts) {
      for (const finding of ownFindings(this.#session, part)) found.set(issueKey(finding), 1)
    }
    for (const pair of overlapping(this.crowd, place, ROUNDING)) found.set(`overlap ${pair}`, 1)
    return found
  }
}

interface WeighedNet {
  tree: NetTree
  weight: number
}

/** The nets of each part that count and lead to others. */
function weighedNets(session: PlacementSession): Map<PlacementPart, WeighedNet[]> {
  const parts = new Map<string, Set<PlacementPart>>()
  for (const part of session.parts) {
    for (const { net } of part.pads) {
      if (isNet(net)) parts.set(net, (parts.get(net) ?? new Set()).add(part))
    }
  }
  const nets = new Map<PlacementPart, WeighedNet[]>()
  for (const [name, joined] of parts) {
    const weight = netWeight(session, name)
    if (joined.size < 2 || weight === 0) continue
    const net = { tree: new NetTree(name, [...joined]), weight }
    for (const part of joined) nets.set(part, [...(nets.get(part) ?? []), net])
  }
  return nets
}
