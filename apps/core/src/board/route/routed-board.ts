import { setImmediate } from 'node:timers/promises'
import { compareReferences } from '@orvenix/common/collate'
import { decimal } from '@orvenix/common/kicad/pose'
import { bounds, type Box } from '@orvenix/common/polygons'
import { child, children, patch, q, set, type KicadList, type KicadNode } from '@orvenix/common/kicad/tree'
import { plainText } from '../read.ts'
import { joinedCopper, routeAlone, routeBoard } from './router.ts'
import type { RouteStep, Routing } from './routing.ts'
import { Groups } from '../groups.ts'
import { closePairs } from '../pcb/close-pairs.ts'
import { areOne, boardCopper, clearanceBetween, type Copper } from '../pcb/copper.ts'
import type { DesignRules, NetClass } from '../pcb/rules.ts'
import { type BoardScene, readBoard } from '../pcb/scene.ts'
import { flatten, type Drawn } from '../shapes.ts'
import { fillZones } from '../pcb/zone-fill.ts'

const SLICE_MS = 20
/** Filling a zone around new tracks can cut it into pieces, which the next pass joins. */
const MOST_PASSES = 4
/** In millimetres: curves are stored as short lines, which lie beside them by less than this. */
const TOLERANCE = 0.02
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
  const scene = readBoard(text)
  const { astray, shorts } = await finished(copperAstray(scene, rules))
  for (const item of await finished(leftOver(scene, astray))) astray.add(item)
  const kept = scene.root.filter((item) => !astray.has(item))
  let routed = await withFilledZones(patch(text, scene.root, kept), rules)
  let [tracks, vias] = [0, 0]
  for (let pass = 1; pass <= MOST_PASSES; pass++) {
    const routing = await run(routeBoard(readBoard(routed), rules, open))
    if (routing.nets.length === 0) break
    for (const net of routing.nets) nets.add(net)
    for (const net of routing.open) open.add(net)
    tracks += routing.tracks.length
    vias += routing.vias.length
    routed = await withRouting(routed, routing, rules, newId)
  }

  const laid = { text: routed, nets, open, tracks, vias, lifted: astray.size }
  const better = open.size > 0 ? await withHardNets(laid, scene, rules, newId, run) : laid
  return { ...better, nets: [...better.nets], open: [...better.open], shorts }
}

interface Laid extends Pick<RoutedBoard, 'text' | 'tracks' | 'vias' | 'lifted'> {
  nets: ReadonlySet<string>
  open: ReadonlySet<string>
}

/**
 * Lays the nets for which there was no way, one after the other, each in place of old tracks that can go another way. `drawn`
 * is the board as it came.
 */
