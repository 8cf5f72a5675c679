import {
  type Area,
  areasMeet,
  emptyFigure,
  type End,
  type Figure,
  joined,
  moved,
  netAt,
  type Piece,
  pinEnds,
  type Place,
  type SetSymbol,
  wireAreas,
} from './figure.ts'
import { nameWires } from './name-wires.ts'
import { figureOf, type Nets } from './part-figure.ts'
import { type Waiting, waitingFigures } from './stances.ts'
import { WireMap } from './wires.ts'
import { around, type Box } from '../room.ts'

/** Wires longer than this, bends and crossings included, make way for names at both ends. */
const LONGEST_WIRE = 30

/** Nets with more pins in one block have their name at each. */
const MOST_WIRED = 6

/** So many pins of a net may have their name while the others are wired. */
const MOST_ALONE = 2

/** How many places of a part are tried with their wires. */
const TRIED = 14

/** Where a symbol stands already. */
export type Stand = Pick<SetSymbol, 'at' | 'turn' | 'mirror'>

/** What a block already has. */
export interface Before {
  stands: ReadonlyMap<Piece, Stand>
  /** New parts rather stay in this room. */
  frame: Box
}

/** What belongs together on a sheet, drawn; its upper left corner is the origin. */
export interface BlockDrawing {
  figure: Figure
  size: Place
  /** Where that corner is, seen from parts that keep their places. */
  corner: Place
}

/**
 * Draws the parts of one block. Each part stands where its wires to the others are shortest; a net that would get long or
 * entangled wires has its name at each pin instead, and the block is drawn anew. The best of some attempts counts. Parts that
 * have a place keep it.
 */
export function arrangeBlock(
  pieces: Piece[],
  nets: Omit<Nets, 'isNamed'>,
  mostWired = MOST_WIRED,
  before?: Before,
): BlockDrawing {
  const attempts = [0.8, 1.8].flatMap((room) =>
    [pieces, pieces.toReversed()].flatMap((own) => {
      const first = draw(own, nets, room, mostWired, false, before)
      const both = first.hadChoice ? [first, draw(own, nets, room, mostWired, true, before)] : [first]
      // Rather in the order in which they were named.
      return both.map(({ figure, cost }) => ({ figure, cost: own === pieces ? cost : cost + 3 }))
    }),
  )
  const { figure } = attempts.reduce((best, one) => (one.cost < best.cost ? one : best))
  const [left, top, right, bottom] = around(figure.areas.map(({ box }) => box))
  const corner: Place = [Math.floor(left), Math.floor(top)]
  return {
    figure: moved(figure, [-corner[0], -corner[1]]),
    size: [Math.ceil(right) - corner[0], Math.ceil(bottom) - corner[1]],
    corner,
  }
}

function draw(
  pieces: Piece[],
  nets: Omit<Nets, 'isNamed'>,
  room: number,
  mostWired: number,
  namesFirst: boolean,
  before?: Before,
): { figure: Figure; cost: number; hadChoice: boolean } {
  const [counts, small] = [new Map<string, number>(), new Map<string, number>()]
  for (const piece of pieces) {
    for (const end of pinEnds(piece, 0)) {
      const net = netAt(piece, end)
      if (net === undefined) continue
      counts.set(net, (counts.get(net) ?? 0) + 1)
      if (piece.unit.pins.length <= 2) small.set(net, (small.get(net) ?? 0) + 1)
    }
  }
  const named = new Set([...counts].flatMap(([net, count]) => (count < 2 || count > mostWired ? [net] : [])))
  /** Only at chips: what hangs on these pins keeps its wires, with a name of their own. */
  const parted = new Set<string>()
  /** Single pins of chips, each with its net: the others of the net keep their wires. */
  const alone = new Map<string, string>()
  for (;;) {
    const drawn = placeAll(
      pieces,
      {
        ...nets,
        isNamed: (net, pins, pin = '') => named.has(net) || alone.has(pin) || (pins > 2 && parted.has(net)),
        isOutside: (net) => nets.isOutside(net) || parted.has(net) || [...alone.values()].includes(net),
      },
      room,
      before,
    )
    if ('tangled' in drawn) {
      const { tangled: net, between = [] } = drawn
      const { pin } = between.filter(({ weight }) => weight > 2).at(namesFirst ? -1 : 0) ?? {}
      if (pin && [...alone.values()].filter((other) => other === net).length < MOST_ALONE) {
        alone.set(pin, net)
        continue
      }
      const canPart = !parted.has(net) && (small.get(net) ?? 0) > 1 && counts.get(net) !== small.get(net)
      ;(canPart ? parted : named).add(net)
      continue
    }
    const [left, top, right, bottom] = around(drawn.figure.areas.map(({ box }) => box))
    const names = drawn.figure.marks.filter(({ kind }) => kind === 'label' || kind === 'global').length
    const cost = drawn.cost + names * 8 + (right - left + bottom - top) * 0.6
    return { figure: drawn.figure, cost, hadChoice: alone.size > 0 }
  }
}

