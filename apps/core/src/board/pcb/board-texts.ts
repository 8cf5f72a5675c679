import { boardVersion, worldPoint } from '@orvenix/common/kicad/pose'
import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, rect, type Point } from '@orvenix/common/polygons'
import { PCB_PATH } from '@orvenix/model/project-files'
import { barcodeShapes } from '../barcodes/barcode.ts'
import { inStyle } from '../dashes.ts'
import { knockedOut } from '../knockout.ts'
import { cornersOf, flag, inLibrary, lineWidth, plainText, pointOf, textOf, textStyle } from '../read.ts'
import { filled, type Drawn, type Shape } from '../shapes.ts'
import { dimensionShapes } from './dimensions.ts'
import { textShapes, type Text, wrapped } from '../stroke-text.ts'
import { tableCells, tableLines } from '../table-lines.ts'
import {
  expanded,
  firstOf,
  quotedFields,
  quotedPins,
  rationed,
  titleVariables,
  today,
  valuesOf,
  type Variables,
} from '../text-variables.ts'
import type { BoardLayer, LayerNames } from './layers.ts'

/** A text as it shows, given what the file says, its layer and the variables of the part that it belongs to. */
export type ShownText = (text: string, layer: string, own?: Variables) => string

/** Boards since then mark a bar above a text with `~{` and `}`, older ones with a tilde at either end. */
const BRACED_BARS = 20210606

/** On a whole board, for each is drawn in lines of its own. The largest have some ten thousand. */
const MOST_LETTERS = 50_000

/**
 * What texts of a board can name: its title block, the project's variables, of which the board keeps a copy, its parts, and its
 * layers by what the designer calls them.
 */
export function shownTexts(root: KicadList, layers: readonly BoardLayer[]): ShownText {
  const named = new Map(children(root, 'property').map((entry) => [plainText(entry[1]), plainText(entry[2])]))
  const project = rationed((name) => named.get(name))
  const quoted = quotedFields((id, field) => {
    const part = children(root, 'footprint').find((footprint) => textOf(footprint, 'uuid') === id)
    return part && partVariables(part)(field)
  })
  const file = valuesOf({
    FILENAME: () => PCB_PATH,
    PROJECTNAME: () => PCB_PATH.replace(/\.\w+$/, ''),
    CURRENT_DATE: today,
  })
  const board = firstOf(project, titleVariables(root, project), quoted, file)
  const labelOf = (layer: string) => layers.find(({ name }) => name === layer)?.label ?? layer
  const version = boardVersion(root)
  let left = MOST_LETTERS
  return (text, layer, own = () => undefined) => {
    const shown = expanded(
      withBracedBars(text, version),
      firstOf(own, (name) => (name === 'LAYER' ? labelOf(layer) : undefined), board),
    )
    left -= shown.length
    return left < 0 ? '' : shown
  }
}

/** A text from a board of some version, as the newer ones write it. */
export const withBracedBars = (text: string, version: number): string =>
  version < BRACED_BARS ? text.replaceAll(/~~|~([^~ })]*)~?/g, bracedBar) : text

const bracedBar = (marked: string, barred: string | undefined) =>
  barred === undefined ? '~' : barred ? `~{${barred}}` : marked

/** What texts can quote of a footprint: its fields, and what its pads join. */
export function partVariables(footprint: KicadList): Variables {
  const fieldOf = (name: string) => {
    const field = children(footprint, 'property').find((entry) => plainText(entry[1]) === name)
    return field && plainText(field[2])
  }
  const { library, name: footprintName } = inLibrary(plainText(footprint[1]))
  const known = valuesOf({
    REFERENCE: () => fieldOf('Reference'),
    VALUE: () => fieldOf('Value'),
    LAYER: () => textOf(footprint, 'layer'),
    FOOTPRINT_LIBRARY: () => library,
    FOOTPRINT_NAME: () => footprintName,
  })
  const padAt = (number: string) => children(footprint, 'pad').find((pad) => plainText(pad[1]) === number) ?? []
  const pins = quotedPins(
    (number) => plainText(child(padAt(number), 'net')?.at(-1)),
    (number) => textOf(padAt(number), 'pinfunction'),
  )
  return firstOf(known, fieldOf, pins)
}

