/**
 * The shortest links between some of `size` places. They lead outwards from a root, each behind the one that leads to it, so
 * that one pass from the last to the first tells what another place changes. Lengths are kept as squares.
 */
export class Tree {
  /** -1 while there is no place. */
  root = -1
  count = 0
  length = 0
  readonly size: number
  readonly from: Int32Array
  readonly to: Int32Array
  readonly square: Float64Array

  constructor(size: number) {
    this.size = size
    this.from = new Int32Array(size)
    this.to = new Int32Array(size)
    this.square = new Float64Array(size)
  }

  clear(root = -1): this {
    this.root = root
    this.count = 0
    this.length = 0
    return this
  }

  add(from: number, to: number, square: number): void {
    this.from[this.count] = from
    this.to[this.count] = to
    this.square[this.count++] = square
    this.length += Math.sqrt(square)
  }
}

/**
 * Room for one calculation after another. With some thousand places it would otherwise be most of what a search leaves behind
 * to be collected.
 */
let room = roomFor(0)

function roomFor(size: number) {
  const numbers = () => new Int32Array(size)
  return {
    size,
    links: new Tree(size),
    first: numbers(),
    next: new Int32Array(2 * size),
    from: numbers(),
    to: numbers(),
  }
}

function enoughRoom({ size }: Tree) {
  if (size > room.size) room = roomFor(size)
  return room
}

/** Brings links into the order of a tree. */
export function rooted(links: Tree, root: number, into = new Tree(links.size)): Tree {
  // For each place its links as a chain. Link n is number 2n where it begins and 2n + 1 where it ends.
  const { first, next } = enoughRoom(links)
  first.fill(-1)
  for (let link = 0; link < links.count; link++) {
    const [from, to] = [links.from[link]!, links.to[link]!]
    next[2 * link] = first[from]!
    first[from] = 2 * link
    next[2 * link + 1] = first[to]!
    first[to] = 2 * link + 1
  }
  into.clear(root)
  for (let place = root, index = 0; place >= 0; place = index < into.count ? into.to[index++]! : -1) {
    const inner = index > 0 ? into.from[index - 1]! : -1
    for (let end = first[place]!; end >= 0; end = next[end]!) {
      const link = end >> 1
      const other = end & 1 ? links.from[link]! : links.to[link]!
      if (other !== inner) into.add(place, other, links.square[link]!)
    }
  }
  return into
}

/**
 * The length of a tree with one more place, to which all others have these distances (squared, and changed here). Going
 * inwards, each branch has a shortest way to the new place and the link by which it hangs on the tree: the shorter of the two
 * stays, the longer is what the rest of the tree may still need.
 */
export function lengthWith(tree: Tree, squares: Float64Array): number {
  if (tree.root < 0) return 0
  let { length } = tree
  for (let link = tree.count - 1; link >= 0; link--) {
    const [inner, own, held] = [tree.from[link]!, squares[tree.to[link]!]!, tree.square[link]!]
    if (own < held) length += Math.sqrt(own) - Math.sqrt(held)
    const longer = own < held ? held : own
    if (longer < squares[inner]!) squares[inner] = longer
  }
  return length + Math.sqrt(squares[tree.root]!)
}

/** The tree itself with one more place, found in the same way. */
export function treeWith(tree: Tree, place: number, squares: Float64Array, into?: Tree): Tree {
  // For each branch the way that it leaves to the rest, which may be a link of the tree.
  const { links, from, to } = enoughRoom(tree)
  links.clear()
  if (tree.root < 0) return rooted(links, place, into)
  for (let other = 0; other < tree.size; other++) from[other] = other
  to.fill(place)
  for (let link = tree.count - 1; link >= 0; link--) {
    const [inner, outer, held] = [tree.from[link]!, tree.to[link]!, tree.square[link]!]
    const own = squares[outer]!
    const isShorter = own < held
    if (isShorter) links.add(from[outer]!, to[outer]!, own)
    else links.add(inner, outer, held)
    const longer = isShorter ? held : own
    if (longer >= squares[inner]!) continue
    squares[inner] = longer
    from[inner] = isShorter ? inner : from[outer]!
    to[inner] = isShorter ? outer : to[outer]!
  }
  links.add(from[tree.root]!, to[tree.root]!, squares[tree.root]!)
  return rooted(links, tree.root, into)
}

/** Finds the shortest link out of a piece, given the piece of each place, or -1 where a place isn't in the tree. */
export type LinkSearch = (pieces: Int32Array, piece: number) => [from: number, to: number, square: number]

/** The tree without a place. What falls apart is joined again, each time by the shortest link out of the smallest piece. */
export function treeWithout(tree: Tree, place: number, nearest: LinkSearch, into?: Tree): Tree {
  const { links, from: pieces } = enoughRoom(tree)
  links.clear()
  pieces.fill(-1)
  const sizes: number[] = []
  const put = (added: number, piece: number) => {
    pieces[added] = piece
    sizes[piece] = (sizes[piece] ?? 0) + 1
  }
  if (tree.root !== place) put(tree.root, 0)
  for (let link = 0; link < tree.count; link++) {
    const [from, to] = [tree.from[link]!, tree.to[link]!]
    if (to === place) continue
    if (from !== place) links.add(from, to, tree.square[link]!)
    put(to, from === place ? sizes.length : pieces[from]!)
  }
  for (let joins = sizes.length - 1; joins > 0; joins--) {
    const smallest = sizes.indexOf(Math.min(...sizes))
    const [from, to, square] = nearest(pieces, smallest)
    links.add(from, to, square)
    const joined = pieces[to]!
    sizes[joined]! += sizes[smallest]!
    sizes[smallest] = Infinity
    for (let other = 0; other < tree.size; other++) if (pieces[other] === smallest) pieces[other] = joined
  }
  return rooted(
    links,
    pieces.findIndex((piece) => piece >= 0),
    into,
  )
}
