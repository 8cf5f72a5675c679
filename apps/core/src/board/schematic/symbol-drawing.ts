import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, type Point } from '@orvenix/common/polygons'
import { colourOf, INK, type SheetDrawing } from '../ink.ts'
import { crossOut } from './cross-out.ts'
import { flag, hidden, plainText, pointOf, shapeOf, textOf, textStyle } from '../read.ts'
import { symbolPoint, type SchematicPin, type SchematicSymbol } from './schematic.ts'
import { circlePoints, flatten, line, mapPoints } from '../shapes.ts'
import { textRoom } from '../stroke-text.ts'
import { expanded, firstOf, valuesOf, type Variables } from '../text-variables.ts'
import { symbolVariables, unitLetters } from './sheet-variables.ts'
import { drawTextBox } from './text-box.ts'

/** Signs at pins are twice as large in millimetres, unless the project says otherwise. */
const SIGN = 0.635
/** How far texts stand from the line that they belong to. */
const GAP = 0.254

export function drawSymbol(drawing: SheetDrawing, symbol: SchematicSymbol, variables: Variables, signs: number = SIGN) {
  const expand = (text: string) => expanded(text, firstOf(symbolVariables(symbol), variables))
  for (const unit of symbol.drawings) {
    for (const item of unit) if (typeof item !== 'string') drawBody(drawing, item, symbol.node, expand)
  }
  for (const pin of symbol.pins) if (!pin.hidden) drawPin(drawing, pin, symbol, signs)
  for (const field of children(symbol.node, 'property')) drawField(drawing, field, symbol, variables)
  if (symbol.dnp) drawCross(drawing, symbol)
}

function drawBody(drawing: SheetDrawing, item: KicadList, symbol: KicadList, expand: (text: string) => string) {
  const place = (x: number, y: number) => symbolPoint(symbol, x, y)
  if (hidden(item)) return
  if (item[0] === 'text_box') {
    const [x, y] = pointOf(item, 'at')
    const corners: [Point, Point] = [place(x, y), place(x + num(item, 'size'), y + num(item, 'size', 2))]
    drawTextBox(drawing, item, corners, expand, { turn: num(symbol, 'at', 3), colour: INK.symbol })
    return
  }
  if (item[0] === 'text') {
    const style = textStyle(item, 1.27, drawing.pen)
    // Library symbols count the angles of texts in tenths of a degree.
    const angle = style.angle / 10
    const text = expand(plainText(item[1]))
    const { along, above } = textRoom({ ...style, text, thickness: textStyle(item, 1.27).thickness })
    const [x, y] = readable(angle) === 0 ? [style.x + along, style.y + above] : [style.x - above, style.y + along]
    const middle = place(x, y)
    drawing.write(INK.symbol, { ...style, ...centred(middle, angle + num(symbol, 'at', 3)), text })
  }
  const shape = item[0] === 'pin' || item[0] === 'text' ? undefined : shapeOf(item)
  if (!shape) return
  const placed = { ...shape, points: mapPoints(shape.points, place), filled: false }
  const fill = child(item, 'fill')
  const kind = textOf(fill, 'type')
  if (kind === 'background') drawing.fill(INK.symbolFill, { ...placed, closed: true })
  else if (kind === 'color') drawing.fill(colourOf(fill) ?? INK.symbolFill, { ...placed, closed: true })
  drawing.stroke(item, { ...placed, filled: kind === 'outline' }, { colour: INK.symbol, width: drawing.pen })
}

/** A text around a point. So KiCad sets all texts of symbols, which keep their places when a symbol is turned or mirrored. */
const centred = ([x, y]: Point, angle: number) =>
  ({ x, y, angle: readable(angle), horizontal: 'center', vertical: 'center', mirrored: false }) as const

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

