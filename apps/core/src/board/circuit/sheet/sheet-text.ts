/*
 * Turns placed blocks into the text of a KiCad schematic, either a new one or a patch of the saved
 * one. One SheetWriter goes through the blocks and collects item texts and the library symbols
 * that they use; its numbering of supplies runs on across blocks, while titles and counts start
 * anew with each. Wires are cut at their joints first, and junctions are counted on the pieces.
 * For a saved sheet, the result is parsed and matched list by list with the old tree, so that
 * patch gets the old lists wherever nothing has changed.
 */
import {
  child,
  children,
  type KicadList,
  type KicadNode,
  parse,
  patch,
  q,
  serialize,
  set,
  val,
} from '@orvenix/common/kicad/tree'
import { idOf } from '../../id-of.ts'
import { kicadText } from '../../kicad-text.ts'
import { referenceOf } from '../../pcb/scene.ts'
import { flag, textOf } from '../../read.ts'
import type { Paper } from './arrange-sheet.ts'
import { pointsDown } from '../circuit.ts'
import { type Figure, type Mark, pinEnds, type Place, type SetSymbol, type Wire } from './figure.ts'
import { HEADER, headingId } from './kept-sheet.ts'
import { type CircuitSymbol, SQUARE } from '../parts/symbol-library.ts'
import type { Box } from '../room.ts'

/**
 * Rounded to a thousandth, so that no floating-point rest gets into the text: asBefore compares
 * texts, and a stray digit would make an unchanged item look new.
 */
const mm = (squares: number) => Math.round(squares * SQUARE * 1000) / 1000
const at = ([x, y]: Place, angle = 0) => `(at ${mm(x)} ${mm(y)} ${angle})`
const FONT = '(font (size 1.27 1.27))'

export interface SheetBlock {
  /**
   * Part of the ids of what is drawn in the block, so blocks of one sheet need different titles,
   * and a new title gives new ids.
   */
  title: string
  /**
   * In squares too: x and y of the first corner, then of the opposite one.
   */
  box: Box
  /** In squares of the sheet. */
  figure: Figure
  /** What stands in a block that stays as it was drawn, in its place. */
  kept?: KicadList[]
}

export interface SheetAbout {
  title: string
  /** Undefined for that which the sheet has. */
  paper: Paper | undefined
  /**
   * The id of a new sheet, and a part of the ids made for what is drawn on it.
   */
  rootId: string
  /** The ids of the sheets on the way here, as KiCad joins them. */
  path: string
  projectName: string
  /**
   * Goes onto a new sheet only; a saved one keeps the date in its title block.
   */
  date: string
  /** The symbol of each supply. */
  powers: ReadonlyMap<string, CircuitSymbol>
  /** The sheet as it is saved now. */
  before?: { root: KicadList; text: string } | undefined
  /** What people have drawn beside our blocks. */
  others: KicadList[]
}

/** The schematic of a circuit whose blocks have their places. */
export function sheetText(blocks: SheetBlock[], about: SheetAbout): string {
  const writer = new SheetWriter(about)
  for (const block of blocks) writer.block(block)
  const { before, rootId, paper, title, date } = about
  const items = [...writer.items, ...about.others.map(serialize)].join('\n')
  // Can be read only after the blocks are through, since writing a symbol is what adds its look to
  // the map.
  const symbols = `(lib_symbols ${[...writer.symbols.values()].join('\n')})`
  if (!before) {
    return kicadText(`(kicad_sch (version 20250114) (generator "eeschema") (generator_version "9.0")
      (uuid ${q(rootId)}) (paper ${q(paper ?? 'A4')}) (title_block (title ${q(title)}) (date ${q(date)}) (rev "1"))
      ${symbols} ${items} (sheet_instances (path "/" (page "1"))) (embedded_fonts no))`)
  }
  // A copy, because set changes the list in place. In the saved tree itself, the new title would
  // look as if it had been there before, and asBefore would find nothing to change.
  const known = structuredClone(child(before.root, 'title_block'))
  if (known && textOf(known, 'title') !== title) set(known, 'title', [q(title)])
  const header = `${paper ? `(paper ${q(paper)})` : ''} ${known ? serialize(known) : ''}`
  return patch(before.text, before.root, asBefore(before.root, parse(`(kicad_sch ${header} ${symbols} ${items})`)))
}

