import { bounds, type Box, type Point } from '@orvenix/common/polygons'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { missingConnections, type Connection, type PadCopper } from '../pcb/connections.ts'
import { boardCopper, type Copper } from '../pcb/copper.ts'
import type { DesignRules, NetClass } from '../pcb/rules.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { type Claim, type Claims, FREE } from './claims.ts'
import { RoutingGround } from './ground.ts'
import { BoardGrid } from '../pcb/board-grid.ts'
import { FilledZones } from './filled-zones.ts'
import { findJoints, groupsOf, type Joints } from './joints.ts'
import { groupOf, isJoined, type Link, type Net, shortestFirst, type Task, tasksOf } from './nets.ts'
import { type Node, PathSearch } from './path-search.ts'
import type { RoutedCopper, RouteStep, Routing } from './routing.ts'
import { cellsAlong, straighten } from './straighten.ts'

/** A board's copper, and what of it hangs together. */
export interface JoinedCopper {
  copper: Copper[]
  joints: Joints
}

/** In steps of the grid: crossing the copper of another net, which is lifted then and laid anew. */
const LIFT_COST = 12
/** For each step through a filled zone, which the track cuts. */
const ZONE_COST = 1
/** For each step where the arms have room by which a pad hangs in a filled zone. */
const ARMS_COST = 2
/** In millimetres: how far a way may lead beyond the pads that it joins, and the finest grid. */
const WHOLE_BOARD = { detour: 25, finest: 0.1 }
/** The same for a net that is laid alone. */
const ALONE = { detour: 8, finest: 0.05 }
/** How often a connection may lift others. */
const MOST_TRIES = 4
/** How often that may happen to make room for a single net. */
const MOST_LIFTS = 40
/** For a via in the room of a part, where it may lie under its body. */
const COVERED_COST = 15

const NOTHING: Routing = { tracks: [], vias: [], nets: [], open: [], lifted: [] }

export function* joinedCopper(scene: BoardScene): Generator<undefined, JoinedCopper> {
  const copper = boardCopper(scene)
  return { copper, joints: yield* findJoints(copper) }
}

/**
 * Lays the missing tracks on the outer layers of a board, but not those of nets that were `givenUp` before. What is there
 * already stays; zones have to be filled anew afterwards. It gives each step, or nothing when its caller could pause.
 */
export function* routeBoard(
  scene: BoardScene,
  rules: DesignRules,
  givenUp: ReadonlySet<string> = new Set(),
): Generator<RouteStep | undefined, Routing> {
  const joined = yield* joinedCopper(scene)
  const missing = yield* missingConnections(joined.copper, groupsOf(joined.copper, joined.joints))
  const wanted = missing.filter(({ net }) => !givenUp.has(net))
  if (wanted.length === 0) return NOTHING
  return yield* new Router(scene, rules, joined, wanted, WHOLE_BOARD).run()
}

/**
 * Lays a single net for which there was no way: on a finer grid, and in place of old tracks, which it lays anew. Ends as soon
 * as one of them finds no other way. `sizesOf` names what is smaller in a net than its rules say.
 */
export function* routeAlone(
  scene: BoardScene,
  rules: DesignRules,
  joined: JoinedCopper,
  name: string,
  sizesOf: (net: string) => Partial<NetClass>,
): Generator<RouteStep | undefined, Routing> {
  const own = joined.copper.filter((item) => item.net === name)
  const missing = yield* missingConnections(own, groupsOf(own, joined.joints))
  if (missing.length === 0) return NOTHING
  return yield* new Router(scene, rules, joined, missing, { ...ALONE, sizesOf }).run()
}

