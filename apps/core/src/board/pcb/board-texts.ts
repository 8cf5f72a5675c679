import { boardVersion, worldPoint } from '@orvenix/common/kicad/pose'
import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, rect, type Point } from '@orvenix/common/polygons'
import { PCB_PATH } from '@orvenix/model/project-files'
import { knockedOut } from '../knockout.ts'
import { cornersOf, flag, lineWidth, plainText, pointOf, textOf, textStyle } from '../read.ts'
import { filled, line, type Drawn, type PathPoint, type Shape } from '../shapes.ts'
import { textShapes, type Text, wrapped } from '../stroke-text.ts'
import { expanded, firstOf, quotedFields, titleVariables, today, type Variables } from '../text-variables.ts'
import type { BoardLayer, LayerNames } from './scene.ts'

/** A text as it shows, given what the file says, its layer and the variables of the part that it belongs to. */
export type ShownText = (text: string, layer: string, own?: Variables) => string

/** Boards since then mark a bar above a text with `~{` and `}`, older ones with a tilde at either end. */
const BRACED_BARS = 20210606

/**
 * What texts of a board can name: its title block, the project's variables, of which the board keeps a copy, its parts, and its
 * layers by what the designer calls them.
 */
export function shownTexts(root: KicadList, layers: readonly BoardLayer[]): ShownText {
  const named = new Map(children(root, 'property').map((entry) => [plainText(entry[1]), plainText(entry[2])]))
  const project: Variables = (name) => named.get(name)
  const quoted = quotedFields((id, field) => {
    const part = children(root, 'footprint').find((footprint) => textOf(footprint, 'uuid') === id)
    return part && partVariables(part)(field)
  })
  const file: Record<string, (() => string) | undefined> = {
    FILENAME: () => PCB_PATH,
    PROJECTNAME: () => PCB_PATH.replace(/\.\w+$/, ''),
    CURRENT_DATE: today,
  }
  const board = firstOf(project, titleVariables(root, project), quoted, (name) => file[name]?.())
  const labelOf = (layer: string) => layers.find(({ name }) => name === layer)?.label ?? layer
  const hasOldBars = boardVersion(root) < BRACED_BARS
  return (text, layer, own = () => undefined) => {
    const written = hasOldBars ? text.replaceAll(/~~|~([^~ })]*)~?/g, bracedBar) : text
    return expanded(
      written,
      firstOf(own, (name) => (name === 'LAYER' ? labelOf(layer) : undefined), board),
    )
  }
}

const bracedBar = (marked: string, barred: string | undefined) =>
  barred === undefined ? '~' : barred ? `~{${barred}}` : marked

/** What texts can quote of a footprint: its fields, and what its pads join. */
export function partVariables(footprint: KicadList): Variables {
  const fieldOf = (name: string) => {
    const field = children(footprint, 'property').find((entry) => plainText(entry[1]) === name)
    return field && plainText(field[2])
  }
  const [, library = '', footprintName] = /^(?:([^:]*):)?(.*)$/s.exec(plainText(footprint[1])) ?? []
  const known: Record<string, (() => string | undefined) | undefined> = {
    REFERENCE: () => fieldOf('Reference'),
    VALUE: () => fieldOf('Value'),
    LAYER: () => textOf(footprint, 'layer'),
    FOOTPRINT_LIBRARY: () => library,
    FOOTPRINT_NAME: () => footprintName,
  }
  return (name) => known[name]?.() ?? fieldOf(name) ?? padVariable(footprint, name)
}

/** `${NET_NAME(3)}` is the net at pad 3. */
function padVariable(footprint: KicadList, name: string): string | undefined {
  const [, asked, number] = /^(NET_NAME|SHORT_NET_NAME|PIN_NAME)\((.+)\)$/.exec(name) ?? []
  if (asked === undefined) return undefined
  const pad = children(footprint, 'pad').find((entry) => plainText(entry[1]) === number)
  if (asked === 'PIN_NAME') return textOf(pad, 'pinfunction')
  const net = plainText(child(pad ?? [], 'net')?.at(-1))
  return asked === 'NET_NAME' ? net : net.slice(net.lastIndexOf('/') + 1)
}

/** Texts, text boxes, tables and dimensions that stand directly on a board. */
export function readTexts(root: KicadList, layers: LayerNames, shown: ShownText): Drawn[] {
  const text = (item: KicadList, layer: string) => boardText(item, shown(plainText(item[1]), layer))
  const readers: Record<string, ((item: KicadList, layer: string) => Shape[]) | undefined> = {
    gr_text: text,
    gr_text_box: (item, layer) => textBox(item, shown(plainText(item[1]), layer)),
    table: (item, layer) => table(item, (written) => shown(written, layer)),
    dimension: (item, layer) => [
      ...dimensionLines(item).map((points) => line(points, dimensionPen(item))),
      ...children(item, 'gr_text').flatMap((label) => text(label, layer)),
    ],
  }
  return root.flatMap((item) => {
    const layer = typeof item === 'string' ? undefined : layers.get(textOf(item, 'layer'))
    if (typeof item === 'string' || !layer) return []
    return (readers[String(item[0])]?.(item, layer) ?? []).map((shape) => ({ ...shape, layer }))
  })
}