/**
 * The lists of a new sheet in the order of the saved one. What hasn't changed is the same list, so that its text stays
 * untouched; what a sheet says of itself stays where the new one says nothing.
 */
function asBefore(before: KicadList, now: KicadList): KicadList {
  // A queue for each key: lists with the same key are paired one to one in their order, and what
  // is left over in the end is new.
  const written = new Map<string, KicadList[]>()
  for (const item of now) {
    if (typeof item === 'string') continue
    const key = keyOf(item)
    written.set(key, [...(written.get(key) ?? []), item])
  }
  const kept = before.flatMap((item): KicadNode[] => {
    if (typeof item === 'string') return [item]
    const found = written.get(keyOf(item))?.shift()
    // A drawn item that the new sheet lacks is dropped here. What people drew therefore has to
    // come in through others or a block's kept items, or it is lost.
    if (!found) return HEADER.has(String(item[0])) ? [item] : []
    if (serialize(found) === serialize(item)) return [item]
    // The library is one big list, so it is matched symbol by symbol; otherwise one new symbol
    // would replace the whole of it.
    return [item[0] === 'lib_symbols' ? asBefore(item, found) : found]
  })
  return [...kept, ...[...written.values()].flat()]
}

/** What is drawn goes by its id, a symbol of the sheet's library by its name, all else is there once. */
function keyOf(item: KicadList): string {
  const uuid = textOf(item, 'uuid')
  if (uuid) return uuid
  // Only a symbol in the library has its name right after the head; a placed one has a list there,
  // such as its lib_id.
  const isNamed = item[0] === 'symbol' && typeof item[1] === 'string'
  return isNamed ? val(item[1]) : HEADER.has(String(item[0])) ? String(item[0]) : serialize(item)
}

/** Flags are known again by their ids: KiCad numbers their references. */
export const flagId = (rootId: string, block: string, ref: string, ...name: (string | number)[]): string =>
  idOf(rootId, block, ref, ...name)

class SheetWriter {
  readonly items: string[] = []
  readonly symbols = new Map<string, string>()
  readonly #about: SheetAbout
  readonly #before: ReadonlyMap<string, KicadList>
  #title = ''
  #count = 0
  #power: number

  constructor(about: SheetAbout) {
    this.#about = about
    const root = about.before?.root ?? []
    const library = children(child(root, 'lib_symbols') ?? [], 'symbol')
    this.#before = new Map(library.map((symbol) => [val(symbol[1]), symbol]))
    // Flags and supplies share one row of numbers: if #PWR007 is the highest on the saved sheet,
    // the next is 008, whichever of the two it is for. References without # count as 0.
    const numbers = children(root, 'symbol').map((symbol) => Number(/^#\D+(\d+)$/.exec(referenceOf(symbol))?.[1] ?? 0))
    this.#power = Math.max(0, ...numbers)
    // Items that stay still need their looks in the library, which is written anew from this map.
    for (const item of about.others) this.#keepSymbol(item)
  }

  block({ title, box, figure, kept }: SheetBlock) {
    this.#title = title
    // Counting from the start in each block keeps its ids free of what other blocks hold. Within a
    // block, an item put in earlier shifts the ids of those counted after it.
    this.#count = 0
    for (const item of kept ?? []) {
      this.#keepSymbol(item)
      this.items.push(serialize(item))
    }
    for (const symbol of figure.symbols) this.#symbol(symbol)
    for (const mark of figure.marks) this.#mark(mark)
    for (const { from, to } of split(figure)) {
      const ends = [from, to].map(([x, y]) => `(xy ${mm(x)} ${mm(y)})`).join(' ')
      this.#add('wire', `(pts ${ends}) (stroke (width 0) (type default))`)
    }
    for (const [x, y] of junctions(figure)) this.#add('junction', `(at ${mm(x)} ${mm(y)}) (diameter 0) (color 0 0 0 0)`)
    // Without the count, so that the frame and the heading, whose id comes from it, stay the same
    // when the block's contents change.
    const frame = this.#id('frame')
    this.items.push(
      `(rectangle (start ${mm(box[0])} ${mm(box[1])}) (end ${mm(box[2])} ${mm(box[3])}) (stroke (width 0) (type dash)) (fill (type none)) (uuid ${q(frame)}))`,
      `(text ${q(title)} (exclude_from_sim no) ${at([box[0] + 1, box[1] + 2.7])} (effects (font (size 2 2) (bold yes)) (justify left bottom)) (uuid ${q(headingId(frame))}))`,
    )
  }

  #id(...name: (string | number)[]): string {
    return idOf(this.#about.rootId, this.#title, ...name)
  }

  #add(head: string, content: string) {
    this.items.push(`(${head} ${content} (uuid ${q(this.#id(head, ++this.#count))}))`)
  }

  #keepSymbol(item: KicadList) {
    // A lib_name comes first: with it KiCad points to the sheet's own variant of a symbol, which
    // the library lists under that name instead of the lib_id.
    const name = item[0] === 'symbol' ? textOf(item, 'lib_name') || textOf(item, 'lib_id') : ''
    const known = this.#before.get(name)
    if (known) this.symbols.set(name, serialize(known))
  }