/** A drawing, or a net that gets no good wires, with the two pins between which there is none. */
type Drawn = { figure: Figure; cost: number } | Tangled

interface Tangled {
  tangled: string
  between?: End[]
}

function placeAll(pieces: Piece[], nets: Nets, room: number, before?: Before): Drawn {
  const waiting = waitingFigures(
    pieces.filter((piece) => !before?.stands.has(piece)),
    pieces,
    nets,
  )
  const start = before ? { figure: standing(before.stands, nets), cost: 0 } : firstOf(waiting)
  const begun = wireUp(emptyFigure(), start.figure, Infinity)
  if ('tangled' in begun) return begun
  let drawn = begun.figure
  let whole = start.cost + begun.cost
  while (waiting.length > 0) {
    const known = new Set(drawn.ends.map(({ net }) => net))
    const bond = ({ nets: own, size }: Waiting) =>
      [...own].filter((net) => known.has(net)).length * 10 - (own.size === 0 ? 50 : 0) + size / 10
    const next = waiting.reduce((best, one) => (bond(one) > bond(best) ? one : best))
    waiting.splice(waiting.indexOf(next), 1)
    const placed = bestPlace(drawn, next, room, before?.frame)
    if ('tangled' in placed) return placed
    drawn = placed.figure
    whole += placed.cost
  }
  const inside = new Set([...drawn.wires, ...drawn.ends].map(({ net }) => net))
  for (const net of inside) {
    if (!nets.isOutside(net) || nets.isSupply(net) || nets.isNamed(net, 2)) continue
    if (!nameWires(drawn, net, nets.isGlobal(net))) return { tangled: net }
  }
  return { figure: drawn, cost: whole }
}

/** The largest part begins, in the way that looks best. */
function firstOf(waiting: Waiting[]): Waiting['ways'][number] {
  const first = waiting.reduce((best, one) => (one.size > best.size ? one : best))
  waiting.splice(waiting.indexOf(first), 1)
  return first.ways.reduce((best, one) => (one.cost < best.cost ? one : best))
}

/** Parts in the places that they have. What is written at their pins gives way to all of them. */
function standing(stands: ReadonlyMap<Piece, Stand>, nets: Nets): Figure {
  const bare = new Map(
    [...stands].map(([piece, { at, turn, mirror }]) => {
      const pins = new Set(piece.unit.pins.map(({ number }) => number))
      return [piece, moved(figureOf(piece, nets, turn, mirror, pins), at).areas]
    }),
  )
  let whole = emptyFigure()
  for (const [piece, { at, turn, mirror }] of stands) {
    bare.delete(piece)
    const others = [...whole.areas, ...[...bare.values()].flat()]
    const taken = moved({ ...emptyFigure(), areas: others }, [-at[0], -at[1]]).areas
    whole = joined([whole, moved(figureOf(piece, nets, turn, mirror, new Set(), taken), at)])
  }
  return whole
}

/** Finds the places around what is drawn that look best, and takes the one with the best wires. */
function bestPlace(drawn: Figure, { ways }: Waiting, room: number, frame?: Box): Drawn {
  const whole = around(drawn.areas.map(({ box }) => box))
  const [left, top, right, bottom] = whole
  const partners = grouped(drawn.ends)
  let found: { figure: Figure; at: Place; cost: number; look: number }[] = []
  for (const { figure, cost: own, side = 0 } of ways) {
    const mine = around(figure.areas.map(({ box }) => box))
    const tried = figure.areas.map(({ box, net }): Area => ({
      box: [box[0] - room, box[1] - 0.3, box[2] + room, box[3] + 0.3],
      ...(net !== undefined && { net }),
    }))
    const isFree = ([x, y]: Place) => {
      return !tried.some(({ box, net }) => {
        const here: Area = { box: [box[0] + x, box[1] + y, box[2] + x, box[3] + y], ...(net !== undefined && { net }) }
        return drawn.areas.some((area) => areasMeet(here, area))
      })
    }
    for (let x = Math.floor(left - mine[2] - 4); x <= Math.ceil(right - mine[0] + 4); x++) {
      for (let y = Math.floor(top - mine[3] - 4); y <= Math.ceil(bottom - mine[1] + 4); y++) {
        const outside = frame && !isWithin([mine[0] + x, mine[1] + y, mine[2] + x, mine[3] + y], frame) ? 40 : 0
        const isAstray = side * (mine[0] + mine[2] + 2 * x - left - right) < 0
        const look = own + outside + (isAstray ? 4 : 0) + lookAt(drawn, figure, whole, mine, [x, y])
        const worst = found.length < TRIED ? Infinity : (found.at(-1)?.cost ?? 0)
        if (look >= worst) continue
        const cost = look + wayAt(partners, figure, [x, y])
        if (cost >= worst || !isFree([x, y])) continue
        found.push({ figure, at: [x, y], cost, look })
        found = found.toSorted((a, b) => a.cost - b.cost).slice(0, TRIED)
      }
    }
  }
  let best: { figure: Figure; cost: number } | undefined
  let tangled: Tangled | undefined
  for (const { figure, at, look } of found) {
    if (best && look >= best.cost) continue
    const wired = wireUp(drawn, moved(figure, at), best ? best.cost - look : Infinity)
    if ('tangled' in wired) tangled ??= wired
    else if (!best || wired.cost + look < best.cost) best = { figure: wired.figure, cost: wired.cost + look }
  }
  return best ?? tangled ?? { tangled: '' }
}

