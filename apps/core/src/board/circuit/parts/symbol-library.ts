import { child, children, num, parse, q, val, type KicadList, type KicadNode } from '@orvenix/common/kicad/tree'
import { librarySymbol, powerSymbol, type SymbolShape, SYMBOLS } from '../../schematic/symbols.ts'
import { flag, textOf } from '../../read.ts'
import { type CircuitPart, isGround, isLamp } from '../circuit.ts'
import { OWN_SYMBOLS, plainBox } from './own-symbols.ts'

/** In millimetres: the grid of places on a sheet. Half of the usual distance between two pins. */
export const SQUARE = 1.27

export interface Pin {
  number: string
  name: string
  type: string
  hidden: boolean
  /** In squares from the symbol's origin, y upwards as in libraries. */
  x: number
  y: number
  /** Degrees from the wire's end to the body. */
  angle: number
  /** Of its line, in squares. */
  length: number
}

export interface SymbolUnit {
  unit: number
  pins: Pin[]
  /** Of the drawing without the pins, in squares, y upwards. */
  body: [left: number, bottom: number, right: number, top: number]
}

export interface CircuitSymbol {
  /** "Library:Name" */
  id: string
  /** As a schematic keeps it. */
  node: KicadList
  units: SymbolUnit[]
  /** The one that its designer had in mind. */
  footprint: string
  /** What its designer says of it, and where its data sheet is. */
  about: string
  datasheet: string
}

export const pinsOf = ({ units }: CircuitSymbol): Pin[] => units.flatMap(({ pins }) => pins)
export const pinNumbers = (symbol: CircuitSymbol): Set<string> => new Set(pinsOf(symbol).map(({ number }) => number))

const DRAWN_HERE: Record<string, SymbolShape> = { ...SYMBOLS, ...OWN_SYMBOLS }

/** Gives a library's text by its name, if there is one. */
export type SymbolSource = (library: string) => Promise<string | undefined>

/** The symbols that a design may use: those of libraries that are there, and a few of our own for everybody else. */
export class SymbolLibrary {
  readonly #source: SymbolSource
  readonly #drawn: ReadonlyMap<string, KicadList>
  readonly #texts = new Map<string, Promise<string | undefined>>()

  /** `drawn` are the symbols that the schematic has already: those of its own, and others as they were then. */
  constructor(source: SymbolSource, drawn: KicadList[] = []) {
    this.#source = source
    this.#drawn = new Map(drawn.map((symbol) => [val(symbol[1]), symbol]))
  }

  /** A symbol of a library; undefined when nobody knows it. */
  async find(id: string): Promise<CircuitSymbol | undefined> {
    const drawn = this.#drawn.get(id)
    if (drawn) return symbolOf(id, drawn)
    const [library = '', name = ''] = id.split(/:(.*)/s)
    const known = this.#texts.get(library) ?? this.#source(library)
    this.#texts.set(library, known)
    const text = (await known) ?? ''
    const found = symbolIn(text, name)
    if (found) return symbolOf(id, flattened(id, found, text))
    const shape = DRAWN_HERE[id]
    return shape && symbolOf(id, parse(librarySymbol(id, shape)))
  }

  /** The symbol for a part: the one it names, the usual one of its kind, or a box with its pins. */
  async of(part: CircuitPart): Promise<CircuitSymbol> {
    const id = part.symbol ?? usualSymbol(part)
    const found = id ? await this.find(id) : undefined
    if (found && (part.symbol || covers(found, part))) return found
    if (part.symbol) throw new Error(`${part.ref}: there is no symbol ${part.symbol}. Leave it out for a plain box.`)
    const box = `Circuit:${part.ref}`
    return symbolOf(box, parse(librarySymbol(box, plainBox(part))))
  }

