import { child, type KicadList, num } from '@orvenix/common/kicad/tree'
import { idOf } from '../../id-of.ts'
import { referenceOf } from '../../pcb/scene.ts'
import { textOf } from '../../read.ts'
import { arrangeBlock, type BlockDrawing, type Stand } from './arrange-block.ts'
import { pageSize } from '../../schematic/sheet-frame.ts'
import type { SchematicSheet } from '../../schematic/schematic.ts'
import { arrangeSheet } from './arrange-sheet.ts'
import { type Circuit, type CircuitPart, mayFeed, suppliesOf } from '../circuit.ts'
import { emptyFigure, moved, type Piece, type Place, type Turn } from './figure.ts'
import { type DrawnBlock, drawnSheet, placeOf, roomOf, shifted, withFields } from './kept-sheet.ts'
import type { SavedCircuit } from '../saved-circuit.ts'
import { flagId, type SheetBlock, sheetText } from './sheet-text.ts'
import { type CircuitSymbol, SQUARE, type SymbolLibrary, type SymbolUnit } from '../parts/symbol-library.ts'
import { around, type Box } from '../room.ts'

/** Between a frame and what stands in it; its heading stands above. */
const MARGIN = { left: 2, top: 4, right: 2, bottom: 2 }

export interface DrawnBefore {
  sheet: SchematicSheet
  /** Its file. */
  text: string
  circuit: SavedCircuit
}

/**
 * Writes the schematic of a circuit. Blocks that have the same parts and nets as before stay as they are, with all that people
 * have moved or added; others are drawn anew, in their place if there is room. Nets with more than `mostWired` pins in a block
 * have their name at each.
 */
export async function drawCircuit(
  circuit: Circuit,
  library: SymbolLibrary,
  about: { projectName: string; date: string },
  before?: DrawnBefore,
  mostWired?: number,
): Promise<{ text: string; redrawn: string[]; moved: string[] }> {
  const root = before?.sheet.root
  const rootId = root ? textOf(root, 'uuid') : idOf(about.projectName, circuit.title, 'sheet')
  const now = await planOf(circuit, library, before?.circuit.foreign)
  const old = before && (await planOf(before.circuit, library, before.circuit.foreign))
  const drawn = root && drawnSheet(root)
  const known = new Map(drawn?.blocks.map((block) => [block.title, block]))

  const blocks = [...now.blocks].flatMap(([title, pieces]): PlannedBlock[] => {
    const kept = known.get(title)
    if (kept && old && isSame(title, old, now) && !before.circuit.torn.has(title))
      return [{ title, size: sizeOf(kept.box), stays: kept.box, hasGrown: kept.hasGrown, kept }]
    const shown = {
      isSupply: (net: string) => now.supplies.has(net),
      isOutside: (net: string) => now.outside.has(net),
      isGlobal: (net: string) => circuit.globals?.has(net) ?? false,
    }
    const stands = kept ? standsIn(kept, pieces, rootId) : new Map<Piece, Stand>()
    const inner = kept && insideOf(kept.box)
    let drawing = arrangeBlock(
      pieces,
      shown,
      mostWired,
      inner && stands.size > 0 ? { stands, frame: inner } : undefined,
    )
    if (stands.size > 0 && drawing.figure.crowded > 0 && !kept?.items.some(isRemark)) {
      // What nobody can read is worth less than a place.
      const anew = arrangeBlock(pieces, shown, mostWired)
      if (anew.figure.crowded < drawing.figure.crowded) {
        drawing = anew
        stands.clear()
      }
    }
    const { corner } = drawing
    const size: Place = [
      Math.ceil(Math.max(drawing.size[0], title.length * 1.6)) + MARGIN.left + MARGIN.right,
      drawing.size[1] + MARGIN.top + MARGIN.bottom,
    ]
    if (!kept) return [{ title, size, stays: undefined, hasGrown: true, drawing }]
    if (stands.size === 0) {
      const [width, height] = sizeOf(kept.box)
      const whole: Place = [Math.max(size[0], width), Math.max(size[1], height)]
      return [{ title, size: whole, stays: kept.box, hasGrown: true, drawing }]
    }
    // A frame that is large enough stays as large as it is.
    const [left, top] = [corner[0] - MARGIN.left, corner[1] - MARGIN.top]
    const frame = around([kept.box, [left, top, left + size[0], top + size[1]]])
    const inset: Place = [corner[0] - frame[0], corner[1] - frame[1]]
    const hasGrown = kept.hasGrown || frame.join() !== kept.box.join()
    return [{ title, size: sizeOf(frame), stays: frame, hasGrown, drawing, inset, added: kept.items.filter(isRemark) }]
  })
  const others = drawn?.others ?? []
  const taken = await Promise.all(
    others.map(async (item) => {
      const symbol = child(item, 'lib_id') && (await library.find(textOf(item, 'lib_name') || textOf(item, 'lib_id')))
      return roomOf(item, symbol ? symbol.units.flatMap(({ pins }) => pins) : [])
    }),
  )
  const plan = arrangeSheet(blocks, root && pageSize(root), taken)
  const values = new Map(circuit.parts.map((part) => [part.ref, part]))
  const set = blocks.map(({ title, kept, stays, drawing, inset, added = [] }, index): SheetBlock => {
    const box = plan.blocks[index]?.box as Box
    if (kept) {
      const by: Place = [box[0] - kept.box[0], box[1] - kept.box[1]]
      return { title, box, figure: emptyFigure(), kept: kept.items.map((item) => upToDate(shifted(item, by), values)) }
    }
    const { figure, size } = drawing as BlockDrawing
    const spare = (from: number, to: number, own: number) => Math.max(0, Math.floor((to - from - own) / 2))
    const by: Place = inset
      ? [box[0] + inset[0], box[1] + inset[1]]
      : [
          box[0] + MARGIN.left + spare(box[0], box[2] - MARGIN.left - MARGIN.right, size[0]),
          box[1] + MARGIN.top + spare(box[1], box[3] - MARGIN.top - MARGIN.bottom, size[1]),
        ]
    const shift: Place = stays ? [box[0] - stays[0], box[1] - stays[1]] : [0, 0]
    return { title, box, figure: moved(figure, by), kept: added.map((item) => shifted(item, shift)) }
  })
  const powers = new Map<string, CircuitSymbol>()
  for (const net of now.supplies) powers.set(net, await library.power(net))
  const text = sheetText(set, {
    title: circuit.title,
    paper: plan.paper,
    rootId,
    path: `/${before?.sheet.identity ?? rootId}`,
    ...about,
    powers,
    before: root && { root, text: before.text },
    others,
  })
  const isAway = ({ stays }: PlannedBlock, index: number) => {
    const box = plan.blocks[index]?.box
    return stays !== undefined && (box?.[0] !== stays[0] || box[1] !== stays[1])
  }
  return {
    text,
    redrawn: blocks.flatMap(({ title, kept }) => (kept || !known.has(title) ? [] : [title])),
    moved: blocks.filter(isAway).map(({ title }) => title),
  }
}

