import type { CinemaShape } from '@orvenix/model/routing'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { type CinemaRun, isRouterCopper } from './cinema-run.ts'
import { recentShapeAges } from './frame-changes.ts'

/** In the units of the recording, in which y grows upwards. */
export interface CinemaBounds {
  x1: number
  y1: number
  x2: number
  y2: number
}

/** Where the recording's points lie on the canvas. */
export interface CinemaTransform {
  scale: number
  ox: number
  oy: number
}

/** In millimetres: the camera never comes closer, and moves in steps, so that it doesn't shake. */
const LEAST_VIEW = 14
const CAMERA_STEP = 2

/** What there is to see of the run, or null when nothing has a size yet. */
export function computeBounds({ meta, statics, frames }: CinemaRun): CinemaBounds | null {
  if (meta) return meta.bounds
  const box = boxAround([statics, frames.at(-1)?.shapes ?? []])
  return box && box.x2 > box.x1 && box.y2 > box.y1 ? box : null
}

/** Centres the bounds on the canvas. */
export function computeTransform(
  { x1, y1, x2, y2 }: CinemaBounds,
  width: number,
  height: number,
  margin = 0.94,
): CinemaTransform {
  const [w, h] = [x2 - x1 || 1, y2 - y1 || 1]
  const scale = margin * Math.min(width / w, height / h)
  return { scale, ox: (width - w * scale) / 2 - x1 * scale, oy: (height + h * scale) / 2 + y1 * scale }
}

/** What two fingers have made of a picture that fills the canvas: how large it is, and where it begins, in parts of the canvas. */
export interface Enlargement {
  factor: number
  x: number
  y: number
}

export const NOT_ENLARGED: Enlargement = { factor: 1, x: 0, y: 0 }
const LARGEST_FACTOR = 16

/** The picture still covers the canvas, and what lay at one place of it lies at the other. */
export function enlarged(before: Enlargement, by: number, from: Point, to: Point): Enlargement {
  const factor = Math.min(LARGEST_FACTOR, Math.max(1, before.factor * by))
  const begin = (old: number, start: number, end: number) =>
    Math.min(0, Math.max(1 - factor, end - ((start - old) * factor) / before.factor))
  return { factor, x: begin(before.x, from.x, to.x), y: begin(before.y, from.y, to.y) }
}

export const enlargedTransform = (
  { scale, ox, oy }: CinemaTransform,
  { factor, x, y }: Enlargement,
  width: number,
  height: number,
): CinemaTransform => ({ scale: scale * factor, ox: ox * factor + x * width, oy: oy * factor + y * height })

/** The part of the board in which the router is at work. */
export function activityBounds(run: CinemaRun, cursor: number, board: CinemaBounds): CinemaBounds {
  const frame = run.frames[cursor]
  if (!frame) return board
  const ages = recentShapeAges(run, cursor)
  const copper = frame.shapes.filter((shape) => isRouterCopper(shape) && (ages.size === 0 || ages.has(shape.id)))
  const { airline } = frame.event
  const box = boxAround([copper], airline && [airline.from.x, airline.from.y, airline.to.x, airline.to.y])
  if (!box) return board

  const unitsPerMm = run.meta?.unitsPerMm ?? 1
  const sizeOf = (extent: number) => Math.max(LEAST_VIEW * unitsPerMm, 1.25 * extent)
  const [width, height] = [sizeOf(box.x2 - box.x1), sizeOf(box.y2 - box.y1)]
  if (width >= board.x2 - board.x1 && height >= board.y2 - board.y1) return board
  const step = CAMERA_STEP * unitsPerMm
  const middle = (low: number, high: number) => Math.round((low + high) / 2 / step) * step
  const [x1, x2] = placed(middle(box.x1, box.x2), width, board.x1, board.x2)
  const [y1, y2] = placed(middle(box.y1, box.y2), height, board.y1, board.y2)
  return { x1, y1, x2, y2 }
}

/** A stretch of this size around the centre, pushed into the board. */
function placed(centre: number, size: number, low: number, high: number): [number, number] {
  if (size >= high - low) return [low, high]
  const start = Math.min(Math.max(centre - size / 2, low), high - size)
  return [start, start + size]
}

function boxAround(shapes: readonly (readonly CinemaShape[])[], more: readonly number[] = []): CinemaBounds | null {
  const box = { x1: Infinity, y1: Infinity, x2: -Infinity, y2: -Infinity }
  const add = (points: readonly number[]) => {
    for (let at = 0; at + 1 < points.length; at += 2) {
      const [x, y] = [points[at]!, points[at + 1]!]
      box.x1 = Math.min(box.x1, x)
      box.y1 = Math.min(box.y1, y)
      box.x2 = Math.max(box.x2, x)
      box.y2 = Math.max(box.y2, y)
    }
  }
  for (const list of shapes) for (const { pts } of list) add(pts)
  add(more)
  return box.x1 === Infinity ? null : box
}
