import { textWidth } from '../../stroke-text.ts'
import type { CircuitPart } from '../circuit.ts'
import { type CircuitSymbol, type Pin, SQUARE, type SymbolUnit } from '../parts/symbol-library.ts'
import type { Box } from '../room.ts'

/** In squares of the sheet's grid, y downwards. */
export type Place = [x: number, y: number]

export type Turn = 0 | 90 | 180 | 270

/** A unit of a part, before it has a place. */
export interface Piece {
  part: CircuitPart
  symbol: CircuitSymbol
  unit: SymbolUnit
}

export interface SetSymbol {
  piece: Piece
  at: Place
  turn: Turn
  mirror?: 'y' | undefined
  /** The middles of both texts. */
  reference: Place
  value: Place
}

export interface Wire {
  net: string
  from: Place
  to: Place
}

/** What stands at the end of a wire or pin. */
export type Mark =
  | { kind: 'supply'; net: string; at: Place; turn: Turn; text: Place }
  | { kind: 'label' | 'global'; net: string; at: Place; way: -1 | 1 }
  | { kind: 'open'; at: Place }

/** Room that is taken. Wires of one net may share theirs. */
export interface Area {
  box: Box
  net?: string
}

/** A pin's end that is still to be joined. */
export interface End {
  net: string
  at: Place
  /** Away from the part. */
  way: Place
  /** How many pins the part has: the largest carries the net's name. */
  weight: number
  /** Such as "U1 3". */
  pin?: string
}

/** Symbols, wires and marks that stand together and move as one. */
export interface Figure {
  symbols: SetSymbol[]
  wires: Wire[]
  marks: Mark[]
  areas: Area[]
  ends: End[]
  /** How many texts and marks stand over something else, since there was no room. */
  crowded: number
}

export const emptyFigure = (): Figure => ({ symbols: [], wires: [], marks: [], areas: [], ends: [], crowded: 0 })

const plus = ([x, y]: Place, [right, down]: Place): Place => [x + right, y + down]

export function moved(figure: Figure, by: Place): Figure {
  const box = ([left, top, right, bottom]: Box): Box => [left + by[0], top + by[1], right + by[0], bottom + by[1]]
  return {
    symbols: figure.symbols.map((symbol) => ({
      ...symbol,
      at: plus(symbol.at, by),
      reference: plus(symbol.reference, by),
      value: plus(symbol.value, by),
    })),
    wires: figure.wires.map((wire) => ({ ...wire, from: plus(wire.from, by), to: plus(wire.to, by) })),
    marks: figure.marks.map((mark) =>
      mark.kind === 'supply'
        ? { ...mark, at: plus(mark.at, by), text: plus(mark.text, by) }
        : { ...mark, at: plus(mark.at, by) },
    ),
    areas: figure.areas.map((area) => ({ ...area, box: box(area.box) })),
    ends: figure.ends.map((end) => ({ ...end, at: plus(end.at, by) })),
    crowded: figure.crowded,
  }
}

export function joined(figures: Figure[]): Figure {
  return {
    symbols: figures.flatMap(({ symbols }) => symbols),
    wires: figures.flatMap(({ wires }) => wires),
    marks: figures.flatMap(({ marks }) => marks),
    areas: figures.flatMap(({ areas }) => areas),
    ends: figures.flatMap(({ ends }) => ends),
    crowded: figures.reduce((sum, { crowded }) => sum + crowded, 0),
  }
}

/** Touching at an edge isn't meeting. */
export const meet = (a: Box, b: Box): boolean => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]

export const areasMeet = (a: Area, b: Area): boolean => (a.net === undefined || a.net !== b.net) && meet(a.box, b.box)

/** The width of a text of the usual size, in squares. */
export const widthOf = (text: string): number => textWidth(text, SQUARE) / SQUARE + 0.2

export const cross = (at: Place, [x, y]: Place, far: number, side: number): Box => {
  const end: Place = [at[0] + x * far, at[1] + y * far]
  return [
    Math.min(at[0], end[0]) - Math.abs(y) * side,
    Math.min(at[1], end[1]) - Math.abs(x) * side,
    Math.max(at[0], end[0]) + Math.abs(y) * side,
    Math.max(at[1], end[1]) + Math.abs(x) * side,
  ]
}

/** Where a point of a symbol lies: turned first, then mirrored. */
const turned = (x: number, y: number, turn: Turn, mirror?: 'y'): Place => {
  const angle = (turn * Math.PI) / 180
  const [cos, sin] = [Math.round(Math.cos(angle)), Math.round(Math.sin(angle))]
  const [right, down] = [x * cos - y * sin, -x * sin - y * cos]
  return [(mirror ? -right : right) || 0, down || 0]
}

export interface PinEnd {
  pin: Pin
  at: Place
  way: Place
}

/** The ends of a symbol's pins; several at one place count once. */
export function pinEnds({ unit }: Piece, turn: Turn, mirror?: 'y'): PinEnd[] {
  const seen = new Map<string, PinEnd>()
  for (const pin of unit.pins) {
    const at = turned(pin.x, pin.y, turn, mirror)
    const angle = (pin.angle * Math.PI) / 180
    const way = turned(-Math.round(Math.cos(angle)), -Math.round(Math.sin(angle)), turn, mirror)
    const known = seen.get(at.join())
    if (!known || (known.pin.hidden && !pin.hidden)) seen.set(at.join(), { pin, at, way })
  }
  return [...seen.values()]
}

export function bodyBox({ unit }: Piece, turn: Turn, mirror?: 'y'): Box {
  const [left, bottom, right, top] = unit.body
  const [a, b] = [turned(left, bottom, turn, mirror), turned(right, top, turn, mirror)]
  return [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[0], b[0]), Math.max(a[1], b[1])]
}

/** The net of a pin, or of another that lies under it. */
export function netAt({ part, unit }: Piece, { pin }: PinEnd): string | undefined {
  const same = unit.pins.filter(({ x, y }) => x === pin.x && y === pin.y)
  return same.map(({ number }) => part.pins.get(number)).find((net) => net !== undefined)
}

/** The room beside wires, a little less than up to the next line of the grid. */
export const wireAreas = (wires: Wire[]): Area[] =>
  wires.map(({ net, from, to }) => {
    const [x, y] = from[0] === to[0] ? [0.4, 0] : [0, 0.4]
    return {
      net,
      box: [
        Math.min(from[0], to[0]) - x,
        Math.min(from[1], to[1]) - y,
        Math.max(from[0], to[0]) + x,
        Math.max(from[1], to[1]) + y,
      ],
    }
  })
