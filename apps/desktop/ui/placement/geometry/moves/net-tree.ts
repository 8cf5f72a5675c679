import type { PlacementPart } from '../board/session.ts'
import { spanningTree } from './spanning-tree.ts'
import { lengthWith, rooted, Tree, treeWith, treeWithout, type LinkSearch } from './tree.ts'

/**
 * The shortest connections of a net, kept up to date while its parts move. What a place is worth takes one pass over the links
 * between all other parts, and these are mended, not searched anew, when the next part is lifted. Parts are named by their
 * places in the net.
 */
export class NetTree {
  readonly #net: string
  readonly #parts: PlacementPart[]
  readonly #places: Map<PlacementPart, number>
  /** All pads, part by part, where they lie on the board. */
  readonly #x: Float64Array
  readonly #y: Float64Array
  readonly #owner: Int32Array
  /** For each part the place of its first pad, and at the end the number of pads. */
  readonly #first: Int32Array
  /** The pads as they follow each other along x. */
  readonly #order: Int32Array
  #tree: Tree
  #lifted: number[] = []
  /** The tree without the parts that were lifted. */
  #rest: Tree
  readonly #least: Float64Array

  constructor(net: string, parts: PlacementPart[]) {
    this.#net = net
    this.#parts = parts
    this.#places = new Map(parts.map((part, place) => [part, place]))
    this.#first = new Int32Array(parts.length + 1)
    const owner: number[] = []
    for (const [place, { pads }] of parts.entries()) {
      for (const pad of pads) if (pad.net === net) owner.push(place)
      this.#first[place + 1] = owner.length
    }
    this.#owner = Int32Array.from(owner)
    this.#x = new Float64Array(owner.length)
    this.#y = new Float64Array(owner.length)
    this.#least = new Float64Array(parts.length)
    for (const place of parts.keys()) this.#readPads(place)
    this.#order = Int32Array.from(owner.keys()).sort((a, b) => this.#x[a]! - this.#x[b]!)
    const links = new Tree(parts.length)
    for (const [from, to] of spanningTree({ x: this.#x, y: this.#y, owner: this.#owner })) {
      links.add(owner[from]!, owner[to]!, this.#square(from, to))
    }
    this.#tree = rooted(links, 0)
    this.#rest = new Tree(parts.length)
  }

  #square(pad: number, other: number) {
    const [dx, dy] = [this.#x[pad]! - this.#x[other]!, this.#y[pad]! - this.#y[other]!]
    return dx * dx + dy * dy
  }

  /** Where the pads of a part lie now. */
  #readPads(place: number) {
    const { x, y, angle, pads } = this.#parts[place]!
    const turn = (-angle * Math.PI) / 180
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
    let at = this.#first[place]!
    for (const pad of pads) {
      if (pad.net !== this.#net) continue
      this.#x[at] = x + pad.x * cos - pad.y * sin
      this.#y[at++] = y + pad.x * sin + pad.y * cos
    }
  }

  /** The length of all connections, with the lifted parts where they were. */
  get length(): number {
    return this.#tree.length
  }

  /** Has to be called before parts of the net move. */
  lift(parts: PlacementPart[]): void {
    this.#lifted = parts.flatMap((part) => this.#places.get(part) ?? [])
    const nearest: LinkSearch = (pieces, piece) => this.#nearest(pieces, piece)
    let rest = this.#tree
    for (const place of this.#lifted)
      rest = treeWithout(rest, place, nearest, rest === this.#tree ? this.#rest : undefined)
    this.#rest = rest
  }

  /** The same length with the lifted parts where they stand now. */
  lengthNow(): number {
    for (const place of this.#lifted) this.#readPads(place)
    const [last, ...others] = this.#lifted
    let tree = this.#rest
    for (const place of others) tree = treeWith(tree, place, this.#squares(place))
    return lengthWith(tree, this.#squares(last!))
  }

  /** Has to be called when the lifted parts stand where they stay, and says whether that is elsewhere than before. */
  settle(moved: boolean): void {
    for (const place of this.#lifted) this.#readPads(place)
    if (!moved) return
    let tree = this.#rest
    for (const place of this.#lifted) {
      tree = treeWith(tree, place, this.#squares(place), tree === this.#rest ? this.#tree : undefined)
    }
    this.#tree = tree
    this.#sort()
  }

  /** The squares of the distances from one part to each other. */
  #squares(place: number): Float64Array {
    const least = this.#least.fill(Infinity)
    const [x, y, owner] = [this.#x, this.#y, this.#owner]
    for (let own = this.#first[place]!; own < this.#first[place + 1]!; own++) {
      const [atX, atY] = [x[own]!, y[own]!]
      for (let pad = 0; pad < x.length; pad++) {
        const [dx, dy] = [x[pad]! - atX, y[pad]! - atY]
        const square = dx * dx + dy * dy
        const other = owner[pad]!
        if (square < least[other]!) least[other] = square
      }
    }
    return least
  }

  /** The shortest link that leads out of a piece of a tree. */
  #nearest(pieces: Int32Array, piece: number): [from: number, to: number, square: number] {
    const [x, y, owner, order] = [this.#x, this.#y, this.#owner, this.#order]
    let [from, to, least] = [0, 0, Infinity]
    for (let rank = 0; rank < order.length; rank++) {
      const pad = order[rank]!
      if (pieces[owner[pad]!] !== piece) continue
      const [atX, atY] = [x[pad]!, y[pad]!]
      for (const step of [-1, 1]) {
        for (let next = rank + step; next >= 0 && next < order.length; next += step) {
          const other = order[next]!
          const [dx, dy] = [x[other]! - atX, y[other]! - atY]
          if (dx * dx >= least) break
          const square = dx * dx + dy * dy
          const place = owner[other]!
          if (square >= least || pieces[place] === piece || pieces[place]! < 0) continue
          least = square
          from = owner[pad]!
          to = place
        }
      }
    }
    return [from, to, least]
  }

  /** Puts pads into their order along x. Hardly any are out of it after a move. */
  #sort() {
    const [x, order] = [this.#x, this.#order]
    for (let rank = 1; rank < order.length; rank++) {
      const pad = order[rank]!
      let at = rank
      for (; at > 0 && x[order[at - 1]!]! > x[pad]!; at--) order[at] = order[at - 1]!
      order[at] = pad
    }
  }
}
