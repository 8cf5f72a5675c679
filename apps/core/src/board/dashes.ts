import { type Point, wayLength } from '@orvenix/common/polygons'
import { filled, flatten, line, type PathPoint, type Shape } from './shapes.ts'

/** Lengths of lines and gaps in turn, in multiples of the line's width: as KiCad plots boards. */
const STYLES: Record<string, number[] | undefined> = {
  dash: [11, 4],
  dot: [0.2, 4],
  dash_dot: [11, 4, 0.2, 4],
  dash_dot_dot: [11, 4, 0.2, 4, 0.2, 4],
}

/** A line with more of them shows as a solid one: nobody sees them, and a hair across a board would have millions. */
const MOST_DASHES = 2000
/** The same for all lines of a drawing, as thousands of hairs would have them. */
const MOST_IN_DRAWING = 50_000

/** How many more dashes a drawing takes. */
export interface DashRoom {
  left: number
}

export const dashRoom = (): DashRoom => ({ left: MOST_IN_DRAWING })

/** The lines that make a shape when it is drawn in a style. Each of its sides begins anew. */
export function inStyle(shape: Shape, style: string, room = dashRoom()): Shape[] {
  const pattern = STYLES[style]
  if (!pattern || shape.width <= 0) return [shape]
  const { points, closed, width } = shape
  const way = closed ? [...points, ...points.slice(0, 1).map(([x, y]): PathPoint => [x, y])] : points
  const lengths = pattern.map((length) => length * width)
  const sides = way.slice(1).map((end, index) => {
    const [x, y] = way[index] as PathPoint
    return flatten([[x, y], end])
  })
  const [around, repeat] = [wayLength(sides.flat()), lengths.reduce((sum, length) => sum + length, 0)]
  const wanted = around / repeat
  if (!(wanted < Math.min(MOST_DASHES, room.left))) return [shape]
  room.left -= wanted
  const dashes = sides.flatMap((side) => dashesAlong(side, lengths).map((dash) => line(dash, width)))
  return shape.filled ? [{ ...filled(points), holes: shape.holes }, ...dashes] : dashes
}

function dashesAlong(way: Point[], lengths: number[]): Point[][] {
  const dashes: Point[][] = []
  let part = 0
  let left = lengths[0] as number
  let dash = way.slice(0, 1)
  for (let index = 1; index < way.length; index++) {
    let [[x, y], [endX, endY]] = [way[index - 1] as Point, way[index] as Point]
    let length = Math.hypot(endX - x, endY - y)
    while (length > left) {
      x += ((endX - x) * left) / length
      y += ((endY - y) * left) / length
      length -= left
      if (part % 2 === 0) dashes.push([...dash, [x, y]])
      part = (part + 1) % lengths.length
      left = lengths[part] as number
      dash = [[x, y]]
    }
    left -= length
    dash.push([endX, endY])
  }
  if (part % 2 === 0 && dash.length > 1) dashes.push(dash)
  return dashes
}
