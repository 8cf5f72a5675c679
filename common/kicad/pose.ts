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
 * own doesn't turn along: see `turnItems`. KiCad itself keeps six decimals.
 */
export function setPose(footprint: KicadList, pose: Pose, boardVersion: number, decimals = 4): void {
  const [x, y, angle] = [pose.x, pose.y, pose.angle].map((value) => decimal(value, decimals)) as [
    string,
    string,
    string,
  ]
  const transform = child(footprint, 'transform')
  if (transform) {
    set(transform, 'translate', [x, y])
    set(transform, 'rotate', [angle])
  } else if (boardVersion >= TRANSFORM_VERSION) {
    footprint.push(['transform', ['translate', x, y], ['rotate', angle], ['scale', '1', '1']])
    const at = child(footprint, 'at')
    if (at) footprint.splice(footprint.indexOf(at), 1)
  } else set(footprint, 'at', [x, y, angle])
}

/** Turns items of a footprint by some degrees. KiCad writes the angles of pads and texts with the footprint's own added. */
export function turnItems(footprint: KicadList, heads: ('pad' | 'property' | 'fp_text')[], degrees: number): void {
  for (const item of heads.flatMap((head) => children(footprint, head))) {
    const at = child(item, 'at')
    if (!at && item[0] !== 'pad') continue // KiCad 6 and 7 can't open a board with a place in a property that had none
    const [, x = '0', y = '0', ...rest] = at ?? []
    const angle = Number(rest[0] ?? 0)
    // Older boards write "unlocked" after the place of a text, with or without an angle before it.
    const more = Number.isNaN(angle) ? rest : rest.slice(1)
    set(item, 'at', [x, y, decimal((angle || 0) + degrees), ...more])
  }
}

/**
 * Takes along what stands in a footprint in board coordinates: the outlines and fills of its own zones, the outlines of
 * letters that KiCad keeps of texts, and barcodes.
 */
export function moveOutlines(footprint: KicadList, from: Pose, to: Pose, decimals = 4): void {
  const place = onBoard({ x: to.x, y: to.y, angle: to.angle - from.angle })
  const move = (list: KicadList) => {
    for (const item of list) if (typeof item !== 'string') move(item)
    if (!POINTS.has(String(list[0]))) return
    const moved = place(Number(list[1]) - from.x, Number(list[2]) - from.y)
    list.splice(1, 2, ...moved.map((value) => decimal(value, decimals)))
  }
  for (const zone of children(footprint, 'zone')) move(zone)
  for (const text of [...children(footprint, 'property'), ...children(footprint, 'fp_text')]) {
    for (const letters of children(text, 'render_cache')) move(letters)
  }
  for (const barcode of children(footprint, 'barcode')) {
    const [x, y] = place(num(barcode, 'at') - from.x, num(barcode, 'at', 2) - from.y)
    const angle = num(barcode, 'at', 3) + to.angle - from.angle
    set(barcode, 'at', [decimal(x, decimals), decimal(y, decimals), decimal(angle)])
  }
}

const POINTS = new Set(['xy', 'start', 'mid', 'end'])

/** The version that a board names; 0 when it names none. */
export function boardVersion(board: KicadList): number {
  return Number(val(child(board, 'version')?.[1])) || 0
}

/** A number as boards hold it, without an exponent. */
export function decimal(value: number, decimals = 4): string {
  return String(round(value, decimals))
}

/** Where a point of a footprint lies on the board. */
export function worldPoint(at: Pose, x: number, y: number): Point {
  return onBoard(at)(x, y)
}

export function transform(polygon: Polygon, at: Pose): Polygon {
  const place = onBoard(at)
  return polygon.map(([x, y]) => place(x, y))
}

function onBoard(at: Pose) {
  const angle = (-at.angle * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return (x: number, y: number): Point => [at.x + x * cos - y * sin, at.y + x * sin + y * cos]
}
