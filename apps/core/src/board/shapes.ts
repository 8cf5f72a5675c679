import { arc, circleThrough, type Point } from '@orvenix/common/polygons'
import { worldPoint, type Pose } from '@orvenix/common/kicad/pose'

/** A point, reached in a straight line or, with four numbers, by an arc that passes the second pair. */
export type PathPoint = [x: number, y: number] | [x: number, y: number, midX: number, midY: number]

/** Something drawn in millimetres, y downwards: a line of some width, a filled outline, or both. */
export interface Shape {
  points: PathPoint[]
  closed: boolean
  filled: boolean
  /** Of the line, which has round ends; 0 for a filled outline alone. */
  width: number
  /** What a filled outline leaves open, such as a drilled hole. */
  holes?: PathPoint[][]
}

/** A shape on a layer. */
export interface Drawn extends Shape {
  layer: string
  /** Of what is drawn on copper, if the designer has given it one. */
  net?: string
}

/** In millimetres. No board or sheet reaches farther. */
const FARTHEST = 10_000

/** Whether something can lie there. Damaged files hold places that are no numbers, or that take all memory to reach. */
export const isPlace = (...coordinates: number[]): boolean => coordinates.every((value) => Math.abs(value) < FARTHEST)

export const line = (points: PathPoint[], width: number): Shape => ({ points, closed: false, filled: false, width })

/** In millimetres: KiCad makes lines without a width this wide. */
const USUAL_PEN = 0.1

/** A shape as it is made: what has neither an area nor a width is drawn with the usual pen. */
export const inked = (shape: Shape): Shape => (shape.filled || shape.width > 0 ? shape : { ...shape, width: USUAL_PEN })

export const filled = (points: PathPoint[]): Shape => ({ points, closed: true, filled: true, width: 0 })

export function circlePoints([x, y]: Point, radius: number): PathPoint[] {
  return [
    [x - radius, y],
    [x + radius, y, x, y - radius],
    [x - radius, y, x, y + radius],
  ]
}

/** A rectangle around the origin; its corners are round when they have a radius. */
export function rectPoints(width: number, height: number, radius: number): PathPoint[] {
  const [x, y] = [width / 2, height / 2]
  const r = Math.min(radius, x, y)
  if (r <= 0) {
    return [
      [-x, -y],
      [x, -y],
      [x, y],
      [-x, y],
    ]
  }
  const bend = r * (1 - Math.SQRT1_2)
  return [
    [r - x, -y],
    [x - r, -y],
    [x, r - y, x - bend, bend - y],
    [x, y - r],
    [x - r, y, x - bend, y - bend],
    [r - x, y],
    [-x, y - r, bend - x, y - bend],
    [-x, r - y],
    [r - x, -y, bend - x, bend - y],
  ]
}

export function mapPoints(points: PathPoint[], map: (x: number, y: number) => Point): PathPoint[] {
  return points.map(([x, y, midX, midY]) =>
    midX === undefined || midY === undefined ? map(x, y) : [...map(x, y), ...map(midX, midY)],
  )
}

export function placed<T extends Shape>(shape: T, at: Pose): T {
  return { ...shape, points: mapPoints(shape.points, (x, y) => worldPoint(at, x, y)) }
}

/** The same way in straight lines. Most are such ways already, some with a hundred thousand corners: these aren't copied. */
export function flatten(points: PathPoint[]): Point[] {
  if (points.every((point) => point.length === 2)) return points as Point[]
  const flat: Point[] = []
  for (const [x, y, midX, midY] of points) {
    const last = flat.at(-1)
    if (!last || midX === undefined || midY === undefined) flat.push([x, y])
    else flat.push(...arc(last, [midX, midY], [x, y]).slice(1))
  }
  return flat
}

/** The way that a shape's line takes, back to its start when it is closed. */
export function closedWay({ points, closed }: Shape): Point[] {
  const way = flatten(points)
  return closed ? [...way, ...way.slice(0, 1)] : way
}

/** What stands behind the whole number for each thousandth. */
const FRACTIONS = Array.from({ length: 1000 }, (_, thousandths) => String(thousandths / 1000).slice(1))

/** With up to three decimals. Large boards have hundreds of thousands, and JavaScript's own way takes ten times as long. */
function coordinate(value: number): string {
  const thousandths = Math.round(value * 1000)
  const size = Math.abs(thousandths)
  const whole = Math.trunc(size / 1000)
  return `${thousandths < 0 ? '-' : ''}${whole}${FRACTIONS[size - whole * 1000]}`
}

/** The way as the `d` attribute of an SVG path; empty when it leads to no real place. */
export function pathData({ points, closed }: Pick<Shape, 'points' | 'closed'>): string {
  if (!points.every((point) => isPlace(...point))) return ''
  let data = ''
  let last: Point | undefined
  for (const [x, y, midX, midY] of points) {
    const end: Point = [x, y]
    const to = `${coordinate(x)} ${coordinate(y)}`
    const mid: Point | undefined = midX === undefined || midY === undefined ? undefined : [midX, midY]
    const centre = last && mid && circleThrough(last, mid, end)
    if (!last) data = `M${to}`
    else if (!mid || !centre) data += `L${to}`
    else data += `A${arcFlags(last, mid, end, centre)} ${to}`
    last = end
  }
  return closed ? `${data}Z` : data
}

function arcFlags(start: Point, mid: Point, end: Point, centre: Point) {
  const radius = coordinate(Math.hypot(start[0] - centre[0], start[1] - centre[1]))
  const side = (point: Point) =>
    (end[0] - start[0]) * (point[1] - start[1]) - (end[1] - start[1]) * (point[0] - start[0])
  // The arc is the larger part of its circle when its middle and the centre lie on one side of the chord.
  const large = side(mid) * side(centre) > 0 ? 1 : 0
  const clockwise = side(mid) < 0 ? 1 : 0
  return `${radius} ${radius} 0 ${large} ${clockwise}`
}
