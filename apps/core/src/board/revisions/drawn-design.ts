import { bounds, type Box, type Point } from '@orvenix/common/polygons'
import { isPlace, pathData } from '../shapes.ts'
import { placeText } from './compared-parts.ts'

/**
 * What a comparison draws of a board or a schematic: straight lines, and a box for each part. All lines lead from place to
 * place, as screens find the room of a part or a net by the numbers in them.
 */
export interface DrawnDesign {
  /** Around each part of it, in millimetres. */
  boxes: Box[]
  lines: DrawnLine[]
  parts: DrawnPart[]
  texts: DrawnText[]
}

export interface DrawnLine {
  net: string
  width: number
  /** The `d` of an SVG path. */
  data: string
  /** The same for a line that is the same in another revision. */
  key: string
}

export interface DrawnPart {
  ref: string
  box: Box
  /** The `d` of its pads or pins. */
  pads: string
}

export interface DrawnText {
  at: Point
  size: number
  text: string
}

export function drawnLine(
  points: Point[],
  { net = '', width, on }: { net?: string | undefined; width: number; on: string },
  closed = false,
): DrawnLine {
  const places = points.map(placeText)
  const isBackwards = !closed && (places[0] ?? '') > (places.at(-1) ?? '') // versions of KiCad turn arcs round
  return {
    net,
    width,
    data: pathData({ points, closed }),
    key: [on, width.toFixed(3), ...(isBackwards ? places.toReversed() : places)].join(' '),
  }
}

export const corners = ({ minX, minY, maxX, maxY }: Box): Point[] => [
  [minX, minY],
  [maxX, minY],
  [maxX, maxY],
  [minX, maxY],
]

const EMPTY: Box = { minX: 0, minY: 0, maxX: 100, maxY: 100 }

/** Around all that lie at a real place. */
export function around(boxes: Box[]): Box {
  const real = boxes.filter((box) => isPlace(...Object.values(box)))
  return real.length > 0 ? bounds(real.map(corners)) : EMPTY
}
