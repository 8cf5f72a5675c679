import { Heap } from './heap.ts'

/** A place on the grid and one of its layers: `layer * cells + cell`. */
export type Node = number

/** What a search may do; costs count in steps of the grid. */
export interface Ground {
  columns: number
  rows: number
  layers: number
  /** Beyond a step's own length: 0 for free nodes, Infinity for those that can't be used. */
  extra: (node: Node) => number
  /** The same for a via through all layers. */
  viaExtra: (cell: number) => number
  /** How far two vias of a way stay apart, in steps. */
  viaDistance: number
  isTarget: (node: Node) => boolean
  /** A box of cells around the targets, if they lie together. */
  near?: { left: number; top: number; right: number; bottom: number }
  /** What each step costs at the least. */
  leastStep?: number
}

const VIA_COST = 35
const BEND_COST = 1.5
const DIAGONAL = Math.SQRT2
/** After so many nodes the search lets others work. */
const PAUSE = 4000

/** Finds short ways with few bends and vias. It holds memory for one grid and can search it many times. */
export class PathSearch {
  readonly #costs: Float32Array
  readonly #from: Int32Array
  /** The cell of the last via on the way to a node; -1 without one. */
  readonly #vias: Int32Array
  /** In which search a node was last reached. */
  readonly #stamps: Int32Array
  /** In which search it was left for good. */
  readonly #done: Int32Array
  readonly #heap = new Heap()
  #search = 0

  constructor(nodes: number) {
    this.#costs = new Float32Array(nodes)
    this.#from = new Int32Array(nodes)
    this.#vias = new Int32Array(nodes)
    this.#stamps = new Int32Array(nodes)
    this.#done = new Int32Array(nodes)
  }

  /** The cheapest way from one of the starts to a target, with every node on it. */
  *find(ground: Ground, starts: Iterable<Node>): Generator<undefined, Node[] | undefined> {
    const { columns, rows, layers } = ground
    const cells = columns * rows
    const search = ++this.#search
    const [costs, from, stamps, heap] = [this.#costs, this.#from, this.#stamps, this.#heap]
    let visited = 0
    const reach = (node: Node, cost: number, before: Node) => {
      if (stamps[node] === search && (costs[node] as number) <= cost) return
      stamps[node] = search
      costs[node] = cost
      from[node] = before
      const isVia = before >= 0 && before % cells === node % cells
      this.#vias[node] = isVia ? node % cells : before < 0 ? -1 : (this.#vias[before] as number)
      heap.push(node, cost + leastCost(ground, node % cells))
    }
    heap.clear()
    for (const start of starts) {
      const extra = ground.extra(start)
      if (extra < Infinity) reach(start, extra, -1)
    }

    while (!heap.isEmpty) {
      const node = heap.pop()
      if (this.#done[node] === search) continue
      this.#done[node] = search
      if (++visited % PAUSE === 0) yield
      if (ground.isTarget(node)) return this.#way(node)
      const cost = costs[node] as number
      const cell = node % cells
      const column = cell % columns
      const row = (cell - column) / columns
      const before = from[node] as number
      const direction = before < 0 || before % cells === cell ? 0 : node - before
      for (let down = -1; down <= 1; down++) {
        if (row + down < 0 || row + down >= rows) continue
        for (let right = -1; right <= 1; right++) {
          const step = down * columns + right
          if (step === 0 || column + right < 0 || column + right >= columns) continue
          const extra = ground.extra(node + step)
          if (extra === Infinity) continue
          const bend = direction === 0 || direction === step ? 0 : BEND_COST
          reach(node + step, cost + (down && right ? DIAGONAL : 1) + bend + extra, node)
        }
      }
      const mayDrill = layers > 1 && before >= 0 && !this.#hasViaNear(node, ground)
      const via = mayDrill ? ground.viaExtra(cell) : Infinity
      for (let layer = 0; via < Infinity && layer < layers; layer++) {
        const other = layer * cells + cell
        const extra = other === node ? Infinity : ground.extra(other)
        if (extra < Infinity) reach(other, cost + VIA_COST + via + extra, node)
      }
    }
    return undefined
  }

  /** Whether the last via on the way to a node is too close for another one. */
  #hasViaNear(node: Node, { columns, rows, viaDistance }: Ground): boolean {
    const via = this.#vias[node] as number
    if (via < 0) return false
    const cell = node % (columns * rows)
    const across = (cell % columns) - (via % columns)
    const down = (cell - via - across) / columns
    return Math.hypot(across, down) < viaDistance
  }

  #way(end: Node): Node[] {
    const way: Node[] = []
    for (let node = end; node >= 0; node = this.#from[node] as number) way.push(node)
    return way.reverse()
  }
}

/** What the rest of a way costs at least. */
function leastCost({ near, columns, leastStep = 1 }: Ground, cell: number): number {
  if (!near) return 0
  const column = cell % columns
  const row = (cell - column) / columns
  const across = Math.max(near.left - column, 0, column - near.right)
  const down = Math.max(near.top - row, 0, row - near.bottom)
  const [more, less] = across > down ? [across, down] : [down, across]
  return leastStep * more + (DIAGONAL - 1) * less
}
