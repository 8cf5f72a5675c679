import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import type { Point } from '@orvenix/common/polygons'
import { colourOf, INK, PEN, type SheetDrawing } from '../ink.ts'
import { flag, hidden, plainText, pointOf, shapeOf, textOf, textStyle } from '../read.ts'
import { symbolPoint, symbolVariables, type SchematicPin, type SchematicSymbol } from './schematic.ts'
import { circlePoints, line, mapPoints, type PathPoint, type Shape } from '../shapes.ts'
import { textShapes, textWidth } from '../stroke-text.ts'
import { expanded, firstOf, type Variables } from '../text-variables.ts'
import { drawTextBox } from './text-box.ts'

/** How far texts stand from the line that they belong to. */
const GAP = 0.35

export function drawSymbol(drawing: SheetDrawing, symbol: SchematicSymbol, variables: Variables) {
  const expand = (text: string) => expanded(text, firstOf(symbolVariables(symbol), variables))
  for (const unit of symbol.drawings) {
    for (const item of unit) if (typeof item !== 'string') drawBody(drawing, item, symbol.node, expand)
  }
  for (const pin of symbol.pins) if (!pin.hidden) drawPin(drawing, pin, symbol)
  for (const field of children(symbol.node, 'property')) drawField(drawing, field, symbol, variables)
  if (symbol.dnp) drawCross(drawing, symbol)
}

function drawBody(drawing: SheetDrawing, item: KicadList, symbol: KicadList, expand: (text: string) => string) {
  const place = (x: number, y: number) => symbolPoint(symbol, x, y)
  if (item[0] === 'text_box') {
    const [x, y] = pointOf(item, 'at')
    const corners: [Point, Point] = [place(x, y), place(x + num(item, 'size'), y + num(item, 'size', 2))]
    drawTextBox(drawing, item, corners, expand, { turn: num(symbol, 'at', 3), colour: INK.symbol })
    return
  }
  if (item[0] === 'text') {
    const style = textStyle(item, 1.27, PEN)
    const [x, y] = place(style.x, style.y)
    // Library symbols count the angles of texts in tenths of a degree.
    const angle = readable(style.angle / 10 + num(symbol, 'at', 3))
    drawing.add(INK.symbol, ...textShapes({ ...style, x, y, angle, text: expand(plainText(item[1])) }))
  }
  const shape = item[0] === 'pin' || item[0] === 'text' ? undefined : shapeOf(item)
  if (!shape) return
  const placed = { ...shape, points: mapPoints(shape.points, place), filled: false }
  const fill = child(item, 'fill')
  const kind = textOf(fill, 'type')
  if (kind === 'background') drawing.fill(INK.symbolFill, { ...placed, closed: true })
  else if (kind === 'color') drawing.fill(colourOf(fill) ?? INK.symbolFill, { ...placed, closed: true })
  drawing.stroke(item, { ...placed, filled: kind === 'outline' }, { colour: INK.symbol, width: PEN })
}

/** Texts read from the left or from below, never upside down. */
const readable = (angle: number) => (((Math.round(angle) % 180) + 180) % 180 === 90 ? 90 : 0)

/** A pin's own directions on the sheet: `along` runs from the wire to the body. */
function pinFrame(pin: SchematicPin, symbol: KicadList) {
  const angle = (num(pin.node, 'at', 3) * Math.PI) / 180
  const [x, y] = pointOf(pin.node, 'at')
  const [aheadX, aheadY] = symbolPoint(symbol, x + Math.cos(angle), y + Math.sin(angle))
  const along: Point = [Math.round(aheadX - pin.x), Math.round(aheadY - pin.y)]
  const at = (forward: number, aside = 0): Point => [
    pin.x + along[0] * forward - along[1] * aside,
    pin.y + along[1] * forward + along[0] * aside,
  ]
  return { at, along, length: num(pin.node, 'length', 1, 2.54) }
}

function drawPin(drawing: SheetDrawing, pin: SchematicPin, { node, library }: SchematicSymbol) {
  const { at, along, length } = pinFrame(pin, node)
  const shape = plainText(pin.node[2])
  const bubble = shape.startsWith('inverted') ? 1.27 : 0
  const shapes: Shape[] = [line([at(0), at(length - bubble)], PEN)]
  if (bubble) shapes.push({ ...line(circlePoints(at(length - bubble / 2), bubble / 2), PEN), closed: true })
  if (/clock/.test(shape)) shapes.push(line([at(length, -0.635), at(length + 1.27), at(length, 0.635)], PEN))
  if (/low|edge/.test(shape)) {
    const [from, to] =
      shape === 'output_low' ? [at(length, -1.27), at(length - 1.27)] : [at(length), at(length - 1.27, -1.27)]
    shapes.push(line([from, to, at(length - 1.27)], PEN))
  }
  if (shape === 'non_logic') {
    shapes.push(
      line([at(length - 0.6, -0.6), at(length + 0.6, 0.6)], PEN),
      line([at(length - 0.6, 0.6), at(length + 0.6, -0.6)], PEN),
    )
  }
  drawing.add(INK.symbol, ...shapes)
  drawPinTexts(drawing, pin, library, { at, along, length })
}