  /**
   * A supply's own symbol, or a common one, which joins the net that stands beside it. With a hidden pin, that joins its own
   * supply on older sheets, and in place of a flag it would join all that are fed.
   */
  async power(net: string): Promise<CircuitSymbol> {
    const own = await this.find(`power:${net}`)
    if (own) return own
    const common = net === 'PWR_FLAG' ? undefined : await this.find(isGround(net) ? 'power:GND' : 'power:VCC')
    const isForAll = common?.units.every(({ pins }) => pins.every(({ hidden }) => !hidden))
    return common && isForAll ? common : symbolOf(`power:${net}`, parse(powerSymbol(net, isGround(net))))
  }
}

/** One symbol out of a library's text: whole libraries are megabytes. */
function symbolIn(text: string, name: string): KicadList | undefined {
  const start = text.indexOf(`(symbol ${q(name)}`)
  if (start < 0) return undefined
  let depth = 0
  for (let at = start; at < text.length; at++) {
    const character = text[at]
    if (character === '"') {
      while (text[++at] !== '"' && at < text.length) if (text[at] === '\\') at++
    } else if (character === '(') depth++
    else if (character === ')' && --depth === 0) return parse(text.slice(start, at + 1))
  }
  return undefined
}

const USUAL: [letters: RegExp, symbol: (part: CircuitPart) => string][] = [
  [/^R[TV]?$/, () => 'Device:R'],
  [
    /^C$/,
    ({ value, footprint }) =>
      /^CP_|Elec|Tantal|polar/i.test(`${footprint} ${value}`) ? 'Device:C_Polarized' : 'Device:C',
  ],
  [/^(?:L|FB)$/, ({ ref }) => (ref.startsWith('FB') ? 'Device:FerriteBead' : 'Device:L')],
  [
    /^(?:D|LED)$/,
    (part) => {
      const about = `${part.value} ${part.footprint}`
      if (isLamp(part)) return 'Device:LED'
      return /schottky|\bSS\d|BAT\d|1N58|B5819/i.test(about)
        ? 'Device:D_Schottky'
        : /zener|BZX|TVS/i.test(about)
          ? 'Device:D_Zener'
          : 'Device:D'
    },
  ],
  [/^F$/, () => 'Device:Polyfuse'],
  [/^Y$/, () => 'Device:Crystal'],
  [/^(?:SW|S)$/, () => 'Switch:SW_Push'],
  [/^H$/, () => 'Mechanical:MountingHole'],
  [/^TP$/, () => 'Connector:TestPoint'],
  [/^(?:J|P|CN)$/, ({ pins }) => `Connector_Generic:Conn_01x${String(pins.size).padStart(2, '0')}`],
]

function usualSymbol(part: CircuitPart): string | undefined {
  const letters = /^[A-Z]+/i.exec(part.ref)?.[0] ?? ''
  return part.names.size > 0 ? undefined : USUAL.find(([own]) => own.test(letters))?.[1](part)
}

const covers = (symbol: CircuitSymbol, { pins }: CircuitPart) => {
  const numbers = pinNumbers(symbol)
  return [...pins.keys()].every((number) => numbers.has(number))
}

/** A symbol that extends another takes over its drawings, as schematics keep it. */
function flattened(id: string, symbol: KicadList, library: string): KicadList {
  const parent = textOf(symbol, 'extends')
  const base = parent ? symbolIn(library, parent) : undefined
  const name = val(symbol[1])
  const whole = base ? flattened(id, base, library) : symbol
  const own = base ? children(symbol, 'property') : []
  const isOwn = new Set(own.map((field) => val(field[1])))
  const items = whole.slice(2).flatMap((item): KicadNode[] => {
    if (typeof item !== 'string' && item[0] === 'property' && isOwn.has(val(item[1]))) return []
    if (typeof item === 'string' || item[0] !== 'symbol') return [item]
    return [['symbol', q(name + (/_\d+_\d+$/.exec(val(item[1]))?.[0] ?? '_0_1')), ...item.slice(2)]]
  })
  const at = items.findIndex((item) => item[0] === 'symbol')
  return modern(['symbol', q(id), ...items.slice(0, at), ...own, ...items.slice(at)])
}

