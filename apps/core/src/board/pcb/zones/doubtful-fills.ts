import { child, num } from '@orvenix/common/kicad/tree'
import { apart, bounds, type Box, enclosing, grown, type Polygon } from '@orvenix/common/polygons'
import { flatten } from '../../shapes.ts'
import { BoardGrid } from '../board-grid.ts'
import { type Body, boxOf, closePairs, type Outline } from '../close-pairs.ts'
import { zoneGap } from '../copper/copper.ts'
import type { DesignRules } from '../rules.ts'
import type { BoardScene, Zone } from '../scene.ts'
import { isHatched } from './hatching.ts'
import type { Item } from './surroundings.ts'
import { lacksGap, thermalPads } from './thermals.ts'

/** In millimetres: the distance between the places that are looked at for missing copper. */
const PITCH = 0.2
/** Filled areas keep this much too little room in places, because their curves are short lines. */
const SLACK = 0.0004
const CURVE_SLACK = 0.0012
/** How far around a doubtful place the copper is measured. */
const AROUND = 0.3

/** What a cell holds in place of a net's number. */
const FREE = 0
const TAKEN = -1

type Fill = Body & { zone: Zone; net: string }

/**
 * The places on each layer where the copper of zones may be out of date: too close to something, or missing where something
 * was before. They are found quickly and roughly; what is wrong there has to be measured.
 */
export function doubtfulPlaces(scene: BoardScene, rules: DesignRules, items: Item[]): ReadonlyMap<string, Box[]> {
  const zones = scene.zones.filter(({ keepout, fills }) => keepout.length === 0 && fills.length > 0)
  const places = new Map(scene.copper.map((layer): [string, Box[]] => [layer, []]))
  for (const { layers, box } of tooClose(scene, rules, zones, items)) {
    for (const [index, layer] of scene.copper.entries()) if (layers & (1 << index)) places.get(layer)?.push(box)
  }
  for (const { layer, box } of coveredPads(scene, zones, items)) places.get(layer)?.push(box)
  const grid = new BoardGrid(scene.box, PITCH)
  for (const [layer, found] of places) found.push(...missing(scene, rules, zones, items, layer, grid))
  return places
}

function* tooClose(
  { copper }: BoardScene,
  rules: DesignRules,
  zones: Zone[],
  items: Item[],
): Generator<{ layers: number; box: Box }> {
  const fills = zones.flatMap((zone) =>
    zone.fills.map(({ points, width, layer }): Fill => {
      const outlines = [{ points: flatten(points), radius: width / 2, filled: true }]
      return { zone, net: zone.net, layers: 1 << copper.indexOf(layer), outlines }
    }),
  )
  const gaps = new Map(zones.map((zone) => [zone, zoneGap(zone, rules)]))
  const isFill = (body: Fill | Item): body is Fill => 'zone' in body
  const room = (body: Fill | Item) => (isFill(body) ? (gaps.get(body.zone) ?? 0) : body.clearance)
  const mayMatter = (a: Fill | Item, b: Fill | Item) => isFill(a) !== isFill(b) && (a.net !== b.net || a.net === '')
  for (const pair of closePairs<Fill | Item>([...fills, ...items], room, mayMatter)) {
    if (!pair) continue
    const [fill, item] = isFill(pair.a) ? [pair.a, pair.b] : [pair.b, pair.a]
    if (!isFill(fill) || isFill(item)) continue
    const needed = item.isOwnClearance ? item.clearance : Math.max(item.clearance, gaps.get(fill.zone) ?? 0)
    const radius = Math.max(...item.outlines.map((outline) => outline.radius))
    if (pair.gap > needed - SLACK - CURVE_SLACK * (needed + radius)) continue
    yield { layers: fill.layers & item.layers, box: grown(item.box, needed + AROUND) }
  }
}

/** Pads that were put into a filled area of their net, where they have no gap around them. */
function* coveredPads({ copper }: BoardScene, zones: Zone[], items: Item[]): Generator<{ layer: string; box: Box }> {
  const pads = new Map<string, Item[]>()
  for (const item of items) {
    if (item.copper?.kind !== 'pad') continue
    const known = pads.get(item.net)
    if (known) known.push(item)
    else pads.set(item.net, [item])
  }
  for (const zone of zones) {
    for (const fill of zone.fills) {
      const corners = flatten(fill.points)
      const [around, bit] = [bounds([corners]), 1 << copper.indexOf(fill.layer)]
      const near = (pads.get(zone.net) ?? []).filter(({ box, layers }) => layers & bit && !apart(box, around))
      if (near.length === 0) continue
      const isCopper = enclosing([corners])
      for (const thermal of thermalPads(
        zone,
        near.flatMap((item) => item.copper ?? []),
      )) {
        if (lacksGap(thermal, isCopper))
          yield { layer: fill.layer, box: grown(boxOf(thermal.copper), thermal.gap + AROUND) }
      }
    }
  }
}