const isWithin = (box: Box, room: Box) =>
  box[0] >= room[0] && box[1] >= room[1] && box[2] <= room[2] && box[3] <= room[3]

/** How a place looks, wires apart: compact, rather wide than high, and in line with others. */
function lookAt(drawn: Figure, figure: Figure, whole: Box, mine: Box, [x, y]: Place): number {
  const [left, top, right, bottom] = [mine[0] + x, mine[1] + y, mine[2] + x, mine[3] + y]
  let cost =
    (Math.max(whole[2], right) - Math.min(whole[0], left)) * 0.5 +
    (Math.max(whole[3], bottom) - Math.min(whole[1], top)) * 0.8
  const own = figure.symbols[0]
  if (own) {
    const [ownX, ownY] = [own.at[0] + x, own.at[1] + y]
    if (drawn.symbols.some(({ at, piece }) => at[1] === ownY && piece.unit.pins.length === own.piece.unit.pins.length))
      cost -= 4
    else if (drawn.symbols.some(({ at }) => at[0] === ownX)) cost -= 1
  }
  // What comes later stands rather further right and down.
  const [dx, dy] = [(left + right - whole[0] - whole[2]) / 2, (top + bottom - whole[1] - whole[3]) / 2]
  return cost + Math.abs(dx) * 0.05 + Math.abs(dy) * 0.05 + (dx < 0 ? 0.4 : 0) + (dy < 0 ? 0.4 : 0)
}

const wayAt = (partners: ReadonlyMap<string, End[]>, figure: Figure, [x, y]: Place): number =>
  figure.ends.reduce((sum, end) => {
    const at: Place = [end.at[0] + x, end.at[1] + y]
    const others = partners.get(end.net)
    return others ? sum + Math.min(...others.map((other) => wayCost(at, end.way, other.at, other.way))) : sum
  }, 0)

/** How long a wire between two ends would be, and how much it would have to bend. */
function wayCost(a: Place, wayA: Place, b: Place, wayB: Place): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]]
  const distance = Math.abs(dx) + Math.abs(dy)
  const [ahead, facing] = [dx * wayA[0] + dy * wayA[1], -(dx * wayB[0] + dy * wayB[1])]
  if ((dx === 0 || dy === 0) && ahead > 0 && facing > 0) return distance
  return distance + 3 + (ahead < 0 ? 6 : 0) + (facing < 0 ? 6 : 0)
}

/** Adds a figure with the wires from its ends to what is drawn. */
function wireUp(drawn: Figure, added: Figure, most: number): Drawn {
  const figure = joined([drawn, added])
  const own = grouped(added.ends)
  const partners = grouped(drawn.ends)
  const nets = [...own].filter(([net, ends]) => partners.has(net) || ends.length > 1)
  if (nets.length === 0) return { figure, cost: 0 }
  const map = new WireMap(figure.areas, figure.wires, figure.ends)
  let whole = 0
  for (const [net, ends] of nets.toSorted(([a], [b]) => nearest(own, partners, a) - nearest(own, partners, b))) {
    const left = [...ends]
    let reached = [...(partners.get(net) ?? [left.shift() as End]).map(({ at }) => at), ...map.placesOf(net)]
    for (const end of left) {
      const way = map.join(net, end.at, end.way, reached, Math.min(LONGEST_WIRE, most - whole))
      if (!way) return { tangled: net, between: [end, ...(partners.get(net) ?? ends).slice(0, 1)] }
      whole += way.cost
      figure.wires.push(...way.wires)
      figure.areas.push(...wireAreas(way.wires))
      reached = map.placesOf(net)
    }
  }
  return { figure, cost: whole }
}

const nearest = (own: ReadonlyMap<string, End[]>, partners: ReadonlyMap<string, End[]>, net: string) =>
  Math.min(
    ...(own.get(net) ?? []).flatMap(({ at }) =>
      (partners.get(net) ?? []).map((other) => Math.abs(at[0] - other.at[0]) + Math.abs(at[1] - other.at[1])),
    ),
  )

function grouped(ends: End[]): Map<string, End[]> {
  const nets = new Map<string, End[]>()
  for (const end of ends) nets.set(end.net, [...(nets.get(end.net) ?? []), end])
  return nets
}
