import { num, child, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, rect, type Point } from '@orvenix/common/polygons'
import { colourOf, INK, type SheetDrawing } from '../ink.ts'
import { plainText, textStyle } from '../read.ts'
import { line } from '../shapes.ts'
import { wrapped } from '../stroke-text.ts'

/** A text with a border, between two corners on the sheet; `turn` is how far the symbol is turned that holds it. */
export function drawTextBox(
  drawing: SheetDrawing,
  item: KicadList,
  corners: [Point, Point],
  expand: (text: string) => string,
  { turn = 0, colour = INK.note }: { turn?: number; colour?: string } = {},
) {
  const { minX, minY, maxX, maxY } = bounds([corners])
  const border = { ...line(rect([minX, minY], [maxX, maxY]), 0), closed: true }
  const fill = colourOf(child(item, 'fill'))
  if (fill) drawing.fill(fill, border)
  if (num(child(item, 'stroke') ?? [], 'width') >= 0) drawing.stroke(item, border, { colour, width: drawing.pen })
  const style = textStyle(item, 1.27, drawing.pen)
  const upright = Math.round(style.angle + turn) % 180 !== 0
  const [left, top, right, bottom] = marginsOf(item, style.height)
  const room = upright ? maxY - minY - top - bottom : maxX - minX - left - right
  const from = { x: minX + left, y: minY + top }
  const to = { x: maxX - right, y: maxY - bottom }
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
  const along = { left: upright ? to : from, center: middle, right: upright ? from : to }[style.horizontal]
  const aside = { top: from, center: middle, bottom: to }[style.vertical]
  drawing.write(colourOf(child(child(item, 'effects') ?? [], 'font')) ?? colour, {
    ...style,
    x: (upright ? aside : along).x,
    y: (upright ? along : aside).y,
    angle: upright ? 90 : 0,
    text: wrapped(expand(plainText(item[1])), style.width, room),
  })
}

/** On the left, above, on the right and below. */
function marginsOf(item: KicadList, height: number): [number, number, number, number] {
  const usual = height * 0.75
  const margin = (index: number) => num(item, 'margins', index, usual)
  return [margin(1), margin(2), margin(3), margin(4)]
}
