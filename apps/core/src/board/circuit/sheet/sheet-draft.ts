import { randomUUID } from 'node:crypto'
import {
  child,
  children,
  type KicadList,
  type KicadNode,
  num,
  parse,
  patch,
  q,
  set,
  val,
} from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { referenceOf } from '../../pcb/scene.ts'
import { cornersOf, pointOf } from '../../read.ts'
import { type SchematicPin, type SchematicSheet, type SchematicSymbol, symbolPoint } from '../../schematic/schematic.ts'
import { onSegment, placeKey } from '../../schematic/sheet-joints.ts'
import { withFields } from './kept-sheet.ts'
import type { CircuitSymbol } from '../parts/symbol-library.ts'

/** What gives a place its name or says that it stays open. */
const MARKS = /^(?:(?:global_|hierarchical_|directive_)?label|netclass_flag|no_connect)$/

/** In millimetres: how far from its pin a flag stands, so that both can be read, and the places on the way. */
const [FLAG_AWAY, STEP] = [7.62, 1.27]

/** How a pin gets onto its new net: by a label, by one that holds on all sheets, or as others of a supply do. */
export type PinMark = { net: string; isGlobal: boolean } | { open: true }

/**
 * A sheet that changes where it was drawn, whoever has drawn it. What only led to a part goes with it: wires up to the next
 * place where others meet them, and names and power symbols that nothing touches any more.
 */
export class SheetDraft {
  readonly #before: SchematicSheet
  #items: KicadNode[]
  readonly #symbols: Set<SchematicSymbol>

  constructor(sheet: SchematicSheet) {
    this.#before = sheet
    this.#items = [...sheet.root]
    this.#symbols = new Set(sheet.symbols)
  }

  /** The sheet's file, of which only the changes are written anew. */
  text(before: string): string {
    return patch(before, this.#before.root, this.#items as KicadList)
  }

  /** Gives the texts of a part to all of its units here. */
  setFields(ref: string, fields: Readonly<Record<string, string>>): void {
    for (const symbol of this.#unitsOf(ref)) this.#replace(symbol, withFields(symbol.node, fields))
  }

  /** What roots of KiCad 6 say of the parts on all sheets, which counts for more there than the parts' own texts. */
  setInstances(
    sheet: SchematicSheet,
    ref: string,
    texts: { value?: string | undefined; footprint?: string | undefined },
  ): void {
    const way = sheet.identity.slice(sheet.identity.split('/')[0]?.length)
    const paths = sheet.symbols.filter((symbol) => symbol.ref === ref).map(({ uuid }) => `${way}/${uuid}`)
    this.#items = this.#items.map((item) => {
      if (item[0] !== 'symbol_instances' || typeof item === 'string') return item
      return item.map((path) => {
        if (typeof path === 'string' || !paths.includes(val(path[1]))) return path
        const next = structuredClone(path)
        for (const [name, text] of Object.entries(texts)) if (text !== undefined) set(next, name, [q(text)])
        return next
      })
    })
  }

  /** Whether a part is to be left out when the board is populated. */
  setDnp(ref: string, dnp: boolean): void {
    for (const symbol of this.#unitsOf(ref)) {
      const node = structuredClone(symbol.node)
      if (child(node, 'dnp')) set(node, 'dnp', [dnp ? 'yes' : 'no'])
      else
        node.splice(
          node.findIndex((item) => item[0] === 'uuid'),
          0,
          ['dnp', dnp ? 'yes' : 'no'],
        )
      this.#replace(symbol, node)
    }
  }

  /** Draws another symbol in the place of a part's own. Whether its pins are where the wires end, the caller has to check. */
  setSymbol(ref: string, symbol: CircuitSymbol): void {
    for (const unit of this.#unitsOf(ref)) {
      const node = structuredClone(unit.node).filter((item) => !['lib_name', 'pin'].includes(String(item[0])))
      set(node, 'lib_id', [q(symbol.id)])
      const { pins = [] } = symbol.units.find(({ unit: number }) => number === unit.unit) ?? {}
      const at = node.findIndex((item) => item[0] === 'instances')
      node.splice(
        at < 0 ? node.length : at,
        0,
        ...pins.map(({ number }): KicadList => ['pin', q(number), ['uuid', q(randomUUID())]]),
      )
      this.#replace(unit, node)
    }
    this.#keep(symbol)
  }