/** Older libraries write some things as the sheets of today don't. */
function modern(list: KicadList): KicadList {
  return list.flatMap((item): KicadNode[] => {
    if (typeof item !== 'string') return item[0] === 'id' && list[0] === 'property' ? [] : [modern(item)]
    const isBare = item === 'hide' && ['effects', 'pin', 'pin_names', 'pin_numbers'].includes(String(list[0]))
    return isBare ? [['hide', 'yes']] : item === 'italic' && list[0] === 'font' ? [['italic', 'yes']] : [item]
  })
}

function symbolOf(id: string, node: KicadList): CircuitSymbol {
  const parts = children(node, 'symbol').map((list) => {
    const [, unit, style] = /_(\d+)_(\d+)$/.exec(val(list[1])) ?? []
    return { list, unit: Number(unit ?? 0), style: Number(style ?? 0) }
  })
  const usual = parts.filter(({ style }) => style < 2)
  const count = Math.max(1, ...usual.map(({ unit }) => unit))
  const units = Array.from({ length: count }, (_, index): SymbolUnit => {
    const lists = usual.filter(({ unit }) => unit === 0 || unit === index + 1).map(({ list }) => list)
    return { unit: index + 1, pins: lists.flatMap((list) => children(list, 'pin').map(pinOf)), body: bodyOf(lists) }
  })
  const fields = new Map(children(node, 'property').map((field) => [val(field[1]), val(field[2])]))
  const about = fields.get('Description') ?? fields.get('ki_description') ?? ''
  return {
    id,
    node,
    units,
    footprint: fields.get('Footprint') ?? '',
    about,
    datasheet: fields.get('Datasheet') ?? '',
  }
}

const squares = (millimetres: number) => Math.round((millimetres / SQUARE) * 100) / 100

const pinOf = (pin: KicadList): Pin => ({
  number: textOf(pin, 'number'),
  name: textOf(pin, 'name'),
  type: val(pin[1]),
  hidden: flag(pin, 'hide'),
  x: squares(num(pin, 'at')),
  y: squares(num(pin, 'at', 2)),
  angle: num(pin, 'at', 3),
  length: squares(num(pin, 'length')),
})

function bodyOf(lists: KicadList[]): SymbolUnit['body'] {
  const points = lists.flatMap((list) =>
    list.flatMap((item): [number, number][] => {
      if (typeof item === 'string' || item[0] === 'pin') return []
      if (item[0] === 'circle') {
        const [x, y, radius] = [num(child(item, 'center') ?? [], 'center'), 0, num(item, 'radius')]
        const center = child(item, 'center') ?? []
        const [cx, cy] = [Number(center[1] ?? x), Number(center[2] ?? y)]
        return [
          [cx - radius, cy - radius],
          [cx + radius, cy + radius],
        ]
      }
      const ends = ['start', 'mid', 'end'].flatMap((head) =>
        child(item, head) ? [child(item, head) as KicadList] : [],
      )
      return [...ends, ...children(child(item, 'pts') ?? [], 'xy')].map((at) => [Number(at[1]), Number(at[2])])
    }),
  )
  const inner = lists
    .flatMap((list) => children(list, 'pin'))
    .map((pin): [number, number] => {
      const angle = (num(pin, 'at', 3) * Math.PI) / 180
      const length = num(pin, 'length')
      return [num(pin, 'at') + length * Math.cos(angle), num(pin, 'at', 2) + length * Math.sin(angle)]
    })
  // What feeds the parts of an amplifier has pins and no drawing.
  const all =
    points.length > 0
      ? points
      : inner.flatMap(([x, y]): [number, number][] => [
          [x - 1.27, y],
          [x + 1.27, y],
        ])
  const [xs, ys] = [all.map(([x]) => squares(x)), all.map(([, y]) => squares(y))]
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}