/** Goes over the part of the board in which ways between pads may run: the smaller it is, the finer. */
function gridFor(missing: Connection[], board: Box, { detour, finest }: typeof WHOLE_BOARD): BoardGrid {
  const pads = missing.flatMap(({ from, to }) => [from, to])
  const { minX, minY, maxX, maxY } = bounds([pads.map(({ pad }) => [pad.x, pad.y] as Point)])
  const room = {
    minX: Math.max(board.minX, minX - detour),
    minY: Math.max(board.minY, minY - detour),
    maxX: Math.min(board.maxX, maxX + detour),
    maxY: Math.min(board.maxY, maxY + detour),
  }
  // Tracks just fit between the pins of fine chips, so the grid has to lie on the middle of these.
  const breadth = ({ pad }: PadCopper) => Math.min(pad.width, pad.height)
  const { pad } = pads.reduce((least, other) => (breadth(other) < breadth(least) ? other : least))
  return new BoardGrid(room, finest, finest === ALONE.finest ? [pad.x, pad.y] : undefined)
}

/** The track or via in a piece of copper, as the board's file has it. */
const nodeOf = (item: Copper): KicadList[] =>
  item.kind === 'track' ? [item.track.node] : item.kind === 'via' ? [item.via.node] : []

const isLoose = (item: Copper) =>
  (item.kind === 'track' && !item.track.locked) || (item.kind === 'via' && !item.via.locked)

class Router {
  readonly #scene: BoardScene
  readonly #rules: DesignRules
  readonly #ground: RoutingGround
  readonly #search: PathSearch
  readonly #claims = new Map<NetClass, Claims>()
  readonly #classes = new Map<string, NetClass>()
  readonly #nets = new Map<string, Net>()
  readonly #zones: FilledZones
  readonly #copper: Copper[]
  readonly #joints: Joints
  readonly #missing: Connection[]
  readonly #copperNodes = new Map<Copper, Node[]>()
  readonly #sizesOf?: (net: string) => Partial<NetClass>
  /** Old tracks and vias that may go when there is no way beside them, and what stays in any case. */
  readonly #liftable = new Set<Copper>()
  readonly #fixed: Copper[]
  readonly #lifted: KicadList[] = []
  /** How often a way has led over a node by lifting others: it is wanted by many then. */
  readonly #wanted: Uint16Array
  readonly #tries = new Map<PadCopper, number>()
  #lifts = 0
  #lastId = 0

  constructor(
    scene: BoardScene,
    rules: DesignRules,
    { copper, joints }: JoinedCopper,
    missing: Connection[],
    how: { detour: number; finest: number; sizesOf?: (net: string) => Partial<NetClass> },
  ) {
    this.#scene = scene
    this.#rules = rules
    this.#copper = copper
    this.#joints = joints
    this.#missing = missing
    this.#sizesOf = how.sizesOf
    const grid = gridFor(missing, scene.box, how)
    const outer = new Set([scene.copper[0], scene.copper.at(-1)])
    // Other layers may be kept free for planes.
    const used = new Set(how.sizesOf && scene.tracks.flatMap(({ layer, locked }) => (locked ? [] : layer)))
    const layers = scene.copper.filter((layer) => outer.has(layer) || used.has(layer))
    this.#ground = new RoutingGround(scene, rules, grid, layers)
    const nodes = grid.size * layers.length
    this.#search = new PathSearch(nodes)
    this.#wanted = new Uint16Array(nodes)
    if (how.sizesOf) this.#findLiftable()
    this.#fixed = copper.filter((item) => !this.#liftable.has(item))
    for (const item of copper) if (item.net) this.#netOf(item.net).copper.push(item)
    this.#zones = new FilledZones(scene, this.#ground, (name) => this.#netOf(name))
  }

