/** Points of the plane. Those with the same owner are joined already. */
export interface OwnedPoints {
  x: Float64Array
  y: Float64Array
  owner: Int32Array
}

/** The shortest links that join all points, as pairs of places: where the tree stood, and what it reached from there. */
export function spanningTree({ x, y, owner }: OwnedPoints): [from: number, to: number][] {
  const links: [number, number][] = []
  const squares = new Float64Array(x.length).fill(Infinity)
  const from = new Int32Array(x.length)
  const left = Int32Array.from(x.keys())
  let count = left.length
  for (let taken = 0; count > 1;) {
    const [atX, atY, by] = [x[taken]!, y[taken]!, owner[taken]!]
    let [nearest, least, kept] = [-1, Infinity, 0]
    // Those that are left move up in their order: the first of the nearest has to be found.
    for (let place = 0; place < count; place++) {
      const point = left[place]!
      if (point === taken) continue
      left[kept++] = point
      const [dx, dy] = [x[point]! - atX, y[point]! - atY]
      const square = owner[point] === by ? 0 : dx * dx + dy * dy
      if (square < squares[point]!) {
        squares[point] = square
        from[point] = taken
      }
      if (squares[point]! < least) {
        least = squares[point]!
        nearest = point
      }
    }
    if (nearest < 0) break // a place that is no number
    count = kept
    taken = nearest
    if (owner[taken] !== owner[from[taken]!]) links.push([from[taken]!, taken])
  }
  return links
}