async function withHardNets(
  before: Laid,
  drawn: BoardScene,
  rules: DesignRules,
  newId: () => string,
  run: Run,
): Promise<Laid> {
  const routings: Routing[] = []
  const open = new Set(before.open)
  let { text, lifted } = before
  let scene = readBoard(text)
  let joined = await finished(joinedCopper(scene))
  const sizesOf = (net: string) => drawnSizes(drawn, rules, net)
  /** How many were laid when a net found no way. It is tried once more when there are others by then. */
  const tried = new Map<string, number>()
  for (const name of [...before.open, ...before.open]) {
    if (!open.has(name) || tried.get(name) === routings.length) continue
    tried.set(name, routings.length)
    const routing = await run(quiet(routeAlone(scene, rules, joined, name, sizesOf)))
    if (routing.open.length > 0) continue
    open.delete(name)
    routings.push(routing)
    lifted += routing.lifted.length
    const gone = new Set<KicadNode>(routing.lifted)
    const rest = scene.root.filter((item) => !gone.has(item))
    text = withTracks(patch(text, scene.root, rest), routing, newId)
    scene = readBoard(text)
    joined = await finished(joinedCopper(scene))
  }
  if (routings.length === 0) return before

  // The new tracks may have cut filled areas into pieces.
  text = await withFilledZones(text, rules)
  const last = await run(quiet(routeBoard(readBoard(text), rules, open)))
  if (last.nets.length > 0) {
    text = await withRouting(text, last, rules, newId)
    routings.push(last)
  }
  for (const net of last.open) open.add(net)
  if (open.size >= before.open.size) return before
  for (const routing of routings) await run(shown(routing))
  const count = (kind: 'tracks' | 'vias') => routings.reduce((sum, routing) => sum + routing[kind].length, before[kind])
  const nets = new Set([...before.nets, ...routings.flatMap((routing) => routing.nets)])
  return { text, nets, open, tracks: count('tracks'), vias: count('vias'), lifted }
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

/** The tracks and vias that are too close to a pad of another net, and the parts whose pads lie on each other. */
function* copperAstray(
  scene: BoardScene,
  rules: DesignRules,
): Generator<undefined, { astray: Set<KicadNode>; shorts: string[] }> {
  const astray = new Set<KicadNode>()
  const shorts = new Set<string>()
  const copper = boardCopper(scene).filter(({ kind }) => kind === 'pad' || kind === 'track' || kind === 'via')
  for (const pair of closePairs(copper, rules.largestClearance)) {
    yield
    if (!pair || areOne(pair.a, pair.b)) continue
    const [pad, other] = pair.a.kind === 'pad' ? [pair.a, pair.b] : [pair.b, pair.a]
    if (pad.kind !== 'pad') continue
    const laid = other.kind === 'track' ? other.track : other.kind === 'via' ? other.via : undefined
    const isTooClose = pair.gap < clearanceBetween(pad, other, rules) - TOLERANCE
    if (laid && !laid.locked && isTooClose) astray.add(laid.node)
    else if (other.kind === 'pad' && other.part !== pad.part && pair.gap === 0) {
      shorts.add([pad.part.ref, other.part.ref].toSorted(compareReferences).join(' and '))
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

/** The text of a board with the tracks and vias of a router, and with its zones filled around them. */
function withRouting(text: string, routing: Routing, rules: DesignRules, newId: () => string): Promise<string> {
  const places = [
    ...routing.tracks.flatMap(({ points }) =>
      points.slice(1).map((end, index) => bounds([[points[index] ?? end, end]])),
    ),
    ...routing.vias.map(({ x, y }) => bounds([[[x, y]]])),
  ]
  return withFilledZones(withTracks(text, routing, newId), rules, places.map(withRoom))
}

function withTracks(text: string, routing: Pick<Routing, 'tracks' | 'vias'>, newId: () => string): string {
  const scene = readBoard(text)
  const { root, copper, version } = scene
  const numbers = new Map(children(root, 'net').map((net) => [plainText(net[2]), net[1] ?? '0']))
  const net = (name: string): KicadList => ['net', numbers.get(name) ?? q(name)]
  // Older versions know these ids by another name, or not at all.
  const id = (): KicadList[] => (version >= 20231212 ? [['uuid', q(newId())]] : [])
  const at = (head: string, x: number, y: number): KicadList => [head, decimal(x), decimal(y)]
  const outer = [copper[0] ?? 'F.Cu', copper.at(-1) ?? 'B.Cu'].map((layer) => writtenLayer(scene, layer))
  const added = [
    ...routing.tracks.flatMap(({ points, width, layer, net: name }) =>
      points.slice(1).map(([x, y], index): KicadList => {
        const [fromX, fromY] = points[index] ?? [x, y]
        const ends = [at('start', fromX, fromY), at('end', x, y)]
        return [
          'segment',
          ...ends,
          ['width', decimal(width)],
          ['layer', writtenLayer(scene, layer)],
          net(name),
          ...id(),
        ]
      }),
    ),
    ...routing.vias.map(({ x, y, size, drill, net: name }): KicadList => {
      const sizes: KicadList[] = [
        ['size', decimal(size)],
        ['drill', decimal(drill)],
      ]
      return ['via', at('at', x, y), ...sizes, ['layers', ...outer], net(name), ...id()]
    }),
  ]
  return patch(text, root, [...root, ...added])
}

/** The text of a board with its zones filled as its copper asks for now. */
export async function withFilledZones(text: string, rules: DesignRules, added?: Box[]): Promise<string> {
  const scene = readBoard(text)
  const fills = await fillZones(scene, rules, added)
  if (fills.size === 0) return text
  const zones = new Map([...fills].map(([{ node }, fill]) => [node, filledZone(scene, node, fill)]))
  const root = scene.root.map((item) => (typeof item === 'string' ? item : (zones.get(item) ?? item)))
  return patch(text, scene.root, root)
}

/** A layer as the board's file names it. */
const writtenLayer = ({ layers }: BoardScene, layer: string) =>
  q(layers.find(({ name }) => name === layer)?.written ?? layer)

/** With what lies around it, as far as filled areas keep away. */
const withRoom = ({ minX, minY, maxX, maxY }: Box): Box => ({
  minX: minX - ROOM,
  minY: minY - ROOM,
  maxX: maxX + ROOM,
  maxY: maxY + ROOM,
})

function filledZone(scene: BoardScene, node: KicadList, fills: Drawn[]): KicadList {
  const zone = node.filter((item) => typeof item === 'string' || !/^fill(ed_polygon|_segments)$/.test(String(item[0])))
  const settings = (child(zone, 'fill') ?? []).slice(1)
  set(zone, 'fill', ['yes', ...settings.filter((item) => typeof item !== 'string')])
  // Without this the outer half of a line around each area would belong to it, too.
  set(zone, 'filled_areas_thickness', ['no'])
  const areas = fills.map(({ layer, points }): KicadList => {
    // As exact as KiCad: where old copper stays, rounding could bring it too close to something.
    const corners = flatten(points).map(([x, y]): KicadList => ['xy', decimal(x, 6), decimal(y, 6)])
    return ['filled_polygon', ['layer', writtenLayer(scene, layer)], ['pts', ...corners]]
  })
  return [...zone, ...areas]
}