  /** Writes down what a symbol looks like, as sheets do of all that they show. */
  #keep({ id, node }: CircuitSymbol) {
    const [known] = this.#lists('lib_symbols')
    if (!known || children(known, 'symbol').some((one) => val(one[1]) === id)) return
    this.#items = this.#items.map((item) => (item === known ? [...known, node] : item))
  }

  remove(ref: string): void {
    const units = this.#unitsOf(ref)
    for (const symbol of units) {
      this.#drop([symbol.node])
      this.#symbols.delete(symbol)
    }
    for (const { x, y } of units.flatMap(({ pins }) => pins)) this.#loosen([x, y])
  }

  /** Takes a pin off its wire, and gives it another net by a name, or marks it as open. */
  move(ref: string, number: string, mark: PinMark): void {
    const symbol = this.#unitsOf(ref).find(({ pins }) => pins.some((pin) => pin.number === number))
    const pin = symbol?.pins.find((one) => one.number === number)
    if (!symbol || !pin) throw new Error(`${ref} has no pin ${number} on the sheet.`)
    const at: Point = [pin.x, pin.y]
    const { wires, crossing, pins } = this.#at(at)
    const others = pins.filter((one) => one.pin !== pin && !one.symbol.power)
    if (wires.length > 1 || crossing.length > 0 || others.length > 0)
      throw new Error(`At ${ref} ${number}, wires to other parts meet. Move it aside in KiCad first.`)
    this.#symbols.delete(symbol) // so that its pin holds nothing
    this.#loosen(at)
    this.#leadsToPart(at, true) // a flag that only stands for this pin goes with it
    this.#symbols.add(symbol)
    const left = this.#at(at)
    if ([...left.wires, ...left.marks].length > 0 || left.isHeld || left.pins.length > 1)
      throw new Error(`${ref} ${number} can't leave its net without moving. Do it in KiCad.`)
    this.#mark(symbol, pin, mark)
  }

  /** Writes a name at a pin, for the net that it has. */
  name(ref: string, number: string, net: string): void {
    const symbol = this.#unitsOf(ref).find(({ pins }) => pins.some((pin) => pin.number === number))
    const pin = symbol?.pins.find((one) => one.number === number)
    if (!symbol || !pin) throw new Error(`${ref} has no pin ${number} on the sheet.`)
    this.#label(symbol, pin, { net, isGlobal: false })
  }

  /** Takes away a power symbol that no part uses any more, and what hangs on it. */
  forget({ pins }: SchematicSymbol): void {
    for (const { x, y } of pins) this.#leadsToPart([x, y], true)
  }

  /** Takes away a flag, since something else feeds its net. */
  takeFlag(flag: SchematicSymbol): void {
    this.#drop([flag.node])
    this.#symbols.delete(flag)
    for (const { x, y } of flag.pins) this.#loosen([x, y])
  }

  /** Says with a flag beside a pin that something feeds its net. */
  feed(ref: string, number: string, flag: CircuitSymbol): void {
    const symbol = this.#unitsOf(ref).find(({ pins }) => pins.some((pin) => pin.number === number))
    const pin = symbol?.pins.find((one) => one.number === number)
    if (!symbol || !pin) throw new Error(`${ref} has no pin ${number} on the sheet.`)
    const [right] = wayOut(symbol, pin)
    const ways = right === 0 ? [1, -1] : [right]
    const steps = Array.from({ length: FLAG_AWAY / STEP }, (_, index) => (index + 1) * STEP)
    const isFree = (way: number) => steps.every((far) => this.#isFree([pin.x + way * far, pin.y]))
    const way = ways.find(isFree) ?? 0
    const x = Math.round((pin.x + way * FLAG_AWAY) * 1e4) / 1e4
    if (way !== 0) this.#add(`(wire (pts (xy ${pin.x} ${pin.y}) (xy ${x} ${pin.y})) (uuid ${q(randomUUID())}))`)
    this.#keep(flag)
    this.#supply(flagBeside(symbol, flag.id), { x, y: pin.y })
  }

  #isFree(place: Point): boolean {
    const { wires, crossing, pins, marks, isHeld } = this.#at(place)
    return !isHeld && [wires, crossing, pins, marks].every((items) => items.length === 0)
  }

  #unitsOf(ref: string): SchematicSymbol[] {
    return [...this.#symbols].filter((symbol) => symbol.ref === ref && !symbol.power)
  }

  #replace(symbol: SchematicSymbol, node: KicadList) {
    this.#items = this.#items.map((item) => (item === symbol.node ? node : item))
    this.#symbols.delete(symbol)
    this.#symbols.add({ ...symbol, node })
  }

  #drop(gone: readonly KicadNode[]) {
    this.#items = this.#items.filter((item) => !gone.includes(item))
  }

  #lists(head: string): KicadList[] {
    return children(this.#items as KicadList, head)
  }

  /** Everything at a place of the sheet. */
  #at(place: Point) {
    const key = placeKey(place)
    const isHere = (at: Point) => placeKey(at) === key
    const all = [...this.#lists('wire'), ...this.#lists('bus')]
    const wires = all.filter((wire) => endsOf(wire).some(isHere))
    const entries = this.#lists('bus_entry').filter((entry) => {
      const [x, y] = pointOf(entry, 'at')
      return [[x, y] as Point, [x + num(entry, 'size'), y + num(entry, 'size', 2)] as Point].some(isHere)
    })
    const sheetPins = this.#lists('sheet').flatMap((sheet) => children(sheet, 'pin'))
    return {
      wires,
      crossing: all.filter((wire) => !wires.includes(wire) && onSegment(place, endsOf(wire))),
      pins: [...this.#symbols].flatMap((symbol) =>
        symbol.pins.flatMap((pin) => (isHere([pin.x, pin.y]) ? [{ symbol, pin }] : [])),
      ),
      marks: this.#items.filter(
        (item): item is KicadList =>
          typeof item !== 'string' && MARKS.test(String(item[0])) && isHere(pointOf(item, 'at')),
      ),
      junctions: this.#lists('junction').filter((junction) => isHere(pointOf(junction, 'at'))),
      isHeld: entries.length > 0 || sheetPins.some((pin) => isHere(pointOf(pin, 'at'))),
    }
  }

  /** Places at which something touches a wire between its ends. */
  #jointsOn(wire: KicadList): Point[] {
    const places = [
      ...[...this.#lists('wire'), ...this.#lists('bus')].filter((other) => other !== wire).flatMap(endsOf),
      ...[...this.#symbols].flatMap(({ pins }) => pins.map(({ x, y }): Point => [x, y])),
      ...this.#items.flatMap((item) =>
        typeof item !== 'string' && (MARKS.test(String(item[0])) || item[0] === 'junction')
          ? [pointOf(item, 'at')]
          : [],
      ),
    ]
    const ends = new Set(endsOf(wire).map(placeKey))
    return places.filter((place) => !ends.has(placeKey(place)) && onSegment(place, endsOf(wire)))
  }

  /** A pin has left this place. */
  #loosen(place: Point) {
    if (!this.#leadsToPart(place)) return
    const { wires, crossing, pins, marks, isHeld, junctions } = this.#at(place)
    const [wire] = wires
    if (isHeld || crossing.length > 0 || wires.length > 1 || pins.length > 0 || !wire) return
    this.#drop([...marks.filter((mark) => mark[0] === 'no_connect'), ...junctions])
    if (marks.some((mark) => mark[0] !== 'no_connect')) return // the net's name holds its end
    const [from, to] = endsOf(wire)
    const far = placeKey(from) === placeKey(place) ? to : from
    const nearest = this.#jointsOn(wire).toSorted((a, b) => distance(a, place) - distance(b, place))[0]
    if (nearest) {
      const rest = structuredClone(wire)
      set(rest, 'pts', [nearest, far].map(([x, y]): KicadList => ['xy', String(x), String(y)]) as never)
      this.#items = this.#items.map((item) => (item === wire ? rest : item))
      return
    }
    this.#drop([wire])
    this.#loosen(far)
  }

  /** Takes away wires, names and power symbols that hang together here but lead to no part; says whether there is one. */
  #leadsToPart(place: Point, isUnused = false): boolean {
    const seen = new Set<string>()
    const found = new Set<KicadNode>()
    const queue = [place]
    for (let next = queue.pop(); next; next = queue.pop()) {
      if (seen.has(placeKey(next))) continue
      seen.add(placeKey(next))
      const { wires, crossing, pins, marks, junctions, isHeld } = this.#at(next)
      // The sheet above has a pin for this name.
      if (marks.some((mark) => mark[0] === 'hierarchical_label')) return true
      // A flag says that something feeds the net, also for other sheets.
      const feeds = (type: string) => type === 'power_out' && !isUnused
      if (isHeld || pins.some(({ symbol, pin }) => !symbol.power || feeds(pin.type))) return true
      for (const item of [...marks, ...junctions, ...pins.map(({ symbol }) => symbol.node)]) found.add(item)
      for (const wire of [...wires, ...crossing]) {
        found.add(wire)
        queue.push(...endsOf(wire), ...this.#jointsOn(wire))
      }
    }
    this.#drop([...found])
    for (const symbol of this.#symbols) if (found.has(symbol.node)) this.#symbols.delete(symbol)
    return false
  }

  #mark(symbol: SchematicSymbol, pin: SchematicPin, mark: PinMark) {
    if ('open' in mark) {
      this.#add(`(no_connect (at ${pin.x} ${pin.y}) (uuid ${q(randomUUID())}))`)
      return
    }
    const model = [...this.#symbols].find(({ power, value, pins }) => power && value === mark.net && pins.length === 1)
    if (model) this.#supply(model, pin)
    else this.#label(symbol, pin, mark)
  }

  #label(symbol: SchematicSymbol, pin: SchematicPin, { net, isGlobal }: { net: string; isGlobal: boolean }) {
    const [right, down] = wayOut(symbol, pin)
    const angle = right > 0 ? 0 : right < 0 ? 180 : down > 0 ? 270 : 90
    const side = angle === 0 || angle === 90 ? 'left' : 'right'
    const [head, more] = isGlobal ? ['global_label', '(shape passive)'] : ['label', '']
    this.#add(`(${head} ${q(net)} ${more} (at ${pin.x} ${pin.y} ${angle})
      (effects (font (size 1.27 1.27)) (justify ${side}${isGlobal ? '' : ' bottom'})) (uuid ${q(randomUUID())}))`)
  }

  /** Like another one of the same supply. */
  #supply(
    { ref: model, node, pins: [own] }: { ref: string; node: KicadList; pins: Pick<SchematicPin, 'x' | 'y'>[] },
    { x, y }: Pick<SchematicPin, 'x' | 'y'>,
  ) {
    const by: Point = [x - (own?.x ?? 0), y - (own?.y ?? 0)]
    const numbers = this.#lists('symbol').map((item) => Number(/^#[A-Z]+0*(\d+)$/.exec(referenceOf(item))?.[1] ?? 0))
    const ref = `${/^#[A-Z]+/.exec(model)?.[0] ?? '#PWR'}${String(Math.max(0, ...numbers) + 1).padStart(3, '0')}`
    const copy = (list: KicadList): KicadList =>
      list.map((item) => {
        if (typeof item === 'string') return item
        if (item[0] === 'uuid') return ['uuid', q(randomUUID())]
        if (item[0] === 'reference') return ['reference', q(ref)]
        if (item[0] === 'property' && val(item[1]) === 'Reference')
          return copy([item[0], item[1] ?? '', q(ref), ...item.slice(3)])
        if (item[0] !== 'at') return copy(item)
        return [
          'at',
          ...by.map((far, axis) => String(Math.round((Number(item[axis + 1]) + far) * 1e4) / 1e4)),
          ...item.slice(3),
        ]
      })
    this.#items.push(copy(node))
  }

  #add(text: string) {
    this.#items.push(parse(text))
  }
}