/** Texts, text boxes, tables and dimensions that stand directly on a board. */
export function readTexts(root: KicadList, layers: LayerNames, shown: ShownText): Drawn[] {
  const text = (item: KicadList, layer: string) => boardText(item, shown(plainText(item[1]), layer))
  const readers: Record<string, ((item: KicadList, layer: string) => Shape[]) | undefined> = {
    gr_text: text,
    gr_text_box: (item, layer) => textBox(item, shown(plainText(item[1]), layer)),
    barcode: (item, layer) => barcode(item, layer, shown),
    table: (item, layer) => table(item, (written) => shown(written, layer)),
    dimension: (item, layer) => {
      const [label] = children(item, 'gr_text')
      const written = label ? shown(plainText(label[1]), layer) : ''
      return [...dimensionShapes(item, label, written), ...(label ? boardText(label, written) : [])]
    },
  }
  return root.flatMap((item) => {
    const layer = typeof item === 'string' ? undefined : layers.get(textOf(item, 'layer'))
    if (typeof item === 'string' || !layer) return []
    return (readers[String(item[0])]?.(item, layer) ?? []).map((shape) => ({ ...shape, layer }))
  })
}

export const barcode = (item: KicadList, layer: string, shown: ShownText, own?: Variables): Shape[] =>
  barcodeShapes(item, shown(textOf(item, 'text'), layer, own), layer.startsWith('B.'))

/** The height of texts on boards that have none of their own. */
export const BOARD_TEXT = 1.524

/** A text's lines. Texts in fonts of the designer's computer bring their outlines along, which hold until the text changes. */
export function boardText(item: KicadList, text: string, place: Partial<Text> = {}): Shape[] {
  const cached = child(item, 'render_cache')
  const style = { ...textStyle(item, BOARD_TEXT), ...place, text }
  const shapes =
    cached && plainText(cached[1]) === text
      ? children(cached, 'polygon').map((polygon) => filled(cornersOf(polygon)))
      : textShapes(style)
  if (!child(item, 'layer')?.includes('knockout')) return shapes
  return knockedOut(shapes, style.angle, Math.max(style.thickness / 2, style.height / 9))
}

/** A text with its box, as it stands on the board or in its part. */
export function textBox(item: KicadList, text: string): Shape[] {
  const corners = child(item, 'start')
    ? rect(pointOf(item, 'start'), pointOf(item, 'end'))
    : cornersOf(item).map(([x, y]): Point => [x, y])
  const around = bounds([corners])
  const angle = num(item, 'angle')
  const middle = { x: (around.minX + around.maxX) / 2, y: (around.minY + around.maxY) / 2, angle }
  // As the box lies for whoever reads the text.
  const upright = corners.map(([x, y]) => worldPoint({ x: 0, y: 0, angle: -angle }, x - middle.x, y - middle.y))
  const { minX, minY, maxX, maxY } = bounds([upright])
  const style = textStyle(item, BOARD_TEXT)
  const margins = child(item, 'margins')?.slice(1).map(Number)
  const [left = 0, top = 0, right = 0, bottom = 0] = margins ?? Array<number>(4).fill(style.height * 0.75)
  // What is mirrored runs to the left from where it begins.
  const [start, end] = style.mirrored ? [maxX - right, minX + left] : [minX + left, maxX - right]
  const [x, y] = worldPoint(
    middle,
    { left: start, center: 0, right: end }[style.horizontal],
    { top: minY + top, center: 0, bottom: maxY - bottom }[style.vertical],
  )
  const lines = wrapped(text, style.width, maxX - minX - left - right)
  const shapes = textShapes({ ...style, x, y, angle, text: lines })
  if (!flag(item, 'border')) return shapes
  const border = { points: corners, closed: true, filled: false, width: lineWidth(item) }
  return [...inStyle(border, textOf(child(item, 'stroke'), 'type')), ...shapes]
}

function table(item: KicadList, shown: (text: string) => string): Shape[] {
  const cells = tableCells(item)
  const boxes = cells.map((cell) => bounds([[pointOf(cell, 'start'), pointOf(cell, 'end')]]))
  return [
    ...tableLines(item, boxes).map(({ shape, look }) => ({ ...shape, width: lineWidth(look) })),
    ...cells.flatMap((cell) => textBox(cell, shown(plainText(cell[1])))),
  ]
}