  #instance(ref: string, unit: number) {
    const { projectName, path } = this.#about
    return `(instances (project ${q(projectName)} (path ${q(path)} (reference ${q(ref)}) (unit ${unit}))))`
  }

  #symbol({ piece: { part, symbol, unit }, at: place, turn, mirror, reference, value }: SetSymbol) {
    // One look for each name: if several are set, the last one counts.
    this.symbols.set(symbol.id, serialize(symbol.node))
    // A text turns with its part, and KiCad keeps it readable.
    const angle = turn % 180 === 90 ? 90 : 0
    const field = (key: string, text: string, where: Place, hide = false) =>
      `(property ${q(key)} ${q(text)} ${at(where, angle)} (effects ${FONT}${hide ? ' (hide yes)' : ''}))`
    const known = new Map(children(symbol.node, 'property').map((entry) => [val(entry[1]), val(entry[2])]))
    const about = { Datasheet: known.get('Datasheet') || '~', Description: known.get('Description') ?? '' }
    const isFlag = part.ref.startsWith('#')
    // A symbol that says nothing about the bill of materials is in it.
    const inBom = !child(symbol.node, 'in_bom') || flag(symbol.node, 'in_bom')
    // A part's ids leave out the block's title, so it keeps them when it moves to another block. A
    // flag's ids contain it.
    const id = (...name: (string | number)[]) =>
      isFlag ? flagId(this.#about.rootId, this.#title, part.ref, ...name) : idOf(this.#about.rootId, part.ref, ...name)
    // Only the shown reference gets a new number; the ids above still use the flag's own ref.
    const ref = isFlag ? `#FLG${String(++this.#power).padStart(3, '0')}` : part.ref
    this.items
      .push(`(symbol (lib_id ${q(symbol.id)}) ${at(place, turn)} ${mirror ? `(mirror ${mirror})` : ''} (unit ${unit.unit})
      (exclude_from_sim no) (in_bom ${inBom ? 'yes' : 'no'}) (on_board yes) (dnp no) (uuid ${q(id(unit.unit))})
      ${field('Reference', ref, reference, isFlag)} ${field('Value', part.value, value)}
      ${field('Footprint', part.footprint, place, true)}
      ${Object.entries({ ...about, ...part.fields })
        .map(([key, text]) => field(key, text, place, true))
        .join(' ')}
      ${unit.pins.map(({ number }) => `(pin ${q(number)} (uuid ${q(id('pin', number))}))`).join(' ')}
      ${this.#instance(ref, unit.unit)})`)
  }

  #mark(mark: Mark) {
    if (mark.kind === 'open') this.#add('no_connect', `(at ${mm(mark.at[0])} ${mm(mark.at[1])})`)
    else if (mark.kind === 'supply') this.#supply(mark)
    else if (mark.kind === 'global') {
      // The other way round than a plain label: with way > 0 the text starts at the place and runs
      // on to the right, instead of back over the wire.
      const [angle, side] = mark.way > 0 ? [0, 'left'] : [180, 'right']
      const content = `${q(mark.net)} (shape passive) ${at(mark.at, angle)} (effects ${FONT} (justify ${side}))`
      this.#add('global_label', content)
    } else {
      // The name stands over its wire and ends where that does.
      const [angle, side] = mark.way > 0 ? [180, 'right'] : [0, 'left']
      this.#add('label', `${q(mark.net)} ${at(mark.at, angle)} (effects ${FONT} (justify ${side} bottom))`)
    }
  }

  #supply({ net, at: place, turn, text }: Extract<Mark, { kind: 'supply' }>) {
    // There has to be a symbol for each supply net in the figure; without one, the next line
    // throws.
    const symbol = this.#about.powers.get(net) as CircuitSymbol
    this.symbols.set(symbol.id, serialize(symbol.node))
    // Libraries draw negative supplies upwards as well.
    const isDrawnDown = (symbol.units[0]?.body[1] ?? 0) < 0
    // A symbol drawn against the direction of its net gets a half turn more: 0 becomes 180, and
    // 270 becomes 90.
    const angle = isDrawnDown === pointsDown(net) ? turn : (turn + 180) % 360
    const ref = `#PWR${String(++this.#power).padStart(3, '0')}`
    const hidden = (key: string, content: string) =>
      `(property ${q(key)} ${q(content)} ${at(place)} (effects ${FONT} (hide yes)))`
    this.items
      .push(`(symbol (lib_id ${q(symbol.id)}) ${at(place, angle)} (unit 1) (exclude_from_sim no) (in_bom yes) (on_board yes) (dnp no)
      (uuid ${q(this.#id('power', ++this.#count))}) ${hidden('Reference', ref)}
      (property "Value" ${q(net)} ${at(text, turn % 180 === 90 ? 90 : 0)} (effects ${FONT})) ${hidden('Footprint', '')} ${hidden('Datasheet', '')}
      (pin "1" (uuid ${q(this.#id('power pin', this.#count))})) ${this.#instance(ref, 1)})`)
  }
}

