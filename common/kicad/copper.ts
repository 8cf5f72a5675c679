import { circle, edges, hull, rect, turning, type Point, type Polygon } from '../polygons.ts'
import { outlinePiece } from './drawing.ts'
import { transform, type Pose } from './pose.ts'
import { child, num, val, type KicadList } from './tree.ts'

/** An area that reaches `round` beyond its points on all sides: a round pad is a point, an oval one a line. */
export interface CopperArea {
  points: Polygon
  round: number
}

/** On which sides of the board something lies. */
export type Sides = '' | 'F' | 'B' | 'FB'

export function sidesOf(item: KicadList): Sides {
  const layers = [child(item, 'layer'), child(item, 'layers')].flatMap((list) => (list ?? []).slice(1).map(val))
  const isOn = (side: 'F' | 'B') => layers.some((layer) => [`${side}.Cu`, '*.Cu', 'F&B.Cu'].includes(layer))
  return `${isOn('F') ? 'F' : ''}${isOn('B') ? 'B' : ''}`
}

/** What a pad covers of its footprint. */
export function padAreas(pad: Pose & { shape: string; w: number; h: number; areas?: CopperArea[] }): CopperArea[] {
  if (pad.areas) return pad.areas
  const { points, round } = plainArea(pad.shape, pad.w, pad.h)
  return [{ points: transform(points, pad), round }]
}

/** What a pad covers around its own place that is as simple as its shape and size say. */
function plainArea(shape: string, width: number, height: number): CopperArea {
  const round = shape === 'circle' || shape === 'oval' ? Math.min(width, height) / 2 : 0
  const [x, y] = [width / 2 - round, height / 2 - round]
  return { points: rect([-x, -y], [x, y]), round }
}

/** What a pad of a free shape, or beside its hole, covers of its footprint; nothing for all others. */
export function specialAreas(node: KicadList, at: Pose, width: number, height: number): CopperArea[] | undefined {
  const [shape, drill] = [val(node[3]), child(node, 'drill') ?? []]
  const [dx, dy] = [num(drill, 'offset'), num(drill, 'offset', 2)]
  const isFree = shape === 'custom'
  if (!isFree && dx === 0 && dy === 0) return undefined
  const anchor = val(child(child(node, 'options') ?? [], 'anchor')?.[1])
  const drawn = (isFree && child(node, 'primitives')) || []
  const areas = drawn.flatMap((item) => (typeof item === 'string' ? [] : drawnArea(item)))
  return [plainArea(isFree ? anchor || 'circle' : shape, width, height), ...areas].map(({ points, round }) => {
    const moved = points.map(([x, y]): Point => [x + dx, y + dy])
    return { points: transform(moved, at), round }
  })
}

/** What a line or a shape covers. */
export function drawnArea(item: KicadList): CopperArea {
  const line = outlinePiece(item)
  const isClosed = line.length > 2 && line[0]!.join() === line.at(-1)!.join()
  // An open line leads back the way that it came, so that nothing lies between its ends.
  const points = isClosed ? line.slice(0, -1) : [...line, ...line.slice(1, -1).toReversed()]
  return { points, round: num(child(item, 'stroke') ?? item, 'width') / 2 }
}

/** The outlines of an area, which may overlap each other and all turn the same way. */
export function areaOutlines({ points, round }: CopperArea): Polygon[] {
  const area = turning(points)
  const outline = area < 0 ? points.toReversed() : points
  if (round <= 0) return [outline]
  const sides = edges(outline).filter(([[x, y], [endX, endY]]) => Math.hypot(endX - x, endY - y) > 1e-6)
  if (Math.abs(area) > 1e-6) return [widened(sides, round)]
  if (sides.length === 0) return [circle(points[0]!, round)]
  return sides.slice(0, Math.ceil(sides.length / 2)).map((line) => hull(line.flatMap((end) => circle(end, round))))
}

/** An outline whose corners have moved outwards until its sides lie `width` further out. */
function widened(sides: [Point, Point][], width: number): Polygon {
  const outwards = sides.map(([[x, y], [endX, endY]]): Point => {
    const length = Math.hypot(endX - x, endY - y)
    return [(endY - y) / length, (x - endX) / length]
  })
  return sides.map(([[x, y]], index) => {
    const [[ax, ay], [bx, by]] = [outwards.at(index - 1)!, outwards[index]!]
    const [dx, dy] = [ax + bx, ay + by]
    // Sharp corners are cut off where a round line would end.
    const far = (2 * width) / Math.max(dx * dx + dy * dy, 1)
    return [x + dx * far, y + dy * far]
  })
}