/** Where a zone could be filled, beside copper of its own, and isn't. */
function missing(
  scene: BoardScene,
  rules: DesignRules,
  all: Zone[],
  items: Item[],
  layer: string,
  grid: BoardGrid,
): Box[] {
  const zones = all.filter(({ fills }) => fills.some((fill) => fill.layer === layer))
  if (zones.length === 0) return []
  const bit = 1 << scene.copper.indexOf(layer)
  const numbers = new Map<string, number>()
  const numberOf = (net: string) => {
    const known = net === '' ? TAKEN : (numbers.get(net) ?? numbers.size + 1)
    if (known !== TAKEN) numbers.set(net, known)
    return known
  }
  // Only where the narrowest copper that may be made fits in is something missing.
  const half = Math.max(...zones.map(({ node }) => num(node, 'min_thickness', 1, 0.25))) / 2
  const gap = Math.max(...zones.map((zone) => zoneGap(zone, rules)))
  const thermalGap = Math.max(...zones.map(({ node }) => num(child(node, 'fill') ?? [], 'thermal_gap', 1, 0.5)))

  /** For each cell the only net whose zones may have copper there. */
  const owners = new Int32Array(grid.size).fill(TAKEN)
  grid.visitInside(scene.outline.loops, (cell) => (owners[cell] = FREE))
  const take = (outline: Outline, distance: number, net: number) =>
    grid.visitNear(outline, distance + half, (cell) => {
      owners[cell] = owners[cell] === FREE || owners[cell] === net ? net : TAKEN
    })
  const edge = (loop: Polygon, radius = 0): Outline => {
    return { points: [...loop, ...loop.slice(0, 1)], radius, filled: false }
  }
  for (const loop of scene.outline.loops) take(edge(loop), rules.edgeClearance, TAKEN)
  for (const item of items) {
    if (!(item.layers & bit)) continue
    const isPad = item.copper?.kind === 'pad'
    const distance = Math.max(item.clearance, gap, isPad ? thermalGap : 0)
    for (const outline of item.outlines) {
      if ((outline.layers ?? bit) & bit) take(outline, distance, isPad ? TAKEN : numberOf(item.net))
    }
  }
  for (const { keepout, layers, outlines } of scene.zones) {
    if (!keepout.includes('copperpour') || !layers.includes(layer)) continue
    const loops = outlines.map(flatten)
    grid.visitInside(loops, (cell) => (owners[cell] = TAKEN))
    for (const loop of loops) take(edge(loop), 0, TAKEN)
  }
  const filled = new Int32Array(grid.size)
  for (const { net, fills } of zones) {
    for (const { points, width, layer: own } of fills) {
      if (own !== layer) continue
      const loop = flatten(points)
      grid.visitInside([loop], (cell) => (filled[cell] = numberOf(net)))
      take(edge(loop, width / 2), gap, numberOf(net))
    }
  }

  /** The cells where copper of a net is missing. */
  const lacking = new Int32Array(grid.size)
  const mayHold = (cell: number, net: number) => owners[cell] === FREE || owners[cell] === net
  for (const zone of zones) {
    if (isHatched(zone)) continue // each of its holes would count
    const { net, outlines } = zone
    const [number, loops] = [numberOf(net), outlines.map(flatten)]
    grid.visitInside(loops, (cell) => {
      if (filled[cell] === 0 && mayHold(cell, number)) lacking[cell] = number
    })
    for (const loop of loops) grid.visitNear(edge(loop), half, (cell) => (lacking[cell] = 0))
  }
  return patches(lacking, grid, (cell, net) => filled[cell] === net && mayHold(cell, net))
}

/** Boxes around cells of one net that hang together, and of which one lies beside a place that `isFilled`. */
function patches(lacking: Int32Array, grid: BoardGrid, isFilled: (cell: number, net: number) => boolean): Box[] {
  const { columns } = grid
  const found: Box[] = []
  for (let first = 0; first < lacking.length; first++) {
    const net = lacking[first] as number
    if (net === 0) continue
    let isBesideCopper = false
    const cells = [first]
    lacking[first] = 0
    for (const cell of cells) {
      for (const next of [cell - 1, cell + 1, cell - columns, cell + columns]) {
        if (isFilled(next, net)) isBesideCopper = true
        if (lacking[next] !== net) continue
        lacking[next] = 0
        cells.push(next)
      }
    }
    if (isBesideCopper) found.push(grown(bounds([cells.map((cell) => grid.placeOf(cell))]), AROUND))
  }
  return found
}
