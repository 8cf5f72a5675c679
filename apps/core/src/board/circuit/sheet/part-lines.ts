import { pointsDown } from '../circuit.ts'
import {
  emptyFigure,
  type Figure,
  joined,
  moved,
  netAt,
  type Piece,
  type PinEnd,
  pinEnds,
  type Place,
  type Turn,
  wireAreas,
} from './figure.ts'
import { addMark } from './marks.ts'
import { figureOf, type Nets } from './part-figure.ts'
import { around } from '../room.ts'

/** A part with two ends opposite each other. */
function isStraight(piece: Piece): boolean {
  const [a, b, ...others] = pinEnds(piece, 0)
  if (piece.symbol.units.length > 1 || !a || !b || others.length > 0) return false
  return a.way[0] === -b.way[0] && a.way[1] === -b.way[1] && (a.at[0] === b.at[0] || a.at[1] === b.at[1])
}

/** A part of a chain, with its pins in the order in which the chain passes them. */
export interface Link {
  piece: Piece
  first: string
  last: string
  from: string | undefined
  to: string | undefined
}

export const turnedAround = (chain: Link[]): Link[] =>
  chain
    .toReversed()
    .map(({ piece, first, last, from, to }) => ({ piece, first: last, last: first, from: to, to: from }))

/** Parts in series, such as a lamp and its resistor, which are drawn as one line. `all` are those that may share a net. */
export function chains(pieces: Piece[], all: Piece[], nets: Nets): Link[][] {
  const users = new Map<string, Piece[]>()
  for (const piece of all) {
    for (const end of pinEnds(piece, 0)) {
      const net = netAt(piece, end)
      if (net !== undefined) users.set(net, [...(users.get(net) ?? []), piece])
    }
  }
  const left = new Set(pieces.filter(isStraight))
  // What leads elsewhere stays in a line only between supplies, as in a divider.
  const isDivider = (net: string) =>
    users.get(net)?.every(({ part }) => [...part.pins.values()].every((own) => own === net || nets.isSupply(own)))
  const isInner = (net: string | undefined): net is string =>
    net !== undefined &&
    !nets.isSupply(net) &&
    !nets.isNamed(net, 2) &&
    users.get(net)?.length === 2 &&
    (!nets.isOutside(net) || isDivider(net) === true)
  const link = (piece: Piece, from?: string): Link => {
    const ends = pinEnds(piece, 0).map((end): [string, string | undefined] => [end.pin.number, netAt(piece, end)])
    const [a, b] = (from !== undefined && ends[1]?.[1] === from ? ends.toReversed() : ends) as [
      (typeof ends)[0],
      (typeof ends)[0],
    ]
    return { piece, first: a[0], last: b[0], from: a[1], to: b[1] }
  }
  const found: Link[][] = []
  for (const piece of pieces) {
    if (!left.delete(piece)) continue
    let chain = [link(piece)]
    for (const _side of ['end', 'beginning']) {
      for (;;) {
        const end = chain.at(-1)?.to
        const next = isInner(end) ? users.get(end)?.find((other) => left.has(other)) : undefined
        if (!next) break
        left.delete(next)
        chain.push(link(next, end))
      }
      chain = turnedAround(chain)
    }
    // Supplies above, grounds below.
    const height = (net: string | undefined) =>
      net === undefined || !nets.isSupply(net) ? 0 : pointsDown(net) ? -1 : 1
    found.push(height(chain[0]?.from) < height(chain.at(-1)?.to) ? turnedAround(chain) : chain)
  }
  return found
}

/** The turn at which one pin of a straight part looks in some direction. */
function turnFor(piece: Piece, pin: string, way: Place): Turn {
  const turns: Turn[] = [0, 90, 180, 270]
  const looks = (turn: Turn) =>
    pinEnds(piece, turn).some((end) => end.pin.number === pin && end.way[0] === way[0] && end.way[1] === way[1])
  return turns.find(looks) ?? 0
}

const endOf = (ends: PinEnd[], pin: string) => ends.find((end) => end.pin.number === pin)?.at as Place

export function chainFigure(chain: Link[], nets: Nets, way: Place): Figure {
  const figures: Figure[] = []
  const between = emptyFigure()
  let at: Place = [0, 0]
  for (const [index, { piece, first, last, from }] of chain.entries()) {
    const turn = turnFor(piece, first, [-way[0] || 0, -way[1] || 0])
    const skip = new Set([...(index > 0 ? [first] : []), ...(index < chain.length - 1 ? [last] : [])])
    const ends = pinEnds(piece, turn)
    if (index > 0 && from !== undefined) {
      // A name needs more of the wire than a mere joint.
      const far = nets.isOutside(from) ? 2 : 1
      const next: Place = [at[0] + way[0] * far, at[1] + way[1] * far]
      between.wires.push({ net: from, from: at, to: next })
      at = next
    }
    const head = endOf(ends, first)
    const by: Place = [at[0] - head[0], at[1] - head[1]]
    figures.push(moved(figureOf(piece, nets, turn, undefined, skip), by))
    const foot = endOf(ends, last)
    at = [foot[0] + by[0], foot[1] + by[1]]
  }
  between.areas.push(...wireAreas(between.wires))
  return joined([...figures, between])
}

/** Parts between the same two supplies stand in a row and share their wires. */
export function railFigure(row: Link[], nets: Nets): Figure {
  const figures: Figure[] = []
  const [heads, feet]: [Place[], Place[]] = [[], []]
  let x = 0
  for (const { piece, first, last } of row) {
    const turn = turnFor(piece, first, [0, -1])
    const figure = figureOf(piece, nets, turn, undefined, new Set([first, last]))
    const [left, , right] = around(figure.areas.map(({ box }) => box))
    const [head, foot] = [first, last].map((pin) => endOf(pinEnds(piece, turn), pin)) as [Place, Place]
    if (figures.length > 0) x = Math.ceil(x - left + 0.8)
    figures.push(moved(figure, [x - head[0], -head[1]]))
    heads.push([x, 0])
    feet.push([x, foot[1] - head[1]])
    x += right
  }
  const whole = joined(figures)
  for (const [net, places, way] of [
    [row[0]?.from as string, heads, -1],
    [row[0]?.to as string, feet, 1],
  ] as const) {
    const far = way * Math.max(...places.map((place) => place[1] * way))
    const rail = row.length > 1 ? places.map((place): Place => [place[0], far + way]) : places
    const wires =
      row.length < 2
        ? []
        : [
            ...places.map((from, index) => ({ net, from, to: rail[index] as Place })),
            ...rail.slice(1).map((to, index) => ({ net, from: rail[index] as Place, to })),
          ]
    whole.wires.push(...wires)
    whole.areas.push(...wireAreas(wires))
    addMark(whole, { net, at: rail[0] as Place, way: [0, way], weight: 2 }, 'supply')
  }
  return whole
}
