/*
 * Describes the edge of a board as a rectangle, a rounded rectangle or a circle, and fits marks to
 * it. chordAt gives the width at one height, bandInterval narrows two of these to what a mark of
 * some thickness can use, and clipToOutline shortens or drops marks by that. Drawing the edge goes
 * the other way: points along the shape are joined to a closed chain. A circle has the shorter
 * side as its diameter and sits in the middle of the board.
 */
import type { ArtCircle, ArtLine, ArtPrimitive, ArtRect } from './artwork.ts'
import type { Point } from '@orvenix/common/polygons'
import type { ResolvedArtOptions } from './options.ts'

/** The edge of a board: within its width and height. */
type Board = Pick<ResolvedArtOptions, 'outline' | 'widthMm' | 'heightMm'>
type Interval = [left: number, right: number]

/**
 * Slack for rounding errors, so that a point computed to lie on the edge still counts as on the
 * board.
 */
const TINY = 1e-9
const LINE_MM = 0.15
const CIRCLE_STEPS = 72
const CORNER_STEPS = 8

const shorterSide = ({ widthMm, heightMm }: Board) => Math.min(widthMm, heightMm)
export function cornerRadius(board: Board): number {
  const share = board.outline === 'circle' ? 0.5 : board.outline === 'rounded' ? 0.08 : 0
  return share * shorterSide(board)
}

export function pointInOutline(x: number, y: number, board: Board): boolean {
  const { outline, widthMm, heightMm } = board
  if (outline === 'circle') {
    return (x - widthMm / 2) ** 2 + (y - heightMm / 2) ** 2 <= (shorterSide(board) / 2) ** 2 + TINY
  }
  return roundedContains(x, y, widthMm, heightMm, cornerRadius(board))
}

function roundedContains(x: number, y: number, width: number, height: number, radius: number): boolean {
  if (x < 0 || y < 0 || x > width || y > height) return false
  // The distance to the nearest point of the inner rectangle, which is smaller by the radius on
  // each side. If either part is 0, the point lies beside a straight edge and not in a corner.
  // With radius 4, the point (1, 1) is measured from (4, 4): 9 + 9 is more than 16, so it is
  // outside.
  const dx = x - Math.min(Math.max(x, radius), width - radius)
  const dy = y - Math.min(Math.max(y, radius), height - radius)
  return dx === 0 || dy === 0 || dx ** 2 + dy ** 2 <= radius ** 2 + TINY
}

/** From where to where the board reaches at this height. */
export function chordAt(y: number, board: Board): Interval | null {
  const { outline, widthMm, heightMm } = board
  if (y < -TINY || y > heightMm + TINY) return null
  if (outline === 'circle') {
    const [radius, dy] = [shorterSide(board) / 2, y - heightMm / 2]
    if (Math.abs(dy) > radius) return null
    const half = Math.sqrt(radius ** 2 - dy ** 2)
    return [widthMm / 2 - half, widthMm / 2 + half]
  }
  if (outline === 'rounded') {
    const radius = cornerRadius(board)
    // How far y reaches into the rows of the upper or lower corners; 0 between them, where the
    // sides are straight.
    const depth = Math.max(0, radius - y, y - (heightMm - radius))
    // At a y just beyond the edge, within the slack, depth exceeds the radius; the inner maximum
    // keeps the root from becoming NaN.
    const inset = radius - Math.sqrt(Math.max(0, radius ** 2 - depth ** 2))
    return [inset, widthMm - inset]
  }
  return [0, widthMm]
}

/** From where to where everything between two heights lies on the board. Its shapes are convex, so the ends decide. */
export function bandInterval(top: number, bottom: number, board: Board): Interval | null {
  const [upper, lower] = [chordAt(top, board), chordAt(bottom, board)]
  if (!upper || !lower) return null
  const [left, right] = [Math.max(upper[0], lower[0]), Math.min(upper[1], lower[1])]
  // Two ends that merely meet leave no width, so a band that touches the top of a circle yields
  // null.
  return right > left ? [left, right] : null
}

/** Marks that reach over a curved edge are shortened, or left out. */
export function clipToOutline(
  primitives: readonly ArtPrimitive[],
  board: Board & Pick<ResolvedArtOptions, 'minFeatureMm'>,
): ArtPrimitive[] {
  // Nothing is checked here, so a mark that reaches over a straight edge stays as it is.
  if (board.outline === 'rectangle') return [...primitives]
  return primitives.flatMap((mark) => clipped(mark, board) ?? [])
}

