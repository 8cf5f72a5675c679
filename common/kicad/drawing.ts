import { arc, circle, curve, rect, type Point, type Polygon } from '../polygons.ts'
import { child, num, type KicadList } from './tree.ts'

/** The points of a line, a curve or a closed shape, of which the last is the first again. */
export function outlinePiece(shape: KicadList): Point[] {
  const [start, end] = [pointOf(shape, 'start'), pointOf(shape, 'end')]
  switch (String(shape[0]).replace(/^.*_/, '')) {
    case 'line':
      return [start, end]
    case 'arc':
      return arc(start, pointOf(shape, 'mid'), end)
    case 'rect':
      return [...rect(start, end), start]
    case 'circle': {
      const centre = pointOf(shape, 'center')
      return closed(circle(centre, Math.hypot(end[0] - centre[0], end[1] - centre[1])))
    }
    case 'poly':
      return closed(polyPoints(shape))
    case 'curve':
      return curve(polyPoints(shape))
    default:
      return []
  }
}

const closed = (polygon: Polygon) => [...polygon, ...polygon.slice(0, 1)]

export const pointOf = (node: KicadList, head: string): Point => [num(node, head), num(node, head, 2)]

/** The corners of a polygon, in which arcs may stand between points. */
export function polyPoints(node: KicadList): Point[] {
  return (child(node, 'pts') ?? []).flatMap((item): Point[] => {
    if (item[0] === 'xy') return [[Number(item[1] ?? 0), Number(item[2] ?? 0)]]
    if (item[0] !== 'arc') return []
    const part = item as KicadList
    return arc(pointOf(part, 'start'), pointOf(part, 'mid'), pointOf(part, 'end'))
  })
}