function drawPinTexts(
  drawing: SheetDrawing,
  pin: SchematicPin,
  library: KicadList,
  frame: ReturnType<typeof pinFrame>,
) {
  const { at, along, length } = frame
  const names = child(library, 'pin_names')
  const offset = num(names ?? [], 'offset', 1, 0.508)
  const upright = along[0] === 0
  const angle = upright ? 90 : 0
  // Beside the line: above it when it lies, to its left when it stands.
  const beside = (forward: number, distance: number): Point => {
    const [x, y] = at(forward)
    return upright ? [x - distance, y] : [x, y - distance]
  }
  const write = (
    colour: string,
    kind: 'name' | 'number',
    place: Point,
    style: Partial<ReturnType<typeof textStyle>>,
  ) => {
    const text = textStyle(child(pin.node, kind) ?? [], 1.27, PEN)
    drawing.add(
      colour,
      ...textShapes({
        ...text,
        x: place[0],
        y: place[1],
        angle,
        ...style,
        text: kind === 'name' ? pin.name : pin.number,
      }),
    )
  }
  const showsName = !flag(names, 'hide') && pin.name !== '' && pin.name !== '~'
  if (showsName && offset > 0) {
    const towardsStart = upright ? along[1] > 0 : along[0] < 0
    write(INK.pinName, 'name', at(length + offset), { horizontal: towardsStart ? 'right' : 'left' })
  } else if (showsName) write(INK.pinName, 'name', beside(length / 2, GAP), { vertical: 'bottom' })
  if (!flag(child(library, 'pin_numbers'), 'hide') && pin.number !== '~') {
    const below = showsName && offset === 0
    write(INK.pinNumber, 'number', beside(length / 2, below ? -GAP : GAP), { vertical: below ? 'top' : 'bottom' })
  }
}

/**
 * A field keeps its place when its symbol is turned or mirrored, but the side on which its text stands turns along, and the
 * text stays readable. So the middle of the text is found in the symbol's frame, and the text is centred there.
 */
function drawField(drawing: SheetDrawing, field: KicadList, symbol: SchematicSymbol, variables: Variables) {
  const text = fieldText(field, symbol, variables)
  if (hidden(field) || !text) return
  const style = textStyle(field, 1.27, PEN)
  const width = textWidth(text, style.width)
  const aside = { left: width / 2, center: 0, right: -width / 2 }[style.horizontal]
  const up = { bottom: style.height / 2, center: 0, top: -style.height / 2 }[style.vertical]
  const lies = readable(style.angle) === 0
  const [originX, originY] = symbolPoint(symbol.node, 0, 0)
  const [x, y] = lies ? symbolPoint(symbol.node, aside, up) : symbolPoint(symbol.node, -up, aside)
  drawing.add(
    colourOf(child(child(field, 'effects') ?? [], 'font')) ?? INK.field,
    ...textShapes({
      ...style,
      x: style.x + x - originX,
      y: style.y + y - originY,
      angle: readable(style.angle + num(symbol.node, 'at', 3)),
      horizontal: 'center',
      vertical: 'center',
      mirrored: false,
      text,
    }),
  )
}

function fieldText(field: KicadList, symbol: SchematicSymbol, variables: Variables) {
  const name = plainText(field[1])
  const value = { Reference: symbol.ref, Value: symbol.value }[name] ?? plainText(field[2])
  const text = expanded(value, firstOf(symbolVariables(symbol), variables))
  if (!text || text === '~') return ''
  if (name === 'Reference' && symbol.units > 1) return text + unitLetters(symbol.unit)
  return flag(field, 'show_name') ? `${name}: ${text}` : text
}

/** A to Z, then AA. */
function unitLetters(unit: number): string {
  const letter = String.fromCharCode(65 + ((unit - 1) % 26))
  return unit > 26 ? unitLetters(Math.floor((unit - 1) / 26)) + letter : letter
}

/** Parts that aren't to be fitted are crossed out. */
function drawCross(drawing: SheetDrawing, symbol: SchematicSymbol) {
  const shapes = symbol.drawings.flatMap((unit) =>
    unit.flatMap((item) => (typeof item === 'string' || item[0] === 'pin' ? [] : (shapeOf(item)?.points ?? []))),
  )
  const points = mapPoints(shapes, (x, y) => symbolPoint(symbol.node, x, y))
  if (points.length === 0) return
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [left, right, top, bottom] = [
    Math.min(...xs) - 1,
    Math.max(...xs) + 1,
    Math.min(...ys) - 1,
    Math.max(...ys) + 1,
  ]
  const across = (from: PathPoint, to: PathPoint) => line([from, to], 3 * PEN)
  drawing.add(INK.excluded, across([left, top], [right, bottom]), across([left, bottom], [right, top]))
}
