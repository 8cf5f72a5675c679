import type { Box, Point } from '@orvenix/common/polygons'

/** Which part of the board is seen: where its origin lies on the canvas, in CSS pixels, and how many of them a millimetre takes. */
export interface View {
  x: number
  y: number
  scale: number
}

export interface Size {
  width: number
  height: number
}

/** What stays free around a fitted board, in pixels. */
const FIT_MARGIN = 32
/** A smaller frame counts as this large, or a single resistor would fill the canvas. */
const LEAST_FRAME = 10
const [LEAST_SCALE, LARGEST_SCALE] = [0.05, 160]
const LARGEST_WHEEL_STEP = 200
const LINE_HEIGHT = 16

/** The frame as large as it gets, in the middle. There is no limit above: the frame itself says how close one may come. */
export function fittedView({ minX, minY, maxX, maxY }: Box, { width, height }: Size): View {
  const [w, h] = [maxX - minX, maxY - minY]
  const across = (width - 2 * FIT_MARGIN) / Math.max(w, LEAST_FRAME)
  const down = (height - 2 * FIT_MARGIN) / Math.max(h, LEAST_FRAME)
  const scale = Math.max(LEAST_SCALE, Math.min(across, down))
  return { x: width / 2 - (minX + w / 2) * scale, y: height / 2 - (minY + h / 2) * scale, scale }
}

/** Larger or smaller by a factor, while what lies at a place of the canvas stays there. */
export function zoomedView(view: View, factor: number, [px, py]: Point): View {
  const scale = Math.min(LARGEST_SCALE, Math.max(LEAST_SCALE, view.scale * factor))
  const change = scale / view.scale
  return { x: px - (px - view.x) * change, y: py - (py - view.y) * change, scale }
}

/**
 * Brings what was at one place of the board to another one. The way is one of whole pixels of the screen, since then what is
 * drawn already can be taken along.
 */
export function pannedView({ x, y, scale }: View, from: Point, to: Point): View {
  const ratio = pixelRatio()
  const way = (axis: 0 | 1) => Math.round((to[axis] - from[axis]) * scale * ratio) / ratio
  return { x: x + way(0), y: y + way(1), scale }
}

/** Pixels of the screen for each one of the page; more than two aren't worth their time. */
export const pixelRatio = (): number => Math.min(window.devicePixelRatio || 1, 2)

/** How far one turn of the wheel zooms. */
export function wheelFactor({ deltaY, deltaMode }: Pick<WheelEvent, 'deltaY' | 'deltaMode'>): number {
  const turned = deltaY * (deltaMode === 1 ? LINE_HEIGHT : 1)
  return Math.exp(-Math.min(LARGEST_WHEEL_STEP, Math.max(-LARGEST_WHEEL_STEP, turned)) * 0.002)
}

export const toBoard = ({ x, y, scale }: View, [px, py]: Point): Point => [(px - x) / scale, (py - y) / scale]

export const toCanvas = ({ x, y, scale }: View, [boardX, boardY]: Point): Point => [
  x + boardX * scale,
  y + boardY * scale,
]

/** What of the board lies on the canvas. */
export function seenBox(view: View, { width, height }: Size): Box {
  const [[minX, minY], [maxX, maxY]] = [toBoard(view, [0, 0]), toBoard(view, [width, height])]
  return { minX, minY, maxX, maxY }
}
