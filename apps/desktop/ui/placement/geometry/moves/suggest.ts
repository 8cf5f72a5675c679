import { copySession, type PlacementPart, type PlacementSession } from '../board/session.ts'
import { ownFindings } from '../collisions/findings.ts'
import { issueKey } from './analysis.ts'
import { turn } from './arrange.ts'
import { isNet, netWeight } from './connections.ts'
import { Crowd, someOverlap } from './crowd.ts'
import { canShift, EIGHT_WAYS } from './fit.ts'
import { NetTree } from './net-tree.ts'
import { poses, restore } from './poses.ts'
import type { PartPose } from './results.ts'
import { expanded, shift, type Unit } from './units.ts'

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

  constructor(session: PlacementSession, end: number, allowRotation: boolean) {
    this.crowd = new Crowd(session)
    this.#session = session
    this.#end = end
    this.#allowRotation = allowRotation
    this.#nets = weighedNets(session)
  }

  /** Tries moves of a unit and keeps the best one. */
  improve(place: number, step: number): void {
    const unit = this.crowd.units[place]!
    const nets = [...new Set(unit.parts.flatMap((part) => this.#nets.get(part) ?? []))]
    if (nets.length === 0) return // nothing draws it anywhere
    const start = poses(unit)
    const known = this.#findings(place)
    const present = nets.reduce((sum, { tree, weight }) => sum + tree.length * weight, 0)
    let best: { poses: PartPose[]; score: number } | undefined
    let lifted = false
    for (const trial of this.#trials(unit, step)) {
      if (performance.now() >= this.#end) {
        this.timedOut = true
        best = undefined
        break
      }
      this.evaluated++
      restore(unit, start)
      trial()
      this.crowd.update(place)
      if (someOverlap(this.crowd, place, (part, other) => !known.has(overlapKey(part, other)))) continue
      // Only now: on a crowded board most units have no room to move at all.
      if (!lifted) for (const { tree } of nets) tree.lift(unit.parts)
      lifted = true
      const score = nets.reduce((sum, { tree, weight }) => sum + tree.lengthNow() * weight, 0)
      if (score >= (best?.score ?? present) - WORTH) continue
      if (this.#ownFindings(unit).every((key) => known.has(key))) best = { poses: poses(unit), score }
    }
    restore(unit, best?.poses ?? start)
    this.crowd.update(place)
    if (best) this.accepted++
    if (lifted) for (const { tree } of nets) tree.settle(best !== undefined)
  }

  *#trials(unit: Unit, step: number): Generator<() => void> {
    for (const [x, y] of EIGHT_WAYS) {
      if (canShift(unit, x * step, y * step)) yield () => shift(unit, x * step, y * step)
    }
    if (!this.#allowRotation || unit.parts.some(({ locked, anchor }) => locked || anchor)) return
    for (const degrees of [90, 180, 270]) yield () => turn(unit, degrees)
  }

  /** What is wrong with a unit now, and may remain so. */
  #findings(place: number): Set<string> {
    const keys = new Set(this.#ownFindings(this.crowd.units[place]!))
    someOverlap(this.crowd, place, (part, other) => {
      keys.add(overlapKey(part, other))
      return false
    })
    return keys
  }

  #ownFindings(unit: Unit): string[] {
    return unit.parts.flatMap((part) => ownFindings(this.#session, part).map(issueKey))
  }
}

const overlapKey = (part: PlacementPart, other: PlacementPart) => `${part.id}\n${other.id}`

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
