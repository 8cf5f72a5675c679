import { setImmediate } from 'node:timers/promises'
import { compareReferences } from '@orvenix/common/collate'
import type { KicadNode } from '@orvenix/common/kicad/tree'
import { bounds, type Box, type Point } from '@orvenix/common/polygons'
import { BoardDraft } from './board-draft.ts'
import { joinedCopper, routeAlone, routeBoard } from './router.ts'
import type { RouteStep, Routing } from './routing.ts'
import { Groups } from '../groups.ts'
import { closePairs } from '../pcb/close-pairs.ts'
import {
  areOne,
  type BareHole,
  bareHoles,
  boardCopper,
  clearanceBetween,
  type Copper,
  ownClearance,
} from '../pcb/copper.ts'
import type { DesignRules, NetClass } from '../pcb/rules.ts'
import type { BoardScene } from '../pcb/scene.ts'

const SLICE_MS = 20
/** Filling a zone around new tracks can cut it into pieces, which the next pass joins. */
const MOST_PASSES = 4
/** In millimetres. */
const TOLERANCE = 0.001
/** Curved tracks are taken for short lines, which lie beside them by less than this. */
const CURVE_TOLERANCE = 0.02
/** Wider than half a track with its clearance. */
const ROOM = 2
/** Less room than this is none. */
const TOUCHING = 1e-4

export interface RoutedBoard extends Pick<Routing, 'nets' | 'open'> {
  text: string
  /** How much has been laid, and how many old tracks and vias lay in the way of pads or new tracks. */
  tracks: number
  vias: number
  lifted: number
  /** Parts whose pads lie on each other, two in each text. */
  shorts: string[]
}

/** Works off the router's steps. */
type Run = (steps: Generator<RouteStep | undefined, Routing>) => Promise<Routing>

/**
 * Routes a board until nothing is left that could be joined, and fills its zones where they no longer fit. Tracks that lie on
 * pads of other nets, as after a part was moved, are laid anew, and so are those that shut in a net. Each pass goes through
 * `run`.
 */
export async function routedBoard(
  text: string,
  rules: DesignRules,
  newId: () => string,
  run: Run,
): Promise<RoutedBoard> {
  const [nets, open] = [new Set<string>(), new Set<string>()]
  const given = BoardDraft.of(text)
  const { astray, shorts } = await finished(copperAstray(given.scene, rules))
  for (const item of await finished(leftOver(given.scene, astray))) astray.add(item)
  let draft = await given.without(astray).withFilledZones(rules)
  let [tracks, vias] = [0, 0]
  for (let pass = 1; pass <= MOST_PASSES; pass++) {
    const routing = await run(routeBoard(draft.scene, rules, open))
    if (routing.nets.length === 0) break
    for (const net of routing.nets) nets.add(net)
    for (const net of routing.open) open.add(net)
    tracks += routing.tracks.length
    vias += routing.vias.length
    draft = await draft.withCopper(routing, newId).withFilledZones(rules, placesOf(routing))
  }

  const laid = { draft, nets, open, tracks, vias, lifted: astray.size }
  const better = open.size > 0 ? await withHardNets(laid, rules, newId, run) : laid
  const { draft: last, ...about } = better
  const loose = last === given ? [] : await finished(leftOver(last.scene, new Set()))
  const done = loose.length > 0 ? await last.without(new Set(loose)).withFilledZones(rules) : last
  return { ...about, text: done.text(), nets: [...better.nets], open: [...better.open], shorts }
}

interface Laid extends Pick<RoutedBoard, 'tracks' | 'vias' | 'lifted'> {
  draft: BoardDraft
  nets: ReadonlySet<string>
  open: ReadonlySet<string>
}

/** Lays the nets for which there was no way, one after the other, each in place of old tracks that can go another way. */
async function withHardNets(before: Laid, rules: DesignRules, newId: () => string, run: Run): Promise<Laid> {
  const routings: Routing[] = []
  const open = new Set(before.open)
  let { draft, lifted } = before
  let joined = await finished(joinedCopper(draft.scene))
  const sizesOf = (net: string) => drawnSizes(draft.drawn, rules, net)
  /** How many were laid when a net found no way. It is tried once more when there are others by then. */
  const tried = new Map<string, number>()
  for (const name of [...before.open, ...before.open]) {
    if (!open.has(name) || tried.get(name) === routings.length) continue
    tried.set(name, routings.length)
    const routing = await run(quiet(routeAlone(draft.scene, rules, joined, name, sizesOf)))
    if (routing.open.length > 0) continue
    open.delete(name)
    routings.push(routing)
    lifted += routing.lifted.length
    draft = draft.without(new Set(routing.lifted)).withCopper(routing, newId)
    joined = await finished(joinedCopper(draft.scene))
  }
  if (routings.length === 0) return before

  // The new tracks may have cut filled areas into pieces.
  draft = await draft.withFilledZones(rules)
  const last = await run(quiet(routeBoard(draft.scene, rules, open)))
  if (last.nets.length > 0) {
    draft = await draft.withCopper(last, newId).withFilledZones(rules, placesOf(last))
    routings.push(last)
  }
  for (const net of last.open) open.add(net)
  if (open.size >= before.open.size) return before
  for (const routing of routings) await run(shown(routing))
  const count = (kind: 'tracks' | 'vias') => routings.reduce((sum, routing) => sum + routing[kind].length, before[kind])
  const nets = new Set([...before.nets, ...routings.flatMap((routing) => routing.nets)])
  return { draft, nets, open, tracks: count('tracks'), vias: count('vias'), lifted }
}

