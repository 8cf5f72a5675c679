import { round } from '@orvenix/common/kicad/tree'
import type { Box } from '@orvenix/common/polygons'
import type { BoardDraft } from './board-draft.ts'
import { groupsOf, type JoinedCopper, joinedCopper } from './joints.ts'
import { type Obstacle, repair, type Repair } from './repair.ts'
import type { RepairStyle } from './room.ts'
import type { RouteStep, Routing } from './routing.ts'
import { finished, placesOf, type Run, tried, withRoom } from './work.ts'
import { type Connection, missingConnections, type PadCopper } from '../pcb/connections.ts'
import type { DesignRules, NetClass } from '../pcb/rules.ts'
import { type BoardScene, onBoard } from '../pcb/scene.ts'

/** New tracks may cut filled areas into pieces, which the next turn joins. */
const MOST_TURNS = 4
/** In millimetres: how far around a missing connection old copper may give way, at first and when that doesn't help. */
const DETOURS = [4, 10] as const
/** A board that lacks so many connections needs other help than this. */
const MOST_FAILURES = 12

/** Of the search for a single one: some 20 seconds. What takes longer hardly ever ends well. */
const MOST_STEPS = 7_000

export interface Laid {
  draft: BoardDraft
  tracks: number
  vias: number
  lifted: number
}

interface StillOpen {
  open: string[]
  /** Why that is so, in a sentence for each connection. */
  reasons: string[]
}

/** Lays the connections for which there was no free way, one after the other, in place of old tracks that find another way. */
export async function withHardConnections(
  before: Laid,
  rules: DesignRules,
  newId: () => string,
  run: Run,
): Promise<Laid & StillOpen> {
  const { drawn } = before.draft
  const sizesOf = drawnSizes(drawn, rules)
  const isWithin = onBoard(drawn)
  const isOnBoard = ({ pad }: PadCopper) => isWithin(pad)
  const obstacles = new Map<string, Obstacle>()
  const routings: Routing[] = []
  let { draft, lifted } = before
  let { joined, missing } = await lookedAt(draft)
  const atFirst = missing
  for (let turn = 1; turn <= MOST_TURNS; turn++) {
    const places: Box[] = []
    // What has been laid since may let through what was shut in at first.
    if (turn === 2) obstacles.clear()
    const seen = new Set(obstacles.keys())
    while (obstacles.size < MOST_FAILURES) {
      const next = missing.find((other) => !seen.has(nameOf(other)) && isOnBoard(other.from) && isOnBoard(other.to))
      if (!next) break
      seen.add(nameOf(next))
      const found = await firstOf(waysIn(turn), (way) =>
        tried(run, inTime(repair(draft.scene, rules, joined, next, { ...way, sizesOf }), next)),
      )
      if ('blocked' in found) {
        obstacles.set(nameOf(next), found)
        continue
      }
      draft = draft.withCut(new Set(found.lifted), found.kept, newId).withCopper(found, newId)
      lifted += found.lifted.length
      routings.push({ tracks: found.tracks, vias: found.vias, nets: [next.net], open: [] })
      places.push(...placesOf(found), ...found.places.map(withRoom))
      ;({ joined, missing } = await lookedAt(draft))
    }
    if (places.length === 0 && turn > 1) break
    if (places.length === 0) continue
    draft = await draft.withFilledZones(rules, places)
    ;({ joined, missing } = await lookedAt(draft))
  }

  const isBetter = missing.length < atFirst.length
  const left = isBetter ? missing : atFirst
  const open = [...new Set(left.map(({ net }) => net))]
  const reasons = left.map((connection) => {
    const outside = [connection.from, connection.to].find((pad) => !isOnBoard(pad))
    if (outside) return `${connection.net}: ${padName(outside)} lies outside the board.`
    const { trackWidth = rules.of(connection.net).trackWidth } = sizesOf(connection.net)
    return reasonFor(connection, trackWidth, obstacles.get(nameOf(connection)))
  })
  if (!isBetter) return { ...before, open, reasons }
  for (const routing of routings) await run(shown(routing))
  const count = (kind: 'tracks' | 'vias') => routings.reduce((sum, routing) => sum + routing[kind].length, before[kind])
  return { draft, tracks: count('tracks'), vias: count('vias'), lifted, open, reasons }
}

type WayToTry = Omit<RepairStyle, 'sizesOf'>

/** A filled area that others cut again after it was joined isn't relied on once more, unless nothing else helps. */
function waysIn(turn: number): WayToTry[] {
  const [near] = DETOURS
  const ways = DETOURS.map((detour) => ({ detour, endsInZones: turn === 1, isPushy: turn === 2 }))
  if (turn === 1) return [...ways, { detour: near, endsInZones: true, aroundPads: true }]
  return [...ways, { detour: near, endsInZones: true }]
}

function* inTime(steps: Generator<undefined, Repair | Obstacle>, { net }: Connection) {
  for (let count = 0; count < MOST_STEPS; count++) {
    const step = steps.next()
    if (step.done) return step.value
    yield
  }
  return { blocked: net }
}

async function firstOf(
  ways: WayToTry[],
  attempt: (way: WayToTry) => Promise<Repair | Obstacle>,
): Promise<Repair | Obstacle> {
  let found: Repair | Obstacle = { blocked: '' }
  for (const way of ways) {
    found = await attempt(way)
    if (!('blocked' in found)) break
  }
  return found
}

async function lookedAt({ scene }: BoardDraft): Promise<{ joined: JoinedCopper; missing: Connection[] }> {
  const joined = await finished(joinedCopper(scene))
  const missing = await finished(missingConnections(joined.copper, groupsOf(joined.copper, joined.joints)))
  const length = ({ from, to }: Connection) => Math.hypot(from.pad.x - to.pad.x, from.pad.y - to.pad.y)
  return { joined, missing: missing.toSorted((a, b) => length(a) - length(b)) }
}

const padName = ({ part, pad }: PadCopper) => `${part.ref}.${pad.number}`

const nameOf = ({ net, from, to }: Connection) => [net, padName(from), padName(to)].join(' ')

function reasonFor({ net, from, to }: Connection, width: number, obstacle?: Obstacle): string {
  const track = `a ${round(width, 3)} mm track between ${padName(from)} and ${padName(to)}`
  if (!obstacle || obstacle.blocked === net) return `${net}: no free way for ${track}.`
  return `${net}: ${track} would leave no way for ${obstacle.blocked}.`
}

/** As small as the narrowest track and the smallest via with which the designer has joined a net. */
function drawnSizes({ tracks, vias }: BoardScene, rules: DesignRules): (net: string) => Partial<NetClass> {
  const known = new Map<string, Partial<NetClass>>()
  return (name) => {
    const found = known.get(name)
    if (found) return found
    const { trackWidth, viaSize } = rules.of(name)
    const widths = tracks.flatMap(({ net, width }) => (net === name ? width : []))
    const [via] = vias.filter(({ net }) => net === name).toSorted((a, b) => a.size - b.size)
    const sizes = {
      trackWidth: Math.min(trackWidth, ...widths),
      ...(via && via.size < viaSize && { viaSize: via.size, viaDrill: via.drill }),
    }
    known.set(name, sizes)
    return sizes
  }
}

/** A finished try as a single step. */
function* shown(routing: Routing): Generator<RouteStep, Routing> {
  const { tracks, vias, nets } = routing
  const points = tracks.flatMap((track) => track.points)
  const [from, to] = [points[0], points.at(-1)]
  if (from && to) yield { kind: 'connection', net: nets[0] ?? '', from, to, routed: true, done: 1, tracks, vias }
  return routing
}