/** The height of texts on boards that have none of their own. */
export const BOARD_TEXT = 1.524

/** A text's lines. Texts in fonts of the designer's computer bring their outlines along. */
export function boardText(item: KicadList, text: string, place: Partial<Text> = {}): Shape[] {
  const cached = child(item, 'render_cache')
  const style = { ...textStyle(item, BOARD_TEXT), ...place, text }
  const shapes = cached ? children(cached, 'polygon').map((polygon) => filled(cornersOf(polygon))) : textShapes(style)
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
  return [{ points: corners, closed: true, filled: false, width: lineWidth(item) }, ...shapes]
}

function table(item: KicadList, shown: (text: string) => string): Shape[] {
  // Cells that another one covers have no size of their own.
  const cells = children(child(item, 'cells') ?? [], 'table_cell').filter((cell) => num(cell, 'span') > 0)
  const [border, separators] = [child(item, 'border'), child(item, 'separators')]
  const { minX, minY, maxX, maxY } = bounds([cells.flatMap((cell) => [pointOf(cell, 'start'), pointOf(cell, 'end')])])
  const lines = cells.flatMap((cell): Shape[] => {
    const [[left, top], [right, bottom]] = [pointOf(cell, 'start'), pointOf(cell, 'end')]
    const isHeader = top === minY && flag(border, 'header')
    const below = isHeader ? border : flag(separators, 'rows') ? separators : undefined
    return [
      ...(right < maxX && separators && flag(separators, 'cols')
        ? [
            line(
              [
                [right, top],
                [right, bottom],
              ],
              lineWidth(separators),
            ),
          ]
        : []),
      ...(bottom < maxY && below
        ? [
            line(
              [
                [left, bottom],
                [right, bottom],
              ],
              lineWidth(below),
            ),
          ]
        : []),
    ]
  })
  const frame = { points: rect([minX, minY], [maxX, maxY]), closed: true, filled: false }
  return [
    ...(border && flag(border, 'external') ? [{ ...frame, width: lineWidth(border) }] : []),
    ...lines,
    ...cells.flatMap((cell) => textBox(cell, shown(plainText(cell[1])))),
  ]
}

const dimensionPen = (item: KicadList) => num(child(item, 'style') ?? item, 'thickness', 1, num(item, 'width', 1, 0.15))

function dimensionLines(item: KicadList): PathPoint[][] {
  const [start, end] = cornersOf(item)
  if (!start || !end) {
    // Older boards list every line.
    return item.flatMap((part) => {
      const drawn = typeof part !== 'string' && /^(feature|crossbar|arrow)/.test(String(part[0]))
      return drawn ? [cornersOf(part)] : []
    })
  }
  const height = num(item, 'height')
  if (!height) return [[start, end]]
  const [from, to] = crossbar(item, [start[0], start[1]], [end[0], end[1]], height)
  const style = child(item, 'style') ?? item
  const [gap, beyond] = [num(style, 'extension_offset'), num(style, 'extension_height')]
  const arrow = num(style, 'arrow_length') * (textOf(style, 'arrow_direction') === 'inward' ? -1 : 1)
  return [
    [towards(start, from, gap), towards(from, start, -beyond)],
    [towards(end, to, gap), towards(to, end, -beyond)],
    [from, to],
    ...(arrow ? [arrowHead(from, to, arrow), arrowHead(to, from, arrow)] : []),
  ]
}

/** The line that carries the number, beside what is measured. */
function crossbar(item: KicadList, start: Point, end: Point, height: number): [Point, Point] {
  if (textOf(item, 'type') === 'orthogonal') {
    if (num(item, 'orientation'))
      return [
        [start[0] + height, start[1]],
        [start[0] + height, end[1]],
      ]
    return [
      [start[0], start[1] + height],
      [end[0], start[1] + height],
    ]
  }
  const along = Math.atan2(end[1] - start[1], end[0] - start[0])
  const [dx, dy] = [-Math.sin(along) * height, Math.cos(along) * height]
  return [
    [start[0] + dx, start[1] + dy],
    [end[0] + dx, end[1] + dy],
  ]
}

/** The place that lies so far from one point on the way to another. */
function towards([x, y]: PathPoint, [toX, toY]: PathPoint, distance: number): Point {
  const share = distance / (Math.hypot(toX - x, toY - y) || 1)
  return [x + (toX - x) * share, y + (toY - y) * share]
}

/** Half the opening of an arrow's head. */
const ARROW = (27.5 * Math.PI) / 180

function arrowHead(tip: Point, along: Point, length: number): Point[] {
  const angle = Math.atan2(along[1] - tip[1], along[0] - tip[0])
  const side = (turn: number): Point => [
    tip[0] + length * Math.cos(angle + turn),
    tip[1] + length * Math.sin(angle + turn),
  ]
  return [side(ARROW), tip, side(-ARROW)]
}
