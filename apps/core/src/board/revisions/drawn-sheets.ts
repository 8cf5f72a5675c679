import { children, type KicadList, num } from '@orvenix/common/kicad/tree'
import { bounds, type Box, type Point, rect } from '@orvenix/common/polygons'
import { plainText, pointOf, shapeOf } from '../read.ts'
import { netAt } from '../schematic/schematic-nets.ts'
import {
  type Schematic,
  type SchematicPin,
  type SchematicSheet,
  type SchematicSymbol,
  sheetFields,
  symbolPoint,
} from '../schematic/schematic.ts'
import { segmentsOf } from '../schematic/sheet-joints.ts'
import { flatten, isPlace, mapPoints, pathData } from '../shapes.ts'
import {
  around,
  corners,
  type DrawnDesign,
  type DrawnLine,
  drawnLine,
  type DrawnPart,
  type DrawnText,
} from './drawn-design.ts'
import { both, type Pair } from './pair.ts'

const [WIRE, FRAME, PIN] = [0.2, 0.3, 0.1]
const TEXT = 1.5
/** Between two sheets. */
const GAP = 12
const LABELS = ['label', 'global_label', 'hierarchical_label']

/** What a comparison draws of a schematic: all its sheets, with boxes for symbols. */
export function drawnSchematics(schematics: Pair<Schematic>): Pair<DrawnDesign> {
  const places = sheetPlaces([...schematics.newer.sheets, ...schematics.older.sheets])
  return both(schematics, (schematic) => drawnSheets(schematic, places))
}

/** A sheet beside the others. */
interface SheetPlace {
  frame: Box
  /** From a place on the sheet to one in the drawing. */
  shift: Point
}

/** In rows, by the names of the sheets: each has the same place in both revisions. */
function sheetPlaces(sheets: SchematicSheet[]): ReadonlyMap<string, SheetPlace> {
  const rooms = new Map<string, Box>()
  for (const sheet of sheets) {
    const known = rooms.get(sheet.hierarchyPath)
    rooms.set(sheet.hierarchyPath, around([sheetRoom(sheet), ...(known ? [known] : [])]))
  }
  const sizes = [...rooms.values()].map(({ minX, minY, maxX, maxY }) => [maxX - minX + GAP, maxY - minY + GAP] as const)
  const area = sizes.reduce((sum, [width, height]) => sum + width * height, 0)
  const longest = Math.max(1.5 * Math.sqrt(area), ...sizes.map(([width]) => width))
  let [x, y, next] = [0, 0, 0]
  return new Map(
    [...rooms].map(([path, { minX, minY, maxX, maxY }]) => {
      const [width, height] = [maxX - minX, maxY - minY]
      if (x > 0 && x + width > longest) [x, y] = [0, next]
      const frame = { minX: x, minY: y, maxX: x + width, maxY: y + height }
      x += width + GAP
      next = Math.max(next, y + height + GAP)
      return [path, { frame, shift: [frame.minX - minX, frame.minY - minY] }]
    }),
  )
}

/** Most of the paper is empty. */
function sheetRoom({ root, symbols }: SchematicSheet): Box {
  const places = [
    ...segmentsOf(root).flat(),
    ...symbols.flatMap(({ x, y, pins }): Point[] => [[x, y], ...pins.map((pin): Point => [pin.x, pin.y])]),
    ...LABELS.flatMap((kind) => children(root, kind)).map((label) => pointOf(label, 'at')),
    ...children(root, 'sheet').flatMap(sheetOutline),
  ].filter((place) => isPlace(...place))
  const { minX, minY, maxX, maxY } = around(places.length > 0 ? [bounds([places])] : [])
  return { minX: minX - GAP, minY: minY - GAP, maxX: maxX + GAP, maxY: maxY + GAP }
}

function sheetOutline(sheet: KicadList): Point[] {
  const [[x, y], [width, height]] = [pointOf(sheet, 'at'), pointOf(sheet, 'size')]
  return rect([x, y], [x + width, y + height])
}

function drawnSheets(schematic: Schematic, places: ReadonlyMap<string, SheetPlace>): DrawnDesign {
  const [lines, parts, texts]: [DrawnLine[], DrawnPart[], DrawnText[]] = [[], [], []]
  for (const sheet of schematic.sheets) {
    const on = sheet.hierarchyPath
    const { frame, shift } = places.get(on) as SheetPlace
    const at = ([x, y]: Point): Point => [x + shift[0], y + shift[1]]
    lines.push(drawnLine(corners(frame), { width: FRAME, on }, true))
    texts.push({ at: [frame.minX, frame.minY - TEXT], size: 2 * TEXT, text: `${sheet.pageNumber} ${sheet.name}` })
    for (const [from, to] of segmentsOf(sheet.root)) {
      lines.push(drawnLine([at(from), at(to)], { net: netAt(schematic, sheet, from), width: WIRE, on }))
    }
    for (const below of children(sheet.root, 'sheet')) {
      lines.push(drawnLine(sheetOutline(below).map(at), { width: FRAME, on }, true))
      texts.push({ at: at(pointOf(below, 'at')), size: TEXT, text: sheetFields(below).name })
    }
    for (const label of LABELS.flatMap((kind) => children(sheet.root, kind))) {
      texts.push({ at: at(pointOf(label, 'at')), size: TEXT, text: plainText(label[1]) })
    }
    for (const symbol of sheet.symbols) {
      if (symbol.power || symbol.ref === '')
        texts.push({ at: at([symbol.x, symbol.y]), size: TEXT, text: symbol.value })
      else parts.push(drawnSymbol(symbol, at))
    }
  }
  const boxes = [...places.values()].map(({ frame }) => ({ ...frame, minY: frame.minY - 4 * TEXT }))
  return { boxes, lines, parts, texts }
}

function drawnSymbol({ ref, x, y, drawings, node, pins }: SchematicSymbol, at: (place: Point) => Point): DrawnPart {
  const shapes = drawings.flat().flatMap((item) => (isShape(item) ? (shapeOf(item) ?? []) : []))
  const body = shapes.flatMap(({ points }) => flatten(mapPoints(points, (right, up) => symbolPoint(node, right, up))))
  const ends = pins.map((pin): Point => [pin.x, pin.y])
  const places = [body, ends].find((known) => known.length > 0) ?? [[x, y]]
  return {
    ref,
    box: bounds([places.map(at)]),
    pads: pins.map((pin) => pathData({ points: pinBar(pin, node).map(at), closed: true })).join(''),
  }
}

const isShape = (item: KicadList[number]): item is KicadList =>
  typeof item !== 'string' && item[0] !== 'pin' && item[0] !== 'text'

/** From where wires meet a pin to the symbol's body. */
function pinBar(pin: SchematicPin, symbol: KicadList): Point[] {
  const [[right, up], length] = [pointOf(pin.node, 'at'), num(pin.node, 'length')]
  const angle = (num(pin.node, 'at', 3) * Math.PI) / 180
  const inside = symbolPoint(symbol, right + length * Math.cos(angle), up + length * Math.sin(angle))
  const { minX, minY, maxX, maxY } = bounds([[[pin.x, pin.y], inside]])
  return corners({ minX: minX - PIN, minY: minY - PIN, maxX: maxX + PIN, maxY: maxY + PIN })
}
