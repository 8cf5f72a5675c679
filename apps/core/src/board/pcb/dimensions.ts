import { transform, worldPoint } from '@orvenix/common/kicad/pose'
import { child, num, type KicadList } from '@orvenix/common/kicad/tree'
import { circle, inside, rect, type Point, type Polygon } from '@orvenix/common/polygons'
import { cornersOf, textOf, textStyle } from '../read.ts'
import { circlePoints, line, type PathPoint, type Shape } from '../shapes.ts'
import { textRoom } from '../stroke-text.ts'

/** The lines of a dimension, which keep off its text. */
export function dimensionShapes(item: KicadList, label: KicadList | undefined, text: string): Shape[] {
  const pen = num(child(item, 'style') ?? item, 'thickness', 1, num(item, 'width', 1, 0.15))
  const [start, end] = cornersOf(item).map(([x, y]): Point => [x, y])
  // Older boards list every line.
  const frame = label && textFrame(label, text, textOf(item, 'type') === 'leader')
  const ways = start && end ? waysOf(item, start, end, frame) : writtenWays(item)
  return ways.map((points) => line(points, pen))
}

const writtenWays = (item: KicadList): PathPoint[][] =>
  item.flatMap((part) => {
    const drawn = typeof part !== 'string' && /^(feature|crossbar|arrow)/.test(String(part[0]))
    return drawn ? [cornersOf(part)] : []
  })

/** The room around a text: a little wider than it is, and lower, unless a frame is drawn around it. */
interface TextFrame {
  middle: Point
  width: number
  corners: Polygon
}

function textFrame(label: KicadList, text: string, isFramed: boolean): TextFrame {
  const style = textStyle(label, 1)
  const { length, height, along, above } = textRoom({ ...style, text })
  const [right, down] = [(length + style.width) / 2, height / 2 + style.thickness * (isFramed ? 2 : -1)]
  const corners = transform(rect([along - right, -above - down], [along + right, -above + down]), style)
  return { middle: worldPoint(style, along, -above), width: 2 * right, corners }
}

function waysOf(item: KicadList, start: Point, end: Point, text: TextFrame | undefined): PathPoint[][] {
  const style = child(item, 'style') ?? item
  const length = num(style, 'arrow_length')
  const outside = text?.corners ?? []
  switch (textOf(item, 'type')) {
    case 'center':
      return cross(start, [end[0] - start[0], end[1] - start[1]])
    case 'radial': {
      const bend = towards(end, start, -num(item, 'leader_length'))
      const lead = [...without([end, bend], outside), ...(text ? without([bend, text.middle], outside) : [])]
      return [...cross(start, [0, length]), ...lead, arrowHead(end, bend, length)]
    }
    case 'leader': {
      const from = towards(start, end, num(style, 'extension_offset'))
      const frame = num(style, 'text_frame')
      const border = text && frame === 2 ? circlePoints(text.middle, text.width / 2) : undefined
      const edge = border ? circle(text!.middle, text!.width / 2) : outside
      return [
        ...without([from, end], edge),
        ...(text ? without([end, text.middle], edge) : []),
        arrowHead(from, end, length),
        ...(frame === 1 && text ? [[...text.corners, ...text.corners.slice(0, 1)]] : []),
        ...(border ? [border] : []),
      ]
    }
    default:
      return measured(item, style, [start, end], outside)
  }
}

/** Two lines beside what is measured, and one between them with an arrow at either end. */
function measured(item: KicadList, style: KicadList, [start, end]: [Point, Point], text: Polygon): PathPoint[][] {
  const height = num(item, 'height')
  if (!height) return [[start, end]]
  const [from, to] = crossbar(item, start, end, height)
  const [gap, beyond] = [num(style, 'extension_offset'), num(style, 'extension_height')]
  const length = num(style, 'arrow_length')
  const isInward = textOf(style, 'arrow_direction') === 'inward'
  const tail = (tip: Point, other: Point) => [tip, towards(tip, other, -2 * length)]
  return [
    [towards(start, from, gap), towards(from, start, -beyond)],
    [towards(end, to, gap), towards(to, end, -beyond)],
    ...without([from, to], text),
    ...(length ? [from, to].map((tip, index) => arrowHead(tip, index ? from : to, isInward ? -length : length)) : []),
    ...(isInward ? [tail(from, to), tail(to, from)] : []),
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

const cross = ([x, y]: Point, [right, down]: Point): Point[][] => [
  [
    [x - right, y - down],
    [x + right, y + down],
  ],
  [
    [x - down, y + right],
    [x + down, y - right],
  ],
]

/** What of a line lies outside an area that is bent outwards everywhere. */
function without([from, to]: [Point, Point], area: Polygon): Point[][] {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  const at = (share: number): Point => [from[0] + dx * share, from[1] + dy * share]
  const met = area.flatMap(([x, y], index) => {
    const [nextX, nextY] = area[(index + 1) % area.length] as Point
    const [edgeX, edgeY] = [nextX - x, nextY - y]
    const turn = dx * edgeY - dy * edgeX
    const [along, across] = [
      ((x - from[0]) * edgeY - (y - from[1]) * edgeX) / turn,
      ((x - from[0]) * dy - (y - from[1]) * dx) / turn,
    ]
    return along > 0 && along < 1 && across >= 0 && across <= 1 ? [along] : []
  })
  const stops = [0, ...met.toSorted((a, b) => a - b), 1]
  return stops.slice(1).flatMap((stop, index) => {
    const before = stops[index] as number
    return area.length > 0 && inside(at((before + stop) / 2), area) ? [] : [[at(before), at(stop)]]
  })
}

/** The place that lies so far from one point on the way to another. */
function towards([x, y]: Point, [toX, toY]: Point, distance: number): Point {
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