/** A flag at the sheet's origin, which stands on the same sheets as a part. */
function flagBeside({ node }: SchematicSymbol, id: string) {
  const text = (name: string, content: string, up: number, more = '') =>
    `(property ${q(name)} ${q(content)} (at 0 ${-up} 0) (effects (font (size 1.27 1.27))${more}))`
  const flag =
    parse(`(symbol (lib_id ${q(id)}) (at 0 0 0) (unit 1) (exclude_from_sim no) (in_bom no) (on_board yes) (dnp no)
    (uuid "") ${text('Reference', '#FLG', 1.905, ' (hide yes)')} ${text('Value', 'PWR_FLAG', 3.81)} (pin "1" (uuid "")))`)
  return { ref: '#FLG', node: [...flag, ...children(node, 'instances')], pins: [{ x: 0, y: 0 }] }
}

/** From where a pin ends away from its part: names and flags there cover none of it. */
function wayOut(symbol: SchematicSymbol, pin: SchematicPin): [right: number, down: number] {
  const [x, y] = pointOf(pin.node, 'at')
  const turn = (num(pin.node, 'at', 3) * Math.PI) / 180
  const inside = symbolPoint(symbol.node, x + Math.cos(turn), y + Math.sin(turn))
  return [Math.round(pin.x - inside[0]), Math.round(pin.y - inside[1])]
}

function endsOf(wire: KicadList): [Point, Point] {
  const corners = cornersOf(wire)
  const [first = [0, 0], last = first] = [corners[0], corners.at(-1)]
  return [
    [first[0], first[1]],
    [last[0], last[1]],
  ]
}

const distance = ([x, y]: Point, [toX, toY]: Point) => Math.hypot(toX - x, toY - y)
