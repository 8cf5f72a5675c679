import { pointsDown } from '../circuit.ts'
import { type Figure, joined, moved, netAt, type Piece, pinEnds, type Turn } from './figure.ts'
import { figureOf, type Nets } from './part-figure.ts'
import { chainFigure, chains, type Link, railFigure, turnedAround } from './part-lines.ts'
import { around } from '../room.ts'

/** What is still to be placed, and the ways in which it may stand. */
export interface Waiting {
  /** A plug whose pins look right belongs on the left `side`, at -1, and the other way round. */
  ways: { figure: Figure; cost: number; side?: number | undefined }[]
  nets: ReadonlySet<string>
  size: number
}

export function waitingFigures(pieces: Piece[], all: Piece[], nets: Nets): Waiting[] {
  const waiting: Waiting[] = []
  const add = (own: Piece[], ways: Waiting['ways']) => {
    const leading = new Set(ways[0]?.figure.ends.map(({ net }) => net))
    waiting.push({ ways, nets: leading, size: Math.max(...own.map(({ unit }) => unit.pins.length)) })
  }
  const found = chains(pieces, all, nets)
  const inChains = new Set(found.flatMap((chain) => chain.map(({ piece }) => piece)))
  const rails = new Map<string, Link[]>()
  const level = (net: string | undefined) =>
    net === undefined || !nets.isSupply(net) ? undefined : pointsDown(net) ? 'low' : 'high'
  for (const chain of found) {
    const [from, to] = [chain[0]?.from, chain.at(-1)?.to]
    const [above, below] = [level(from), level(to)]
    const own = chain.map(({ piece }) => piece)
    if (chain.length === 1 && above === 'high' && below === 'low') {
      const key = `${from} ${to}`
      rails.set(key, [...(rails.get(key) ?? []), ...chain])
      continue
    }
    const upright = (cost: number) => ({ figure: chainFigure(chain, nets, [0, 1]), cost })
    const lying = (cost: number) =>
      [chain, turnedAround(chain)].map((one) => ({ figure: chainFigure(one, nets, [1, 0]), cost }))
    if (above && below) add(own, above === below ? lying(0) : [upright(0)])
    else if (above || below) add(own, [upright(0), ...lying(10)])
    else add(own, [...lying(0), upright(2), { figure: chainFigure(turnedAround(chain), nets, [0, 1]), cost: 2 }])
  }
  // Long rows are broken like lines of text.
  for (const row of rails.values()) {
    for (let index = 0; index < row.length; index += 6) {
      const own = row.slice(index, index + 6)
      add(
        own.map(({ piece }) => piece),
        [{ figure: railFigure(own, nets), cost: 0 }],
      )
    }
  }
  const flags = pieces.filter((piece) => isFlag(piece) && [...piece.part.pins.values()].every(nets.isSupply))
  if (flags.length > 0) add(flags, [{ figure: flagFigure(flags, nets), cost: 0 }])
  for (const piece of pieces) if (!inChains.has(piece) && !flags.includes(piece)) add([piece], waysOf(piece, nets))
  return waiting
}

const isFlag = ({ part }: Piece) => part.ref.startsWith('#')

/** What tells KiCad where supplies come in: side by side, and a little apart from the parts. */
function flagFigure(flags: Piece[], nets: Nets): Figure {
  let x = 0
  const row = joined(
    flags.map((piece) => {
      const { figure } = waysOf(piece, nets).reduce((best, one) => (one.cost < best.cost ? one : best))
      const [left, , right] = around(figure.areas.map(({ box }) => box))
      const at = Math.ceil(x - left)
      x = at + right + 0.4
      return moved(figure, [at, 0])
    }),
  )
  const [left, top, right, bottom] = around(row.areas.map(({ box }) => box))
  return { ...row, areas: [...row.areas, { box: [left, top - 1.5, right, bottom + 1.5] }] }
}

/** Chips stand as they are drawn. Connectors may look to either side, and transistors also stand on their heads. */
function waysOf(piece: Piece, nets: Nets): Waiting['ways'] {
  const ends = pinEnds(piece, 0)
  const [left, bottom, right, top] = piece.unit.body
  const isSmall = ends.length <= 3 && Math.max(right - left, top - bottom) < 7
  const isOneSided = new Set(ends.map(({ way }) => way.join())).size === 1
  const turns: [Turn, 'y' | undefined][] = [
    [0, undefined],
    ...(isOneSided || isSmall ? [[0, 'y'] as [Turn, 'y']] : []),
    ...(isSmall && (!isOneSided || ends.length === 1)
      ? ([
          [180, undefined],
          [180, 'y'],
        ] as [Turn, 'y' | undefined][])
      : []),
  ]
  return turns.map(([turn, mirror], index) => {
    const wrong = pinEnds(piece, turn, mirror).filter((end) => {
      const net = netAt(piece, end)
      return net !== undefined && nets.isSupply(net) && end.way[1] === (pointsDown(net) ? -1 : 1)
    })
    // Where supplies come in, the sheet begins.
    const isSource = isOneSided && ends.length > 1 && ends.every((end) => nets.isSupply(netAt(piece, end) ?? ''))
    const side = isOneSided ? -(pinEnds(piece, turn, mirror)[0]?.way[0] ?? 0) : 0
    return {
      figure: figureOf(piece, nets, turn, mirror),
      cost: index * 0.5 + wrong.length * 15 + (isSource && side > 0 ? 3 : 0),
      side,
    }
  })
}
