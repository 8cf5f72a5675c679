import { child, children, type KicadList, num, q, val } from '@orvenix/common/kicad/tree'
import { idOf } from '../../id-of.ts'
import { pointOf, textOf } from '../../read.ts'
import { referenceOf } from '../../pcb/scene.ts'
import { meet, type Place, widthOf } from './figure.ts'
import { type Pin, SQUARE } from '../parts/symbol-library.ts'
import { around, type Box } from '../room.ts'

/** A frame of ours on a saved sheet, with all that stands in it, also what people have added. */
export interface DrawnBlock {
  title: string
  /** In squares. */
  box: Box
  /** Whether it has to be larger than it is drawn, for a part that somebody has pulled out of it. */
  hasGrown: boolean
  items: KicadList[]
}

/** What is drawn on a sheet: our frames, and everything outside them. */
export interface DrawnSheet {
  blocks: DrawnBlock[]
  others: KicadList[]
}

/** What a sheet says of itself. All else is drawn on it. */
export const HEADER = new Set([
  'version',
  'generator',
  'generator_version',
  'uuid',
  'paper',
  'title_block',
  'lib_symbols',
  'sheet_instances',
  'embedded_fonts',
])

export const drawnItems = (root: KicadList): KicadList[] =>
  root.filter((item): item is KicadList => typeof item !== 'string' && !HEADER.has(String(item[0])))

/** The id by which a frame's heading is known, also after somebody has written another. */
export const headingId = (frame: string): string => idOf(frame, 'heading')

export function drawnSheet(root: KicadList): DrawnSheet {
  const texts = new Map(children(root, 'text').map((text) => [textOf(text, 'uuid'), text]))
  let others = drawnItems(root)
  const blocks = children(root, 'rectangle').flatMap((frame): DrawnBlock[] => {
    const heading = texts.get(headingId(textOf(frame, 'uuid')))
    if (!heading) return []
    others = others.filter((item) => item !== frame && item !== heading)
    const box = around([pointOf(frame, 'start'), pointOf(frame, 'end')].map(([x, y]) => [x, y, x, y]))
    return [{ title: val(heading[1]), box: box.map(inSquares) as Box, hasGrown: false, items: [] }]
  })
  const sheet = { blocks, others }
  for (const block of blocks) takeIn(sheet, block, block.box)
  takeBack(sheet, textOf(root, 'uuid'))
  return sheet
}

/** Everything that stands in this room belongs to the block. */
function takeIn(sheet: DrawnSheet, block: DrawnBlock, box: Box) {
  block.items.push(...sheet.others.filter((item) => isIn(placeInSquares(item), box)))
  sheet.others = sheet.others.filter((item) => !isIn(placeInSquares(item), box))
  block.box = box
}

/** Parts of ours that somebody has pulled out of their frames: the nearest grows, if that takes in nothing else. */
function takeBack(sheet: DrawnSheet, rootId: string) {
  const { blocks } = sheet
  const isPart = (item: KicadList) => item[0] === 'symbol' && !referenceOf(item).startsWith('#')
  const isOurs = (item: KicadList) => textOf(item, 'uuid') === idOf(rootId, referenceOf(item), num(item, 'unit'))
  const outside = sheet.others.filter(isPart)
  const pulledOut = outside.filter(isOurs)
  // Who has taken our frames away wants none around those parts.
  if (pulledOut.length > blocks.flatMap(({ items }) => items.filter(isPart)).length) return
  const strange = outside.filter((item) => !isOurs(item)).map(placeInSquares)
  for (const item of pulledOut) {
    const [x, y] = placeInSquares(item)
    const [nearest] = blocks
      .map((block) => {
        const box = around([block.box, [x - ROOM, y - ROOM, x + ROOM, y + ROOM]])
        return { block, box, growth: sizeOf(box) - sizeOf(block.box) }
      })
      .filter(({ block, box }) => !blocks.some((other) => other !== block && meet(other.box, box)))
      .filter(({ box }) => !strange.some((place) => isIn(place, box)))
      .toSorted((a, b) => a.growth - b.growth)
    if (!nearest) continue
    takeIn(sheet, nearest.block, nearest.box)
    nearest.block.hasGrown = true
  }
}

