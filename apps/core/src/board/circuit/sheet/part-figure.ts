import { pointsDown } from '../circuit.ts'
import {
  type Area,
  bodyBox,
  cross,
  emptyFigure,
  type End,
  type Figure,
  joined,
  meet,
  netAt,
  type Piece,
  type PinEnd,
  pinEnds,
  type Place,
  type Turn,
  widthOf,
  type Wire,
  wireAreas,
} from './figure.ts'
import { addMark } from './marks.ts'
import type { Box } from '../room.ts'

/** How nets are shown. */
export interface Nets {
  /** With a power symbol at each pin. */
  isSupply: (net: string) => boolean
  /** With its name at the pin of a part with so many pins, instead of a wire. `pin` is such as "U1 3". */
  isNamed: (net: string, pins: number, pin?: string) => boolean
  /** Its name has to hold on all sheets. */
  isGlobal: (net: string) => boolean
  /** Leads to other wires elsewhere, so that these need a name. */
  isOutside: (net: string) => boolean
}

/** A symbol at the origin with its texts and with all that stands at its pins, which give way to what is `taken`. */
export function figureOf(
  piece: Piece,
  nets: Nets,
  turn: Turn = 0,
  mirror?: 'y',
  skip: ReadonlySet<string> = new Set(),
  taken: Area[] = [],
): Figure {
  const figure = { ...emptyFigure(), areas: [...taken] }
  const body = bodyBox(piece, turn, mirror)
  const ends = pinEnds(piece, turn, mirror)
  const weight = piece.unit.pins.length
  // Arrows of a lamp may reach past its pins, where wires begin.
  const room: Box = [...body]
  for (const {
    at: [x, y],
    way,
  } of ends) {
    if (way[0] < 0) room[0] = Math.max(room[0], x)
    if (way[1] < 0) room[1] = Math.max(room[1], y)
    if (way[0] > 0) room[2] = Math.min(room[2], x)
    if (way[1] > 0) room[3] = Math.min(room[3], y)
  }
  figure.areas.push({ box: room })
  for (const { at, way, pin } of ends) {
    const [left, top, right, bottom] = cross(at, [-way[0], -way[1]], Math.max(0, pin.length - 0.1), 0.3)
    // Numbers stand above a pin or left of it.
    const number = weight > 2 ? 1 : 0
    figure.areas.push({ box: way[0] === 0 ? [left - number, top, right, bottom] : [left, top - number, right, bottom] })
  }
  const named: End[] = []
  for (const end of ends) {
    if (skip.has(end.pin.number)) continue
    const { at, way } = end
    const net = netAt(piece, end)
    const pin = `${piece.part.ref} ${end.pin.number}`
    if (net === undefined) {
      if (end.pin.type !== 'no_connect') figure.marks.push({ kind: 'open', at })
      figure.areas.push({ box: cross(at, way, 0.6, 0.6) })
    } else if (nets.isSupply(net) || nets.isNamed(net, weight, pin)) named.push({ net, at, way, weight })
    else {
      figure.ends.push({ net, at, way, weight, pin })
      figure.areas.push({ box: cross(at, way, 1.6, 0.4), net })
      if (weight > 2 && nets.isOutside(net) && way[0] !== 0) {
        const length = widthOf(net) + 2
        figure.areas.push({
          net,
          box: way[0] > 0 ? [at[0], at[1] - 1.4, at[0] + length, at[1]] : [at[0] - length, at[1] - 1.4, at[0], at[1]],
        })
      }
    }
  }
  const groups = neighbours(named)
  // Names take more room than power symbols, which can give way. Of these, now the upper and now the outer ones come first.
  const height = ({ net, at }: End) => (pointsDown(net) ? -at[1] : at[1])
  const upper = groups.toSorted((a, b) => height(a) - height(b))
  const tries = [
    { order: groups, lies: false },
    { order: upper, lies: false },
    { order: groups, lies: true },
  ]
  const orders = tries.map(({ order, lies }) =>
    withMarks(
      figure,
      order.toSorted((a, b) => Number(nets.isSupply(a.net)) - Number(nets.isSupply(b.net))),
      nets,
      lies,
    ),
  )
  const best = orders.reduce((one, other) => (other.crowded < one.crowded ? other : one))
  Object.assign(figure, best.figure)
  const texts = textPlaces(piece, body, ends, figure.areas)
  figure.crowded = best.crowded + Number(!texts.isFree)
  figure.symbols.push({ piece, at: [0, 0], turn, mirror, reference: texts.reference, value: texts.value })
  figure.areas.push(...texts.boxes.map((box) => ({ box })))
  return { ...figure, areas: figure.areas.slice(taken.length) }
}