interface PlannedBlock {
  title: string
  size: Place
  /** Its frame so far, which may have to grow. */
  stays: Box | undefined
  hasGrown: boolean
  /** As it was drawn, or else drawn anew. */
  kept?: DrawnBlock
  drawing?: BlockDrawing
  /** How far from the frame's corner the drawing has to stand, so that parts keep their places. */
  inset?: Place
  /** What people have written and drawn there. */
  added?: KicadList[]
}

const insideOf = ([left, top, right, bottom]: Box): Box => [
  left + MARGIN.left,
  top + MARGIN.top,
  right - MARGIN.right,
  bottom - MARGIN.bottom,
]

const sizeOf = ([left, top, right, bottom]: Box): Place => [right - left, bottom - top]

const isRemark = (item: KicadList) =>
  ['text', 'text_box', 'image', 'table', 'rectangle', 'polyline', 'arc', 'circle'].includes(String(item[0]))

/** Where the parts of a block stand on the saved sheet. One beside the grid can't be wired there. */
function standsIn({ title, items }: DrawnBlock, pieces: Piece[], rootId: string): Map<Piece, Stand> {
  const symbols = new Map(
    items.flatMap((item): [string, KicadList][] =>
      child(item, 'lib_id')
        ? [
            [`${referenceOf(item)} ${num(item, 'unit')}`, item],
            [textOf(item, 'uuid'), item],
          ]
        : [],
    ),
  )
  return new Map(
    pieces.flatMap((piece): [Piece, Stand][] => {
      const { ref } = piece.part
      const item = symbols.get(`${ref} ${piece.unit.unit}`) ?? symbols.get(flagId(rootId, title, ref, piece.unit.unit))
      if (!item || textOf(item, 'lib_id') !== piece.symbol.id) return []
      const [x, y] = placeOf(item).map((value) => Math.round((value / SQUARE) * 100) / 100) as Place
      if (!Number.isInteger(x) || !Number.isInteger(y)) return []
      const mirror = textOf(item, 'mirror')
      const turn = ((num(item, 'at', 3) + (mirror === 'x' ? 180 : 0)) % 360) as Turn
      return [[piece, { at: [x, y], turn, mirror: mirror ? 'y' : undefined }]]
    }),
  )
}