/** Around the middle of a part, for its pins and what stands at them. */
const ROOM = 8

const inSquares = (value: number) => Math.round(value / SQUARE)
const placeInSquares = (item: KicadList) => placeOf(item).map((value) => value / SQUARE) as Place
const isIn = ([x, y]: Place, box: Box) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3]
const sizeOf = ([left, top, right, bottom]: Box) => right - left + bottom - top

/** Where an item stands, in millimetres. */
export function placeOf(item: KicadList): Place {
  const first = child(item, 'pts')?.[1]
  if (Array.isArray(first)) return [Number(first[1]), Number(first[2])]
  const head = ['at', 'start', 'center'].find((name) => child(item, name)) ?? 'at'
  return [num(item, head), num(item, head, 2)]
}

const POINTS = new Set(['at', 'xy', 'start', 'mid', 'end', 'center'])

/** About the room that an item takes on the sheet, in squares. Texts may run either way. `pins` are those of its symbol. */
export function roomOf(item: KicadList, pins: Pin[] = []): Box {
  const isText = /^(?:text|.*label)$/.test(String(item[0]))
  const letters = (num(child(child(item, 'effects') ?? [], 'font') ?? [], 'size') || SQUARE) / SQUARE
  const lines = isText ? val(item[1]).split('\n') : []
  const reach = Math.max(ROOM, ...pins.flatMap(({ x, y }) => [Math.abs(x) + 2, Math.abs(y) + 2]))
  const [wide, high] =
    item[0] === 'symbol' ? [reach, reach] : [Math.max(0, ...lines.map(widthOf)) * letters, lines.length * 2 * letters]
  const places = [...item, ...(child(item, 'pts') ?? [])].flatMap((entry): Place[] =>
    typeof entry !== 'string' && POINTS.has(String(entry[0]))
      ? [[Number(entry[1]) / SQUARE, Number(entry[2]) / SQUARE]]
      : [],
  )
  const [x, y] = placeInSquares(item)
  return around([
    [x, y, x + num(item, 'size') / SQUARE, y + num(item, 'size', 2) / SQUARE],
    ...places.map(([right, down]): Box => [right - wide, down - high, right + wide, down + high]),
  ])
}

/** An item of a sheet at another place. */
export function shifted(item: KicadList, [right, down]: Place): KicadList {
  if (right === 0 && down === 0) return item
  const moved = (value: unknown, by: number) => String(Math.round((Number(value) + by * SQUARE) * 10000) / 10000)
  return item.map((entry) => {
    if (typeof entry === 'string') return entry
    if (!POINTS.has(String(entry[0]))) return shifted(entry, [right, down])
    return [entry[0] as string, moved(entry[1], right), moved(entry[2], down), ...entry.slice(3)]
  })
}

/** Gives a symbol other texts, and leaves all else as it is. */
export function withFields(symbol: KicadList, fields: Readonly<Record<string, string>>): KicadList {
  const changed = structuredClone(symbol)
  for (const [name, text] of Object.entries(fields)) {
    const known = children(changed, 'property')
    const field = known.find((entry) => val(entry[1]) === name)
    if (field && val(field[2]) !== text) field[2] = q(text)
    if (field || !text) continue
    const at: KicadList = ['at', ...(child(changed, 'at') ?? []).slice(1, 3), '0']
    const effects: KicadList = ['effects', ['font', ['size', '1.27', '1.27']], ['hide', 'yes']]
    changed.splice(changed.indexOf(known.at(-1) ?? '') + 1, 0, ['property', q(name), q(text), at, effects])
  }
  return changed
}
