import { bounds, type Box, type Point } from '@orvenix/common/polygons'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { BLOCKED, type Claim, Claims, FREE } from './claims.ts'
import { closePairs, disc } from '../pcb/close-pairs.ts'
import { type Connection, missingConnections, type PadCopper } from '../pcb/connections.ts'
import { areOne, bareHoles, boardCopper, clearanceOf, type Copper, ownClearance, ringOf } from '../pcb/copper.ts'
import { Groups } from '../groups.ts'
import { type Node, PathSearch } from './path-search.ts'
import { RoutingGrid } from './routing-grid.ts'
import type { DesignRules, NetClass } from '../pcb/rules.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { flatten } from '../shapes.ts'
import { cellsAlong, straighten } from './straighten.ts'

export interface RoutedTrack {
  id: number
  net: string
  layer: string
  points: Point[]
  width: number
}

export interface RoutedVia {
  id: number
  net: string
  x: number
  y: number
  size: number
  drill: number
}

interface RoutedCopper {
  tracks: RoutedTrack[]
  vias: RoutedVia[]
}

/** A moment of the work, with all copper that the router has laid by then. */
export interface RouteStep extends RoutedCopper {
  kind: 'attempt' | 'connection'
  net: string
  /** The pad from which the connection goes out, and the one to which it leads unless that is a filled zone. */
  from: Point
  to: Point
  /** Whether the connection stands. */
  routed: boolean
  /** How much of the work is done, from 0 to 1. Lifted connections count anew. */
  done: number
}

export interface Routing extends RoutedCopper {
  /** The nets that weren't whole before, and those of them that still aren't. */
  nets: string[]
  open: string[]
  /** The tracks and vias of the board that have to go, so that the new ones have room. */
  lifted: KicadList[]
}

/** A net that is laid alone, with all means: on a finer grid, and by lifting old tracks of others. */
export interface HardNet {
  name: string
  /** For tracks and vias that the designer has drawn smaller than the rules of the net say. */
  sizes: Partial<NetClass>
  /** The nets whose old tracks stay in any case. */
  kept: ReadonlySet<string>
}

interface Net {
  /** What the grid's cells hold for it. */
  id: number
  name: string
  class: NetClass
  /** What it had before, its pads included. */
  copper: Copper[]
  links: Link[]
  /** The layer on which a filled zone reaches most of its pads. */
  zoneLayer?: number
  /** The cells over which inner layers are filled with its copper, so that a via reaches it. */
  plane?: Uint8Array
}

/** A connection to be laid. Without `to` it leads to the net's filled zone. */
interface Task {
  net: Net
  from: PadCopper
  to?: PadCopper
  tries: number
}

interface Link extends RoutedCopper {
  task: Task
  nodes: Node[]
}

/** In steps of the grid: crossing the copper of another net, which is lifted then and laid anew. */
const LIFT_COST = 12
/** The same for old tracks, which the designer has drawn. */
const OLD_LIFT_COST = 60
/** For each step through a filled zone, which the track cuts. */
const ZONE_COST = 1
/** In millimetres: how far a way may lead beyond the pads that it joins. */
const DETOUR = 25
/** How often a connection may be laid, or lift others. */
const MOST_TRIES = 4
/** In millimetres: the finest grid for a whole board, and for a net that is laid alone. */
const FINEST = 0.1
const FINEST_ALONE = 0.05
/** The same as `DETOUR` for a net that is laid alone. */
const DETOUR_ALONE = 8
/** For a via in the room of a part, where it may lie under its body. */
const COVERED_COST = 15

/**
 * Lays the missing tracks on the outer layers of a board, but not those of nets that were `givenUp` before. What is there
 * already stays; zones have to be filled anew afterwards. It gives each step, or nothing when its caller could pause.
 */
export function* routeBoard(
  scene: BoardScene,
  rules: DesignRules,
  givenUp: ReadonlySet<string> = new Set(),
): Generator<RouteStep | undefined, Routing> {
  const copper = boardCopper(scene)
  const { joined, missing } = yield* missingIn(copper)
  const wanted = missing.filter(({ net }) => !givenUp.has(net))
  if (wanted.length === 0) return { tracks: [], vias: [], nets: [], open: [], lifted: [] }
  return yield* new Router(scene, rules, copper, joined, wanted).run()
}