function withMarks(
  bare: Figure,
  groups: (End & { wires: Wire[] })[],
  nets: Nets,
  lies: boolean,
): { figure: Figure; crowded: number } {
  const figure = joined([bare])
  // No name's wire may run over what joins other pins.
  const wires = groups.flatMap((group) => group.wires)
  figure.wires.push(...wires)
  figure.areas.push(...wireAreas(wires))
  const free = groups.filter(({ net, at, way, weight }) =>
    addMark(
      figure,
      { net, at, way, weight },
      nets.isSupply(net) ? 'supply' : nets.isGlobal(net) ? 'global' : 'label',
      lies,
    ),
  )
  return { figure, crowded: groups.length - free.length }
}

/** Pins of one net that stand beside each other are joined, and have one mark. */
function neighbours(ends: End[]): (End & { wires: Wire[] })[] {
  const left = new Set(ends.toSorted((a, b) => a.at[0] - b.at[0] || a.at[1] - b.at[1]))
  const groups: (End & { wires: Wire[] })[] = []
  for (const first of left) {
    const same = [first]
    for (const other of left) {
      const last = same.at(-1) as End
      const [dx, dy] = [other.at[0] - last.at[0], other.at[1] - last.at[1]]
      const isBeside =
        other.way.join() === first.way.join() &&
        dx * first.way[0] + dy * first.way[1] === 0 &&
        Math.abs(dx) + Math.abs(dy) === 2
      if (other !== last && other.net === first.net && isBeside && !same.includes(other)) same.push(other)
    }
    for (const one of same) left.delete(one)
    const { net, way } = first
    const out = same.map(({ at }): Place => [at[0] + way[0], at[1] + way[1]])
    const wires =
      same.length < 2
        ? []
        : [
            ...same.map(({ at }, index) => ({ net, from: at, to: out[index] as Place })),
            ...out.slice(1).map((to, index) => ({ net, from: out[index] as Place, to })),
          ]
    const chosen = way[0] !== 0 && pointsDown(net) ? same.length - 1 : 0
    groups.push({ ...first, at: same.length < 2 ? first.at : (out[chosen] as Place), wires })
  }
  return groups
}

/** Two lines beside a part that stands upright, above others, and wherever nothing else is. */
function textPlaces({ part }: Piece, body: Box, ends: PinEnd[], areas: Area[]) {
  const [left, top, right, bottom] = body
  const sizes = [widthOf(part.ref), widthOf(part.value)] as const
  const width = Math.max(...sizes)
  const middle = (left + right) / 2
  const has = (x: number, y: number) => ends.some(({ way }) => way[0] === x && way[1] === y)
  const at = (x: number, y: number, side: -1 | 0 | 1, pitch = 1.6) => {
    const place = (size: number, index: number): Place => [x + (side * size) / 2, y + (index - 0.5) * pitch]
    const places = sizes.map(place) as [Place, Place]
    const boxes = places.flatMap(([px, py], index): Box[] => {
      const half = (sizes[index] ?? 0) / 2
      return index === 1 && !part.value ? [] : [[px - half, py - 0.7, px + half, py + 0.7]]
    })
    return { reference: places[0], value: places[1], boxes }
  }
  const height = (top + bottom) / 2
  const astride = at(middle, height, 0, bottom - top + 2)
  const beside = [at(right + 0.6, height, 1), at(left - 0.6, height, -1)]
  const options = [
    ...(has(1, 0) || has(-1, 0) ? [] : beside),
    ...(has(0, -1) || has(0, 1) ? [] : [right - left > 4 && ends.length > 2 ? at(left, top - 1.8, 1) : astride]),
    ...(has(1, 0) ? [] : beside.slice(0, 1)),
    ...(has(-1, 0) ? [] : beside.slice(1)),
    ...(has(0, -1) ? [] : [at(left, top - 1.8, 1)]),
    ...(has(0, 1) ? [] : [at(left, bottom + 1.8, 1)]),
    ...[1.8, 3].flatMap((up) => [
      at(left, top - up, 1),
      at(right, top - up, -1),
      at(right - width, bottom + up, 1),
      at(left, bottom + up, 1),
    ]),
    ...[0, 2, 4].flatMap((out) => [
      at(left - out, top - 1.8, -1),
      at(right + out, top - 1.8, 1),
      at(right + out, bottom + 1.8, 1),
      at(left - out, bottom + 1.8, -1),
    ]),
  ]
  const isFree = ({ boxes }: (typeof options)[number]) =>
    !boxes.some((box) => areas.some((area) => meet(area.box, box)))
  const free = options.find(isFree)
  return { ...(free ?? (options.at(-1) as (typeof options)[number])), isFree: free !== undefined }
}