function clipped(mark: ArtPrimitive, board: Board & Pick<ResolvedArtOptions, 'minFeatureMm'>): ArtPrimitive | null {
  if (mark.kind === 'circle') {
    const radius = mark.d / 2
    const band = bandInterval(mark.y - radius, mark.y + radius, board)
    // The dot's enclosing square has to fit, which is stricter than the dot itself: on a round
    // board of 50 mm a dot of 35 mm stays, but one of 50 mm goes.
    return band && mark.x - radius >= band[0] && mark.x + radius <= band[1] ? mark : null
  }
  if (mark.kind === 'rect') {
    const band = bandInterval(mark.y, mark.y + mark.h, board)
    if (!band) return null
    const x = Math.max(mark.x, band[0])
    // Negative when the mark lies wholly beside the band, and then dropped by the same comparison
    // that drops slivers.
    const w = Math.min(mark.x + mark.w, band[1]) - x
    return w >= board.minFeatureMm ? { ...mark, x, w } : null
  }
  // A slanting line is kept whole or left out. As the board is convex, two ends on it mean that
  // the centre line between them is on it too.
  if (Math.abs(mark.y1 - mark.y2) >= TINY) {
    return pointInOutline(mark.x1, mark.y1, board) && pointInOutline(mark.x2, mark.y2, board) ? mark : null
  }
  const half = mark.w / 2
  const band = bandInterval(mark.y1 - half, mark.y1 + half, board)
  if (!band) return null
  // The round ends reach half a width further than the end points, so the band shrinks by that
  // much. At y 2 with w 2, the band of a 50 mm circle is 18 to 32, and a line from 60 to 10
  // becomes 19 to 31, now running from left to right.
  const x1 = Math.max(Math.min(mark.x1, mark.x2), band[0] + half)
  const x2 = Math.min(Math.max(mark.x1, mark.x2), band[1] - half)
  return x2 - x1 >= board.minFeatureMm ? { ...mark, x1, x2 } : null
}

/** The edge of the board as a closed chain of lines, clockwise. */
export function outlinePrimitives(board: Board, width = LINE_MM): ArtLine[] {
  const { outline, widthMm, heightMm } = board
  if (outline === 'circle') return circlePolyline(widthMm / 2, heightMm / 2, shorterSide(board) / 2, width)
  if (outline === 'rounded') return roundedRectPolyline(widthMm, heightMm, cornerRadius(board), width)
  const corners: Point[] = [
    [0, 0],
    [widthMm, 0],
    [widthMm, heightMm],
    [0, heightMm],
  ]
  return closedChain(corners, width)
}

/** From the rightmost point. */
function circlePolyline(x: number, y: number, radius: number, width: number): ArtLine[] {
  // The last step stops short of the full turn, because closedChain itself joins the last point to
  // the first.
  const points = Array.from({ length: CIRCLE_STEPS }, (_, step) =>
    pointOnCircle(x, y, radius, (step / CIRCLE_STEPS) * 2 * Math.PI),
  )
  return closedChain(points, width)
}

/** From the left end of the upper right corner's arc. */
function roundedRectPolyline(width: number, height: number, radius: number, stroke: number): ArtLine[] {
  const centers: Point[] = [
    [width - radius, radius],
    [width - radius, height - radius],
    [radius, height - radius],
    [radius, radius],
  ]
  // Each corner sweeps a quarter turn, the first from -90 to 0 degrees, in nine points. The
  // straight sides need no points of their own: they arise where the end of one arc is joined to
  // the start of the next, which makes 36 lines.
  const points = centers.flatMap(([x, y], corner) =>
    Array.from({ length: CORNER_STEPS + 1 }, (_, step) =>
      pointOnCircle(x, y, radius, ((corner - 1 + step / CORNER_STEPS) * Math.PI) / 2),
    ),
  )
  return closedChain(points, stroke)
}

/**
 * As y points down, a growing angle runs clockwise on the board.
 */
const pointOnCircle = (x: number, y: number, radius: number, angle: number): Point => [
  x + radius * Math.cos(angle),
  y + radius * Math.sin(angle),
]

function closedChain(points: readonly Point[], w: number): ArtLine[] {
  return points.map(([x1, y1], index) => {
    // The remainder leads from the last point back to index 0, which closes the chain.
    const [x2, y2] = points[(index + 1) % points.length]!
    return { kind: 'line', x1, y1, x2, y2, w }
  })
}

/** Covers the whole board with copper. The board's edge cuts off the corners of a rounded one. */
export function filledBoardRect(board: Board): ArtCircle | ArtRect {
  const { outline, widthMm, heightMm } = board
  if (outline === 'circle') return { kind: 'circle', x: widthMm / 2, y: heightMm / 2, d: shorterSide(board) }
  return { kind: 'rect', x: 0, y: 0, w: widthMm, h: heightMm }
}