/** Lays a single net for which there was no way. Where it lifts tracks of others, these have to be laid again. */
export function* routeAlone(
  scene: BoardScene,
  rules: DesignRules,
  net: HardNet,
): Generator<RouteStep | undefined, Routing> {
  const copper = boardCopper(scene)
  const { joined, missing } = yield* missingIn(copper.filter((item) => item.net === net.name))
  if (missing.length === 0) return { tracks: [], vias: [], nets: [], open: [], lifted: [] }
  return yield* new Router(scene, rules, copper, joined, missing, net).run()
}

function* missingIn(copper: Copper[]): Generator<undefined, { joined: Groups<Copper>; missing: Connection[] }> {
  const joined = new Groups<Copper>()
  for (const pair of closePairs(copper, 1e-6)) {
    if (pair && areOne(pair.a, pair.b)) joined.join(pair.a, pair.b)
    yield
  }
  return { joined, missing: yield* missingConnections(copper, joined) }
}

/** The part of the board in which ways between pads may run: the smaller it is, the finer is its grid. */
function roomFor(missing: Connection[], board: Box, detour: number): Box {
  const { minX, minY, maxX, maxY } = bounds([
    missing.flatMap(({ from, to }) => [from, to].map(({ pad }) => [pad.x, pad.y] as Point)),
  ])
  return {
    minX: Math.max(board.minX, minX - detour),
    minY: Math.max(board.minY, minY - detour),
    maxX: Math.min(board.maxX, maxX + detour),
    maxY: Math.min(board.maxY, maxY + detour),
  }
}

/** The tracks and vias in a piece of copper, as the board's file has them. */
const nodeOf = (item: Copper): KicadList[] =>
  item.kind === 'track' ? [item.track.node] : item.kind === 'via' ? [item.via.node] : []

const isLoose = (item: Copper) =>
  (item.kind === 'track' && !item.track.locked) || (item.kind === 'via' && !item.via.locked)

class Router {
  readonly #scene: BoardScene
  readonly #rules: DesignRules
  readonly #grid: RoutingGrid
  /** The front and the back; on boards of one layer only that. */
  readonly #layers: string[]
  readonly #search: PathSearch
  readonly #claims = new Map<NetClass, Claims>()
  readonly #nets = new Map<string, Net>()
  /** The net whose zone fills a node. */
  readonly #zones: Int32Array
  /** The cells in the room of parts. */
  readonly #covered: Uint8Array
  /** What was joined before. */
  readonly #joined: Groups<Copper>
  readonly #copper: Copper[]
  readonly #missing: Connection[]
  readonly #copperNodes = new Map<Copper, Node[]>()
  readonly #alone?: HardNet
  /** Old tracks and vias of others that may go when there is no way beside them. */
  #liftable: Copper[] = []
  readonly #lifted: KicadList[] = []
  #lastId = 0

  constructor(
    scene: BoardScene,
    rules: DesignRules,
    copper: Copper[],
    joined: Groups<Copper>,
    missing: Connection[],
    alone?: HardNet,
  ) {
    this.#alone = alone
    this.#scene = scene
    this.#rules = rules
    this.#copper = copper
    this.#joined = joined
    this.#missing = missing
    this.#grid = alone
      ? new RoutingGrid(roomFor(missing, scene.box, DETOUR_ALONE), FINEST_ALONE)
      : new RoutingGrid(roomFor(missing, scene.box, DETOUR), FINEST)
    this.#layers = [...new Set([scene.copper[0], scene.copper.at(-1)])].filter((layer) => layer !== undefined)
    this.#search = new PathSearch(this.#grid.size * this.#layers.length)
    this.#zones = new Int32Array(this.#grid.size * this.#layers.length)
    this.#covered = new Uint8Array(this.#grid.size)
    for (const { contours } of scene.parts) this.#grid.visitInside(contours, (cell) => (this.#covered[cell] = 1))
  }