/** Where wires, pins and marks end. */
function endsOf({ wires, symbols, marks }: Figure): Place[] {
  // Pin ends come turned and mirrored but relative to the part, so its place is added last.
  const pins = symbols.flatMap(({ piece, at: place, turn, mirror }) =>
    pinEnds(piece, turn, mirror).map(({ at: [x, y] }): Place => [x + place[0], y + place[1]]),
  )
  // Open marks are left out: they join nothing, so they must not cut a wire.
  return [
    ...wires.flatMap(({ from, to }) => [from, to]),
    ...pins,
    ...marks.flatMap((mark) => (mark.kind === 'open' ? [] : [mark.at])),
  ]
}

/** Wires in pieces from joint to joint: a pin that touches the middle of one isn't connected. */
function split(figure: Figure): Wire[] {
  const ends = endsOf(figure)
  return figure.wires.flatMap((wire) => {
    // Wires run straight across or down, so this sum is the distance from the start, in whichever
    // direction the wire goes.
    const along = ([x, y]: Place) => Math.abs(x - wire.from[0]) + Math.abs(y - wire.from[1])
    // Keyed by place, since a pin and another wire's end often share one, and a double would give
    // a piece without length. With joints at 4 and 7, a wire from 0 to 10 becomes 0 to 4, 4 to 7
    // and 7 to 10.
    const inner = new Map(ends.filter((end) => isInside(end, wire)).map((end) => [end.join(), end]))
    const places = [wire.from, ...[...inner.values()].toSorted((a, b) => along(a) - along(b)), wire.to]
    return places.slice(1).map((to, index) => ({ net: wire.net, from: places[index] as Place, to }))
  })
}

/** Where three or more wires and pins meet. */
function junctions(figure: Figure): Place[] {
  const wires = split(figure)
  const ends = new Map<string, { place: Place; count: number }>()
  // Wires are counted by their pieces already, and of the marks only supplies have a pin; a label
  // on a corner must not make a junction of it.
  const pins = endsOf({ ...figure, wires: [], marks: figure.marks.filter(({ kind }) => kind === 'supply') })
  for (const place of [...wires.flatMap(({ from, to }) => [from, to]), ...pins]) {
    const known = ends.get(place.join())
    if (known) known.count++
    else ends.set(place.join(), { place, count: 1 })
  }
  // A pin on the middle of a wire counts 3, two pieces and itself, and gets a dot; a corner counts
  // 2 and gets none. Wires that merely cross have no end there and stay apart.
  return [...ends.values()].flatMap(({ place, count }) => (count > 2 ? [place] : []))
}

/**
 * The ends themselves are not inside, so a wire is not cut where it starts or stops. A slanting
 * wire has no inside here and stays whole.
 */
const isInside = ([x, y]: Place, { from, to }: Wire) =>
  (from[0] === to[0] && x === from[0] && y > Math.min(from[1], to[1]) && y < Math.max(from[1], to[1])) ||
  (from[1] === to[1] && y === from[1] && x > Math.min(from[0], to[0]) && x < Math.max(from[0], to[0]))