  get #isAlone(): boolean {
    return this.#sizesOf !== undefined
  }

  /** What lies on other layers couldn't be laid again, and what joins no pads has another purpose. */
  #findLiftable() {
    const { grid } = this.#ground
    const joining = new Set(this.#copper.flatMap((item) => (item.kind === 'pad' ? item.net : [])))
    for (const item of this.#copper) {
      if (!isLoose(item) || !joining.has(item.net)) continue
      const isInRoom = item.outlines.every(({ points }) => points.every((point) => grid.holds(point)))
      const isRouted = item.kind === 'via' || this.#ground.bits(item.layers) !== 0
      const joinsTracks = item.kind === 'track' || this.#joints.get(item)?.some(({ kind }) => kind === 'track')
      if (isInRoom && isRouted && joinsTracks) this.#liftable.add(item)
    }
  }

  *run(): Generator<RouteStep | undefined, Routing> {
    const joined = groupsOf(this.#copper, this.#joints)
    for (const net of this.#nets.values()) net.joined = joined
    const asked = [...new Set(this.#missing.map(({ net }) => this.#netOf(net)))]
    const queue = shortestFirst(
      asked.flatMap((net) => {
        const missing = this.#missing.filter((connection) => connection.net === net.name)
        return tasksOf(net, missing, this.#zones.isReachable(net))
      }),
    )
    const open = new Set<Task>()
    for (let task = queue.shift(); task; task = queue.shift()) {
      if (isJoined(task)) continue
      yield this.#step('attempt', task, false, queue)
      const way = yield* this.#findWay(task, queue)
      if (way) this.#lay(task, way)
      else open.add(task)
      yield this.#step('connection', task, way !== undefined, queue)
      if (!way && this.#isAlone) break
    }
    const stillOpen = [...open].filter((task) => !isJoined(task)).map(({ net }) => net.name)
    return {
      ...this.#laid(),
      nets: asked.map(({ name }) => name),
      open: [...new Set(stillOpen)],
      lifted: this.#lifted,
    }
  }

  #netOf(name: string): Net {
    let net = this.#nets.get(name)
    if (!net) {
      const rules = { ...this.#rules.of(name), ...this.#sizesOf?.(name) }
      const key = JSON.stringify(rules)
      const netClass = this.#classes.get(key) ?? rules
      this.#classes.set(key, netClass)
      net = {
        id: this.#nets.size + 1,
        name,
        class: netClass,
        copper: [],
        joined: groupsOf([], this.#joints),
        links: [],
      }
      this.#nets.set(name, net)
    }
    return net
  }

  /** What keeps tracks and vias of a class away by now. */
  #claimsFor(netClass: NetClass): Claims {
    let claims = this.#claims.get(netClass)
    if (!claims) {
      claims = this.#ground.claims(netClass, this.#fixed, (name) => this.#netOf(name).id)
      this.#claims.set(netClass, claims)
      this.#claimLoose(netClass, claims)
    }
    return claims
  }

  #claimLoose(netClass: NetClass, claims: Claims) {
    for (const item of this.#liftable) for (const claim of this.#claimsOfOld(item, netClass)) claims.add(claim)
    for (const { links } of this.#nets.values()) {
      for (const link of links) for (const claim of this.#claimsOf(link, netClass)) claims.add(claim)
    }
  }

  #claimsOfOld(item: Copper, netClass: NetClass): Claim[] {
    return this.#ground.claimsOfCopper(item, netClass, this.#netOf(item.net).id)
  }

  #claimsOf(link: Link, other: NetClass): Claim[] {
    const { net } = link.task
    return this.#ground.claimsOfLaid(link, net.class, other, net.id)
  }

  /** Where ways can begin or end on what hangs together with a pad. */
  #nodesAround(net: Net, pad: PadCopper): Node[] {
    const { copper, links } = groupOf(net, pad)
    return [...copper.flatMap((item) => this.#nodesOf(item, net)), ...links.flatMap(({ nodes }) => nodes)]
  }

  /** Where a way can end on what hangs together with a filled zone. */
  #nodesOnZones(net: Net): Node[] {
    const reaching = new Set(net.copper.filter(this.#zones.isReachable(net)).map((item) => net.joined.find(item)))
    return net.copper.flatMap((item) => (reaching.has(net.joined.find(item)) ? this.#nodesOf(item, net) : []))
  }

  /** Where a way can begin on copper that was there before. */
  #nodesOf(item: Copper, net: Net): Node[] {
    const known = this.#copperNodes.get(item)
    if (known) return known
    const claims = this.#claimsFor(net.class)
    const { grid } = this.#ground
    let cells: number[] = []
    const collect = (cell: number) => cells.push(cell)
    if (item.kind === 'pad' && grid.holds([item.pad.x, item.pad.y])) {
      const { x, y } = item.pad
      cells.push(grid.cellAt([x, y]))
      const isFree = (cell: number) => this.#ground.nodes(item, [cell]).some((node) => claims.tracks[node] === net.id)
      if (!cells.some(isFree)) {
        // Near other pads the middle may be too close to them, and another place on the pad is not.
        for (const outline of item.outlines) grid.visitNear(outline, 0, collect)
        const distance = (cell: number) => {
          const place = grid.placeOf(cell)
          return Math.hypot(place[0] - x, place[1] - y)
        }
        cells = cells
          .filter(isFree)
          .toSorted((a, b) => distance(a) - distance(b))
          .slice(0, 1)
      }
    } else if (item.kind === 'track' || item.kind === 'via') {
      for (const { points } of item.outlines) {
        grid.visitNear({ points, radius: 0, filled: false }, grid.pitch / 2, collect)
      }
    }
    // Old tracks may run closer to others than a new one beside them could.
    const isFree = (node: Node) => claims.tracks[node] === net.id
    const nodes = this.#ground.nodes(item, cells).filter((node) => item.kind === 'pad' || isFree(node))
    this.#copperNodes.set(item, nodes)
    return nodes
  }

  /** A free way, or else one for which others are lifted; these come back into the queue. */
  *#findWay(task: Task, queue: Task[]): Generator<undefined, Node[] | undefined> {
    const free = yield* this.#findWith(task, false)
    const tries = (this.#tries.get(task.from) ?? 0) + 1
    if (free || tries > MOST_TRIES || this.#lifts === MOST_LIFTS) return free
    this.#tries.set(task.from, tries)
    const way = yield* this.#findWith(task, true)
    if (!way) return undefined
    if (this.#isAlone) this.#lifts++
    const claims = this.#claimsFor(task.net.class)
    for (const node of way) {
      const owner = claims.tracks[node]
      if (owner !== FREE && owner !== task.net.id) this.#wanted[node] = (this.#wanted[node] as number) + 1
    }
    const isNear = this.#nearWay(way, task.net)
    const inTheWay = new Set(
      [...this.#liftable].filter(
        (item) => item.net !== task.net.name && isNear(this.#claimsOfOld(item, task.net.class)),
      ),
    )
    const others = [...this.#nets.values()].filter(
      (net) =>
        net !== task.net &&
        (net.copper.some((item) => inTheWay.has(item)) ||
          isNear(net.links.flatMap((link) => this.#claimsOf(link, task.net.class)))),
    )
    for (const net of others) yield* this.#lift(net, inTheWay, queue)
    for (const [netClass, known] of this.#claims) {
      known.reset()
      this.#claimLoose(netClass, known)
    }
    return way
  }

  /** Takes away what has been laid for a net and what it had in the way, and puts what it lacks then into the queue. */
  *#lift(net: Net, inTheWay: ReadonlySet<Copper>, queue: Task[]): Generator<undefined, void> {
    net.links = []
    const gone = this.#withLooseEnds(net.copper.filter((item) => inTheWay.has(item)))
    if (gone.size > 0) {
      for (const item of gone) {
        this.#liftable.delete(item)
        this.#lifted.push(...nodeOf(item))
      }
      net.copper = net.copper.filter((item) => !gone.has(item))
      net.joined = groupsOf(net.copper, this.#joints)
    }
    const missing = yield* missingConnections(net.copper, net.joined)
    const others = queue.filter((task) => task.net !== net)
    queue.splice(0, queue.length, ...others, ...tasksOf(net, missing, this.#zones.isReachable(net)))
  }

  /** With the old tracks and vias that would lead nowhere without them. */
  #withLooseEnds(items: Copper[]): Set<Copper> {
    const gone = new Set(items)
    for (const item of gone) {
      for (const next of this.#joints.get(item) ?? []) {
        const isHeld = (this.#joints.get(next) ?? []).filter((other) => !gone.has(other)).length > 1
        if (this.#liftable.has(next) && !isHeld) gone.add(next)
      }
    }
    return gone
  }

  #findWith({ net, from, to }: Task, mayLift: boolean) {
    const { layers, covered } = this.#ground
    const { columns, rows, size, pitch } = this.#ground.grid
    const claims = this.#claimsFor(net.class)
    const cost = (kind: 'tracks' | 'vias', index: number) => {
      const owner = claims[kind][index]
      if (owner === FREE || owner === net.id) return 0
      if (!mayLift || !claims.couldFree(kind, index, net.id)) return Infinity
      return LIFT_COST * (kind === 'tracks' ? 1 + (this.#wanted[index] as number) : 1)
    }
    const zoneLayers = new Set([...this.#nets.values()].map(({ zoneLayer }) => zoneLayer))
    const inner = this.#scene.copper.slice(1, -1)
    const layerCosts = layers.map((name, layer) => (zoneLayers.has(layer) || inner.includes(name) ? ZONE_COST : 0))
    const targets = new Set(to ? this.#nodesAround(net, to) : this.#nodesOnZones(net))
    const isZone = (node: Node) =>
      targets.has(node) ||
      (cost('tracks', node) === 0 &&
        (this.#zones.fills(node, net) || (net.plane?.[node % size] === 1 && cost('vias', node % size) === 0)))
    const ground = {
      viaDistance: Math.ceil((this.#rules.holeDistance + net.class.viaDrill) / pitch),
      columns,
      rows,
      layers: layers.length,
      extra: (node: Node) =>
        cost('tracks', node) +
        (layerCosts[Math.floor(node / size)] as number) +
        (this.#zones.arms[node] ? ARMS_COST : 0),
      viaExtra: (cell: number) => cost('vias', cell) + (covered[cell] ? COVERED_COST : 0),
      isTarget: to ? (node: Node) => targets.has(node) : isZone,
      near: to && this.#boxOf(targets),
    }
    return this.#search.find(ground, this.#nodesAround(net, from))
  }

  #isOnZone(node: Node, net: Net) {
    return this.#zones.fills(node, net) || this.#nodesOnZones(net).includes(node)
  }

  #boxOf(nodes: Iterable<Node>) {
    const { columns, size } = this.#ground.grid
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

  /** Tells whether copper with some claims is too close to a way. */
  #nearWay(way: Node[], net: Net): (about: Claim[]) => boolean {
    const { size } = this.#ground.grid
    const claims = this.#claimsFor(net.class)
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
    const { grid, layers } = this.#ground
    const { columns, size } = grid
    const claims = this.#claimsFor(net.class)
    const link: Link = { task, nodes: [], tracks: [], vias: [] }
    for (let from = 0; from < way.length;) {
      const layer = Math.floor((way[from] as number) / size)
      let end = from
      while (end + 1 < way.length && Math.floor((way[end + 1] as number) / size) === layer) end++
      const cells = way.slice(from, end + 1).map((node) => node % size)
      const own = new Set(cells)
      const corners = straighten(cells, columns, (cell) => {
        const node = layer * size + cell
        const owner = claims.tracks[node]
        return (owner === FREE || owner === net.id) && (!this.#zones.arms[node] || own.has(cell))
      })
      link.nodes.push(...cellsAlong(corners, columns).map((cell) => layer * size + cell))
      if (corners.length > 1) {
        const points = corners.map((cell) => grid.placeOf(cell))
        const { trackWidth: width } = net.class
        link.tracks.push({ id: ++this.#lastId, net: net.name, layer: layers[layer] as string, points, width })
      }
      const isAbovePlane = end + 1 === way.length && !task.to && !this.#isOnZone(way[end] as Node, net)
      if (end + 1 < way.length || isAbovePlane) {
        const [x, y] = grid.placeOf(cells.at(-1) as number)
        link.vias.push({ id: ++this.#lastId, net: net.name, x, y, size: net.class.viaSize, drill: net.class.viaDrill })
      }
      from = end + 1
    }
    net.links.push(link)
    for (const [netClass, known] of this.#claims) for (const claim of this.#claimsOf(link, netClass)) known.add(claim)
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