/** As small as the narrowest track and the smallest via with which the designer has joined a net. */
function drawnSizes({ tracks, vias }: BoardScene, rules: DesignRules, name: string): Partial<NetClass> {
  const { trackWidth, viaSize } = rules.of(name)
  const widths = tracks.flatMap(({ net, width }) => (net === name ? width : []))
  const [via] = vias.filter(({ net }) => net === name).toSorted((a, b) => a.size - b.size)
  return {
    trackWidth: Math.min(trackWidth, ...widths),
    ...(via && via.size < viaSize && { viaSize: via.size, viaDrill: via.drill }),
  }
}

/** The steps of a try, of which nobody hears before it has led to something. */
function* quiet(steps: Generator<RouteStep | undefined, Routing>): Generator<undefined, Routing> {
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
    yield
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

/** The end of long work. Others get to work in between. */
async function finished<T>(steps: Generator<undefined, T>): Promise<T> {
  let pause = performance.now() + SLICE_MS
  for (;;) {
    const step = steps.next()
    if (step.done) return step.value
    if (performance.now() < pause) continue
    await setImmediate()
    pause = performance.now() + SLICE_MS
  }
}

/** The tracks and vias that are too close to a pad of another net or to a bare hole, and the parts whose pads lie on each other. */
function* copperAstray(
  scene: BoardScene,
  rules: DesignRules,
): Generator<undefined, { astray: Set<KicadNode>; shorts: string[] }> {
  const astray = new Set<KicadNode>()
  const shorts = new Set<string>()
  const copper = boardCopper(scene).filter(({ kind }) => kind === 'pad' || kind === 'track' || kind === 'via')
  const holes = bareHoles(scene, rules)
  const isHole = (body: Copper | BareHole): body is BareHole => !('kind' in body)
  const room = (body: Copper | BareHole) =>
    isHole(body) ? body.clearance : Math.max(ownClearance(body), rules.of(body.net).clearance, rules.leastClearance)
  const isPart = (body: Copper | BareHole) => isHole(body) || body.kind === 'pad'
  for (const pair of closePairs<Copper | BareHole>([...copper, ...holes], room, (a, b) => isPart(a) || isPart(b))) {
    yield
    if (!pair) continue
    const [own, other] = isPart(pair.a) ? [pair.a, pair.b] : [pair.b, pair.a]
    if (isHole(other)) continue
    const needed = isHole(own) ? own.clearance : areOne(own, other) ? 0 : clearanceBetween(own, other, rules)
    const laid = other.kind === 'track' ? other.track : other.kind === 'via' ? other.via : undefined
    const isCurved = other.kind === 'track' && other.track.node[0] === 'arc'
    if (laid && !laid.locked && pair.gap < needed - (isCurved ? CURVE_TOLERANCE : TOLERANCE)) astray.add(laid.node)
    else if (
      !isHole(own) &&
      own.kind === 'pad' &&
      other.kind === 'pad' &&
      own.part !== other.part &&
      needed > 0 &&
      pair.gap === 0
    ) {
      shorts.add([own.part.ref, other.part.ref].toSorted(compareReferences).join(' and '))
    }
  }
  return { astray, shorts: [...shorts] }
}

/** The tracks and vias of nets with pads that lead to none of these, once some others are gone. */
function* leftOver(scene: BoardScene, gone: ReadonlySet<KicadNode>): Generator<undefined, KicadNode[]> {
  const nodeOf = (item: Copper) =>
    item.kind === 'track' ? item.track.node : item.kind === 'via' ? item.via.node : undefined
  const copper = boardCopper(scene).filter((item) => item.net !== '' && !gone.has(nodeOf(item) ?? ''))
  const joined = new Groups<Copper>()
  for (const pair of closePairs(copper, TOUCHING)) {
    yield
    if (pair && pair.a.net === pair.b.net) joined.join(pair.a, pair.b)
  }
  const held = new Set(copper.flatMap((item) => (nodeOf(item) ? [] : [joined.find(item)])))
  const nets = new Set(copper.flatMap((item) => (item.kind === 'pad' ? [item.net] : [])))
  return copper.flatMap((item) => {
    const isLocked = (item.kind === 'track' && item.track.locked) || (item.kind === 'via' && item.via.locked)
    return isLocked || !nets.has(item.net) || held.has(joined.find(item)) ? [] : [nodeOf(item) as KicadNode]
  })
}

/** Where a router has laid something, with the room that zones keep from it. */
function placesOf({ tracks, vias }: Routing): Box[] {
  const lines = tracks.flatMap(({ points }) =>
    points.slice(1).map((end, index): Point[] => [points[index] ?? end, end]),
  )
  return [...lines, ...vias.map(({ x, y }): Point[] => [[x, y]])].map((way) => {
    const { minX, minY, maxX, maxY } = bounds([way])
    return { minX: minX - ROOM, minY: minY - ROOM, maxX: maxX + ROOM, maxY: maxY + ROOM }
  })
}