/** A kept symbol with the texts that its part has now. */
function upToDate(item: KicadList, parts: ReadonlyMap<string, CircuitPart>): KicadList {
  const part = item[0] === 'symbol' && child(item, 'lib_id') ? parts.get(referenceOf(item)) : undefined
  return part ? withFields(item, { Value: part.value, Footprint: part.footprint, ...part.fields }) : item
}

interface Plan {
  blocks: ReadonlyMap<string, Piece[]>
  supplies: ReadonlySet<string>
  /** Nets that lead to several blocks, or to another board: that one knows them by their names. */
  outside: ReadonlySet<string>
}

/** What others are plugged in with. What a USB cable joins is known. */
const PLUG = /pin_?header|pin_?socket|JST|Molex|Hirose|FFC|FPC/i

/** What somebody else has drawn has no block, but shares nets with the others. */
async function planOf(
  circuit: Circuit,
  library: SymbolLibrary,
  foreign: ReadonlySet<string> = new Set(),
): Promise<Plan> {
  const supplies = suppliesOf(circuit)
  const pieces = (await Promise.all(circuit.parts.map(async (part) => piecesOf(part, await library.of(part))))).flat()
  const flag = await library.power('PWR_FLAG')
  const isForeign = ({ part }: Piece) => foreign.has(part.ref)
  const fedThere = new Set(pieces.filter(isForeign).flatMap(({ part }) => [...part.pins.values()]))
  const flags = unfedSupplies(pieces, supplies).flatMap((net) =>
    fedThere.has(net) ? [] : [flagFor(net, pieces, flag)],
  )
  const blocks = new Map<string, Piece[]>()
  const places = new Map<string, Set<string>>()
  for (const piece of [...pieces, ...flags]) {
    const { block, pins } = piece.part
    if (!isForeign(piece)) blocks.set(block, [...(blocks.get(block) ?? []), piece])
    for (const net of pins.values()) places.set(net, (places.get(net) ?? new Set()).add(block))
  }
  const plugged = circuit.parts.flatMap(({ footprint, pins }) => (PLUG.test(footprint) ? [...pins.values()] : []))
  const shared = [...places].flatMap(([net, own]) => (own.size > 1 ? [net] : []))
  return { blocks, supplies, outside: new Set([...shared, ...plugged]) }
}

const piecesOf = (part: CircuitPart, symbol: CircuitSymbol): Piece[] =>
  symbol.units.map((unit) => ({ part, symbol, unit }))

/** Whether what is drawn in a block still tells the truth. */
function isSame(title: string, old: Plan, now: Plan): boolean {
  const about = ({ blocks, supplies }: Plan) =>
    (blocks.get(title) ?? [])
      .map(({ part: { ref, pins }, symbol, unit }) => {
        const own = unit.pins.flatMap(({ number }) => {
          const net = pins.get(number)
          return net === undefined ? [] : [`${number}=${supplies.has(net) ? 'supply ' : ''}${net}`]
        })
        return `${ref} ${unit.unit} ${symbol.id} ${[...new Set(own)].toSorted().join(' ')}`
      })
      .toSorted()
      .join('\n')
  const nets = (now.blocks.get(title) ?? []).flatMap(({ part }) => [...part.pins.values()])
  return about(old) === about(now) && !nets.some((net) => now.outside.has(net) && !old.outside.has(net))
}

/** Nets that feed pins, and are fed in a way that pins don't tell: KiCad wants a flag there. */
function unfedSupplies(pieces: Piece[], supplies: ReadonlySet<string>): string[] {
  const [all, fed, reached] = [new Set(supplies), new Set<string>(), new Set<string>()]
  for (const { part, unit } of pieces) {
    for (const { number, name, type } of unit.pins) {
      const net = part.pins.get(number)
      if (net === undefined) continue
      if (type === 'power_in') all.add(net)
      if (type === 'power_out') fed.add(net)
      if (mayFeed(net, { ref: part.ref, value: part.value, name, type, nets: part.pins.values() })) reached.add(net)
    }
  }
  return [...all].filter((net) => !fed.has(net) && reached.has(net))
}

/** The flag stands where the supply comes in. */
function flagFor(net: string, pieces: Piece[], symbol: CircuitSymbol): Piece {
  const users = pieces.filter(({ part }) => [...part.pins.values()].includes(net))
  const entry = users.find(({ part }) => /^(?:J|P|CN|BT)\d/.test(part.ref)) ?? users[0]
  const part: CircuitPart = {
    ref: `#FLG ${net}`,
    value: 'PWR_FLAG',
    footprint: '',
    block: entry?.part.block ?? '',
    pins: new Map([['1', net]]),
    names: new Map(),
    fields: {},
  }
  return { part, symbol, unit: symbol.units[0] as SymbolUnit }
}