function drawPin(drawing: SheetDrawing, pin: SchematicPin, symbol: SchematicSymbol, signs: number) {
  const { at, along, length } = pinFrame(pin, symbol.node)
  const shape = plainText(pin.node[2])
  const numberSize = textStyle(child(pin.node, 'number') ?? [], 1.27).height
  const outside = signs || numberSize / 2
  const inside = signs || textStyle(child(pin.node, 'name') ?? [], 1.27).height / 2 || outside
  const strokes: Point[][] = []
  /** What begins so far from the body; signs for low levels stand above a lying pin and to the left of a standing one. */
  const [endX, endY] = at(length)
  const low = (away: number, high: number): Point => {
    const [x, y] = [endX - along[0] * away, endY - along[1] * away]
    return along[0] === 0 ? [x - high, y] : [x, y - high]
  }
  let free = 0
  if (shape.startsWith('inverted')) {
    free = 2 * outside
    drawing.add(INK.symbol, { ...line(circlePoints(at(length - outside), outside), drawing.pen), closed: true })
  } else if (shape === 'edge_clock_high') {
    free = 2 * inside
    strokes.push([at(length, -inside), at(length - free), at(length, inside)])
  }
  if (/^(inverted_)?clock/.test(shape)) {
    strokes.push([at(length, -inside), at(length + 2 * inside), at(length, inside)])
  }
  if (shape === 'input_low' || shape === 'clock_low') {
    strokes.push([low(2 * outside, 0), low(2 * outside, 2 * outside), low(0, 0)])
  } else if (shape === 'output_low') strokes.push([low(0, 2 * outside), low(2 * outside, 0)])
  else if (shape === 'non_logic') {
    strokes.push([at(length - outside, -outside), at(length + outside, outside)])
    strokes.push([at(length - outside, outside), at(length + outside, -outside)])
  }
  drawing.add(INK.symbol, ...[[at(0), at(length - free)], ...strokes].map((points) => line(points, drawing.pen)))
  drawPinTexts(drawing, pin, symbol.library, { at, along, length })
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
    const text = textStyle(child(pin.node, kind) ?? [], 1.27, drawing.pen)
    drawing.write(colour, {
      ...text,
      x: place[0],
      y: place[1],
      angle,
      ...style,
      text: kind === 'name' ? pin.name : pin.number,
    })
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
  const style = textStyle(field, 1.27, drawing.pen)
  const { along, above } = textRoom({ ...style, text, thickness: textStyle(field, 1.27).thickness })
  const [originX, originY] = symbolPoint(symbol.node, 0, 0)
  const [x, y] =
    readable(style.angle) === 0 ? symbolPoint(symbol.node, along, above) : symbolPoint(symbol.node, -above, along)
  const middle: Point = [style.x + x - originX, style.y + y - originY]
  drawing.write(colourOf(child(child(field, 'effects') ?? [], 'font')) ?? INK.field, {
    ...style,
    ...centred(middle, style.angle + num(symbol.node, 'at', 3)),
    text,
  })
}

function fieldText(field: KicadList, symbol: SchematicSymbol, variables: Variables) {
  const name = plainText(field[1])
  const value = valuesOf({ Reference: () => symbol.ref, Value: () => symbol.value })(name) ?? plainText(field[2])
  const text = expanded(value, firstOf(symbolVariables(symbol), variables))
  if (!text || text === '~') return ''
  if (name === 'Reference' && symbol.units > 1) return text + unitLetters(symbol.unit)
  return flag(field, 'show_name') ? `${name}: ${text}` : text
}

function drawCross(drawing: SheetDrawing, symbol: SchematicSymbol) {
  const shapes = symbol.drawings.flatMap((unit) =>
    unit.flatMap((item) => (typeof item === 'string' || item[0] === 'pin' ? [] : (shapeOf(item)?.points ?? []))),
  )
  const body = flatten(mapPoints(shapes, (x, y) => symbolPoint(symbol.node, x, y)))
  if (body.length === 0) return
  crossOut(drawing, bounds([body]), bounds([body, symbol.pins.map(({ x, y }): Point => [x, y])]))
}