  *run(): Generator<RouteStep | undefined, Routing> {
    for (const item of this.#copper) if (item.net) this.#netOf(item.net).copper.push(item)
    const alone = this.#alone
    if (alone) {
      // What lies on inner layers couldn't be laid again, and what joins no pads has another purpose.
      const joining = new Set(this.#copper.flatMap((item) => (item.kind === 'pad' ? item.net : [])))
      const isOuter = (item: Copper) => item.kind === 'via' || this.#bits(item.layers) !== 0
      this.#liftable = this.#copper.filter(
        (item) =>
          item.net !== alone.name &&
          !alone.kept.has(item.net) &&
          joining.has(item.net) &&
          isLoose(item) &&
          isOuter(item),
      )
    }
    this.#findZones()
    const queue = this.#tasks(this.#missing)
    const nets = [...new Set(queue.map(({ net }) => net))]
    for (const netClass of new Set(nets.map((net) => net.class))) {
      const claims = this.#claimBoard(netClass)
      this.#claims.set(netClass, claims)
      for (const item of this.#liftable) this.#claimCopper(claims, item, netClass)
      yield
    }

    const open = new Set<Task>()
    for (let task = queue.shift(); task; task = queue.shift()) {
      if (this.#isJoined(task)) continue
      yield this.#step('attempt', task, false, queue)
      const way = yield* this.#findWay(task, queue)
      if (way) this.#lay(task, way)
      else open.add(task)
      yield this.#step('connection', task, way !== undefined, queue)
    }
    const stillOpen = [...open].filter((task) => !this.#isJoined(task)).map(({ net }) => net.name)
    const names = nets.map(({ name }) => name)
    return { ...this.#laid(), nets: names, open: [...new Set(stillOpen)], lifted: this.#lifted }
  }

  #netOf(name: string): Net {
    let net = this.#nets.get(name)
    if (!net) {
      const sizes = name === this.#alone?.name ? this.#alone.sizes : undefined
      const netClass = sizes ? { ...this.#rules.of(name), ...sizes } : this.#rules.of(name)
      net = { id: this.#nets.size + 1, name, class: netClass, copper: [], links: [] }
      this.#nets.set(name, net)
    }
    return net
  }

  #findZones() {
    const { size } = this.#grid
    const inner = this.#scene.copper.slice(1, -1)
    for (const zone of this.#scene.zones.toSorted((a, b) => a.priority - b.priority)) {
      if (!zone.net || zone.keepout.length > 0) continue
      const net = this.#netOf(zone.net)
      const within = zone.fills.filter(({ layer }) => inner.includes(layer))
      for (const fill of within) {
        const plane = (net.plane ??= new Uint8Array(size))
        this.#grid.visitInside([flatten(fill.points)], (cell) => (plane[cell] = 1))
      }
      for (const [layer, name] of this.#layers.entries()) {
        const fills = zone.fills.filter((fill) => fill.layer === name)
        if (fills.length === 0) continue
        net.zoneLayer = Math.max(net.zoneLayer ?? 0, layer)
        const mark = (cell: number) => (this.#zones[layer * size + cell] = net.id)
        this.#grid.visitInside(
          fills.map(({ points }) => flatten(points)),
          mark,
        )
      }
    }
  }

  /** Short connections come first: they have the least choice. */
  #tasks(missing: Connection[]): Task[] {
    const tasks: Task[] = []
    const reaching = new Set<Copper>()
    for (const { copper, zoneLayer, plane } of this.#nets.values()) {
      for (const item of copper) {
        if (item.kind !== 'zone') continue
        const isOuter = zoneLayer !== undefined && this.#bits(item.layers) & (1 << zoneLayer)
        if (isOuter || (plane && this.#bits(item.layers) === 0)) reaching.add(this.#joined.find(item))
      }
    }
    for (const { net: name, from, to } of missing) {
      const net = this.#netOf(name)
      const apart = [from, to].filter((pad) => !reaching.has(this.#joined.find(pad)))
      // Each pad finds its own way to a filled zone, but two pieces of one have to be joined like pads.
      const hasZone = net.zoneLayer !== undefined || net.plane !== undefined
      if (!hasZone || apart.length === 0) tasks.push({ net, from, to, tries: 0 })
      else {
        for (const pad of apart) {
          tasks.push({ net, from: pad, tries: 0 })
          reaching.add(this.#joined.find(pad))
        }
      }
    }
    const length = ({ from, to }: Task) => (to ? Math.hypot(from.pad.x - to.pad.x, from.pad.y - to.pad.y) : 0)
    return tasks.toSorted((a, b) => length(a) - length(b))
  }

  #claimBoard(netClass: NetClass): Claims {
    const { outline, zones } = this.#scene
    const claims = new Claims(this.#grid, this.#layers.length, netClass, this.#rules.holeClearance)
    const all = this.#bits(-1)
    const onBoard = new Uint8Array(this.#grid.size)
    this.#grid.visitInside(outline.loops, (cell) => (onBoard[cell] = 1))
    for (const [cell, isOnBoard] of onBoard.entries()) if (!isOnBoard && outline.loops.length > 0) claims.block(cell)
    for (const loop of outline.loops) {
      const edge = { points: [...loop, ...loop.slice(0, 1)], radius: 0, filled: false }
      claims.add({ outline: edge, layers: all, net: BLOCKED, clearance: this.#rules.edgeClearance })
    }
    for (const { keepout, layers, outlines } of zones) {
      if (!keepout.includes('tracks') && !keepout.includes('vias')) continue
      const kept = keepout.includes('tracks') ? this.#scene.copper.map((name) => layers.includes(name)) : []
      const bits = kept.reduce((all, isKept, index) => (isKept ? all | (1 << index) : all), 0)
      const loops = outlines.map(flatten) // after the first these are holes in it
      this.#grid.visitInside(loops, (cell) => claims.block(cell, this.#bits(bits)))
      for (const loop of loops) {
        const edge = { points: [...loop, ...loop.slice(0, 1)], radius: 0, filled: false }
        claims.add({ outline: edge, layers: this.#bits(bits), net: BLOCKED, clearance: 0 })
      }
    }
    for (const { outlines, clearance } of bareHoles(this.#scene, this.#rules)) {
      for (const outline of outlines) claims.add({ outline, layers: all, net: BLOCKED, clearance })
    }
    const liftable = new Set(this.#liftable)
    for (const item of this.#copper) {
      if (item.kind !== 'zone' && !liftable.has(item)) this.#claimCopper(claims, item, netClass)
    }
    claims.fix()
    return claims
  }

  #claimCopper(claims: Claims, item: Copper, netClass: NetClass) {
    for (const claim of this.#claimsOfCopper(item, netClass)) claims.add(claim)
  }

  #claimsOfCopper(item: Copper, netClass: NetClass): Claim[] {
    const clearance = clearanceOf(item, this.#rules)
    const ring = ringOf(item)
    return item.outlines.map((outline) => ({
      outline,
      layers: this.#bits(item.layers),
      net: item.net ? this.#netOf(item.net).id : BLOCKED,
      clearance: ownClearance(item) ? clearance : Math.max(clearance, netClass.clearance),
      ownVias: item.kind === 'pad' || item.kind === 'via' ? this.#viaDistance(netClass, ring) : undefined,
    }))
  }

  /** How far the middle of a via stays off copper of its own net with a ring of this width around its hole. */
  #viaDistance({ viaSize, viaDrill }: NetClass, ring: number) {
    return Math.max(viaSize / 2, this.#rules.holeDistance + viaDrill / 2 - ring)
  }

  /** Layers of the board as layers that are routed. */
  #bits(layers: number) {
    const back = this.#scene.copper.length - 1
    return (layers & 1) | (back > 0 && layers & (1 << back) ? 2 : 0)
  }

  /** What belongs together with a pad by now, and where ways can begin or end on it. */
  #groupOf(net: Net, pad: PadCopper) {
    const groups = new Groups<Copper | Net>()
    for (const item of net.copper) groups.join(item, this.#joined.find(item))
    for (const { task } of net.links) groups.join(task.from, task.to ?? net)
    const group = groups.find(pad)
    const copper = net.copper.filter((item) => groups.find(item) === group)
    const links = net.links.filter(({ task }) => groups.find(task.from) === group)
    return {
      copper,
      reachesZone: groups.find(net) === group,
      nodes: () => [...copper.flatMap((item) => this.#nodesOf(item, net)), ...links.flatMap(({ nodes }) => nodes)],
    }
  }

  #isJoined({ net, from, to }: Task) {
    const group = this.#groupOf(net, from)
    return to ? group.copper.includes(to) : group.reachesZone
  }

  /** Where a way can begin on copper that was there before. */
  #nodesOf(item: Copper, net: Net): Node[] {
    const known = this.#copperNodes.get(item)
    if (known) return known
    const claims = this.#claims.get(net.class) as Claims
    const { size } = this.#grid
    let cells: number[] = []
    const collect = (cell: number) => cells.push(cell)
    if (item.kind === 'pad' && this.#grid.holds([item.pad.x, item.pad.y])) {
      const { x, y } = item.pad
      cells.push(this.#grid.cellAt([x, y]))
      const isFree = (cell: number) => this.#nodes(item, [cell]).some((node) => claims.tracks[node] === net.id)
      if (!cells.some(isFree)) {
        // Near other pads the middle may be too close to them, and another place on the pad is not.
        for (const outline of item.outlines) this.#grid.visitNear(outline, 0, collect)
        const distance = (cell: number) => {
          const place = this.#grid.placeOf(cell)
          return Math.hypot(place[0] - x, place[1] - y)
        }
        cells = cells
          .filter(isFree)
          .toSorted((a, b) => distance(a) - distance(b))
          .slice(0, 1)
      }
    } else if (item.kind === 'track' || item.kind === 'via') {
      for (const { points } of item.outlines) {
        this.#grid.visitNear({ points, radius: 0, filled: false }, this.#grid.pitch / 2, collect)
      }
    }
    // Old tracks may run closer to others than a new one beside them could.
    const isFree = (node: Node) => node < size * this.#layers.length && claims.tracks[node] === net.id
    const nodes = this.#nodes(item, cells).filter((node) => item.kind === 'pad' || isFree(node))
    this.#copperNodes.set(item, nodes)
    return nodes
  }

  #nodes({ layers }: Copper, cells: number[]): Node[] {
    const bits = this.#bits(layers)
    return this.#layers.flatMap((_, layer) =>
      bits & (1 << layer) ? cells.map((cell) => layer * this.#grid.size + cell) : [],
    )
  }

  /** A free way, or else one for which others are lifted; these come back into the queue. */
  *#findWay(task: Task, queue: Task[]): Generator<undefined, Node[] | undefined> {
    const free = yield* this.#findWith(task, false)
    if (free || ++task.tries > MOST_TRIES) return free
    const way = yield* this.#findWith(task, true)
    if (!way) return undefined
    const lifted = this.#netsOn(way, task.net)
    for (const net of lifted) {
      queue.push(...net.links.map((link) => link.task))
      net.links = []
    }
    const isNear = this.#nearWay(way, task.net)
    const inTheWay = new Set(this.#liftable.filter((item) => isNear(this.#claimsOfCopper(item, task.net.class))))
    this.#liftable = this.#liftable.filter((item) => !inTheWay.has(item))
    for (const item of inTheWay) this.#lifted.push(...nodeOf(item))
    for (const [netClass, claims] of this.#claims) {
      claims.reset()
      for (const item of this.#liftable) this.#claimCopper(claims, item, netClass)
    }
    for (const { links } of this.#nets.values()) for (const link of links) this.#claim(link)
    return way
  }

  #findWith({ net, from, to }: Task, mayLift: boolean) {
    const { columns, rows, size } = this.#grid
    const claims = this.#claims.get(net.class) as Claims
    const liftCost = this.#alone ? OLD_LIFT_COST : LIFT_COST
    const cost = (kind: 'tracks' | 'vias', index: number) => {
      const owner = claims[kind][index]
      if (owner === FREE || owner === net.id) return 0
      return mayLift && claims.couldFree(kind, index, net.id) ? liftCost : Infinity
    }
    const zoneLayers = new Set([...this.#nets.values()].map(({ zoneLayer }) => zoneLayer))
    const layerCosts = this.#layers.map((_, layer) => (zoneLayers.has(layer) ? ZONE_COST : 0))
    const targets = to && new Set(this.#groupOf(net, to).nodes())
    const isZone = (node: Node) =>
      cost('tracks', node) === 0 &&
      (this.#isInZone(node, net) || (net.plane?.[node % size] === 1 && cost('vias', node % size) === 0))
    const ground = {
      columns,
      rows,
      layers: this.#layers.length,
      extra: (node: Node) => cost('tracks', node) + (layerCosts[node < size ? 0 : 1] as number),
      viaExtra: (cell: number) => cost('vias', cell) + (this.#covered[cell] ? COVERED_COST : 0),
      isTarget: targets ? (node: Node) => targets.has(node) : isZone,
      near: targets && this.#boxOf(targets),
    }
    return this.#search.find(ground, this.#groupOf(net, from).nodes())
  }

  #isInZone(node: Node, net: Net) {
    return Math.floor(node / this.#grid.size) === net.zoneLayer && this.#zones[node] === net.id
  }

  #boxOf(nodes: Iterable<Node>) {
    const { columns, size } = this.#grid
    const box = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
    for (const node of nodes) {
      const cell = node % size
      const [column, row] = [cell % columns, Math.floor(cell / columns)]
      box.left = Math.min(box.left, column)
      box.right = Math.max(box.right, column)
      box.top = Math.min(box.top, row)
      box.bottom = Math.max(box.bottom, row)
    }
    return box
  }

  /** The other nets whose laid copper is too close to a way. */
  #netsOn(way: Node[], net: Net): Net[] {
    const isNear = this.#nearWay(way, net)
    return [...this.#nets.values()].filter(
      (other) => other !== net && isNear(other.links.flatMap((link) => this.#claimsOf(link, net.class))),
    )
  }

  /** Tells whether copper with some claims is too close to a way. */
  #nearWay(way: Node[], net: Net): (about: Claim[]) => boolean {
    const { size } = this.#grid
    const claims = this.#claims.get(net.class) as Claims
    const nodes = new Set(way)
    const vias = new Set(
      way.flatMap((node, index) => (node % size === (way[index - 1] ?? -1) % size ? [node % size] : [])),
    )
    return (about) => {
      let isNear = false
      const touch = (isOn: boolean) => (isNear ||= isOn)
      for (const claim of about) {
        claims.visit(
          claim,
          (node) => touch(nodes.has(node)),
          (cell) => touch(vias.has(cell)),
        )
      }
      return isNear
    }
  }

  #lay(task: Task, way: Node[]) {
    const { net } = task
    const { columns, size } = this.#grid
    const claims = this.#claims.get(net.class) as Claims
    const link: Link = { task, nodes: [], tracks: [], vias: [] }
    for (let from = 0; from < way.length;) {
      const layer = Math.floor((way[from] as number) / size)
      let end = from
      while (end + 1 < way.length && Math.floor((way[end + 1] as number) / size) === layer) end++
      const cells = way.slice(from, end + 1).map((node) => node % size)
      const corners = straighten(cells, columns, (cell) => {
        const owner = claims.tracks[layer * size + cell]
        return owner === FREE || owner === net.id
      })
      link.nodes.push(...cellsAlong(corners, columns).map((cell) => layer * size + cell))
      if (corners.length > 1) {
        const points = corners.map((cell) => this.#grid.placeOf(cell))
        const { trackWidth: width } = net.class
        link.tracks.push({ id: ++this.#lastId, net: net.name, layer: this.#layers[layer] as string, points, width })
      }
      const isAbovePlane = end + 1 === way.length && !task.to && !this.#isInZone(way[end] as Node, net)
      if (end + 1 < way.length || isAbovePlane) {
        const [x, y] = this.#grid.placeOf(cells.at(-1) as number)
        link.vias.push({ id: ++this.#lastId, net: net.name, x, y, size: net.class.viaSize, drill: net.class.viaDrill })
      }
      from = end + 1
    }
    net.links.push(link)
    this.#claim(link)
  }

  #claim(link: Link) {
    for (const [netClass, claims] of this.#claims) for (const claim of this.#claimsOf(link, netClass)) claims.add(claim)
  }

  #claimsOf({ task: { net }, tracks, vias }: Link, other: NetClass): Claim[] {
    const about = { net: net.id, clearance: Math.max(net.class.clearance, other.clearance) }
    return [
      ...tracks.map(({ points, width, layer }) => {
        const outline = { points, radius: width / 2, filled: false }
        return { ...about, outline, layers: 1 << this.#layers.indexOf(layer) }
      }),
      ...vias.map(({ x, y, size, drill }) => {
        const ownVias = this.#viaDistance(other, (size - drill) / 2)
        return { ...about, outline: disc([x, y], size / 2), layers: this.#bits(-1), ownVias }
      }),
    ]
  }

  #laid(): RoutedCopper {
    const links = [...this.#nets.values()].flatMap((net) => net.links)
    return { tracks: links.flatMap(({ tracks }) => tracks), vias: links.flatMap(({ vias }) => vias) }
  }

  #step(kind: RouteStep['kind'], { net, from, to = from }: Task, routed: boolean, queue: Task[]): RouteStep {
    const laid = [...this.#nets.values()].reduce((count, { links }) => count + links.length, 0)
    const [start, end]: Point[] = [from, to].map(({ pad }) => [pad.x, pad.y])
    const done = laid / (laid + queue.length + 1)
    return { kind, net: net.name, from: start as Point, to: end as Point, routed, done, ...this.#laid() }
  }
}
