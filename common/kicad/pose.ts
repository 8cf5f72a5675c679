import type { Point, Polygon } from '../polygons.ts'
import { child, children, num, round, set, val, type KicadList } from './tree.ts'

/** Where a footprint stands: board millimetres, y downwards, and degrees that count counter-clockwise on the screen. */
export interface Pose {
  x: number
  y: number
  angle: number
}

/** Boards from this version on write a footprint's pose as a `transform` list. */
const TRANSFORM_VERSION = 20260901

export function pose(footprint: KicadList): Pose {
  const transform = child(footprint, 'transform')
  if (!transform) return { x: num(footprint, 'at'), y: num(footprint, 'at', 2), angle: num(footprint, 'at', 3) }
  return { x: num(transform, 'translate'), y: num(transform, 'translate', 2), angle: num(transform, 'rotate') }
}

/**
 * Moves a footprint, in the form that it has or that its board's version asks for. What stands in it with an angle of its
 * own doesn't turn along: see `turnItems`.
 */
export function setPose(footprint: KicadList, { x, y, angle }: Pose, boardVersion: number): void {
  const translate = [decimal(x), decimal(y)]
  const transform = child(footprint, 'transform')
  if (transform) {
    set(transform, 'translate', translate)
    set(transform, 'rotate', [decimal(angle)])
  } else if (boardVersion >= TRANSFORM_VERSION) {
    footprint.push(['transform', ['translate', ...translate], ['rotate', decimal(angle)], ['scale', '1', '1']])
    const at = child(footprint, 'at')
    if (at) footprint.splice(footprint.indexOf(at), 1)
  } else set(footprint, 'at', [...translate, decimal(angle)])
}

/** Turns items of a footprint by some degrees. KiCad writes the angles of pads and texts with the footprint's own added. */
export function turnItems(footprint: KicadList, heads: ('pad' | 'property' | 'fp_text')[], degrees: number): void {
  for (const item of heads.flatMap((head) => children(footprint, head))) {
    const at = child(item, 'at')
    set(item, 'at', [at?.[1] ?? '0', at?.[2] ?? '0', decimal(num(item, 'at', 3) + degrees)])
  }
}

/** The version that a board names; 0 when it names none. */
export function boardVersion(board: KicadList): number {
  return Number(val(child(board, 'version')?.[1])) || 0
}

/** A number as boards hold it: at most four decimals, no exponent. */
export function decimal(value: number): string {
  return String(round(value))
}

/** Where a point of a footprint lies on the board. */
export function worldPoint(at: Pose, x: number, y: number): Point {
  const angle = (-at.angle * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return [at.x + x * cos - y * sin, at.y + x * sin + y * cos]
}

export function transform(polygon: Polygon, at: Pose): Polygon {
  const angle = (-at.angle * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return polygon.map(([x, y]) => [at.x + x * cos - y * sin, at.y + x * sin + y * cos])
}
