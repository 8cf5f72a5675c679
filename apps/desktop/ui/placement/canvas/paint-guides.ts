/*
 * Paints guides over the board: airwires with their nets' names, the gap to a neighbour, and the
 * frames of a resize or a drawn box. The context must already be scaled to board millimetres.
 * Multiplying by `px` keeps widths equal at every zoom: at 15 pixels per millimetre, a line of 1.5
 * pixels is 0.1 mm wide.
 */
import type { Point } from '@orvenix/common/polygons'
import type { NetEdge } from '../geometry/moves/results.ts'
import type { BoardRectangle } from '../geometry/board/session.ts'
import { type Brush, paintText } from './paint-board.ts'
import { GAP_COLOR } from './theme.ts'

/** With more airwires than that, their nets' names would hide the board. */
const MOST_NAMED = 8
const NAME_SIZE = 11
/**
 * The same as LEAST_SIZE in gesture.ts; if they differ, the frame shows another size than the drop
 * gives.
 */
const LEAST_BOARD = 5

/** Connections that aren't copper yet. */
export function paintAirwires(brush: Brush, airwires: readonly NetEdge[]): void {
  const { ctx, theme, px } = brush
  for (const { a, b } of airwires) {
    const line = new Path2D()
    line.moveTo(...a.xy)
    line.lineTo(...b.xy)
    // A wider solid line below leaves a rim of 1.25 pixels on both sides of the dashes.
    ctx.strokeStyle = theme.panel
    ctx.lineWidth = 4 * px
    ctx.stroke(line)
    ctx.strokeStyle = theme.accent
    ctx.lineWidth = 1.5 * px
    ctx.setLineDash([5 * px, 3 * px])
    ctx.stroke(line)
    // Nothing is saved and restored here, so without this the rings and the next airwire's rim
    // would be dashed too.
    ctx.setLineDash([])
    const ends = new Path2D()
    for (const [x, y] of [a.xy, b.xy]) {
      // Starts a new subpath where the arc begins, or a line would join both ends.
      ends.moveTo(x + 3 * px, y)
      ends.arc(x, y, 3 * px, 0, 2 * Math.PI)
    }
    ctx.fillStyle = theme.accent
    ctx.fill(ends)
    ctx.strokeStyle = theme.panel
    ctx.lineWidth = px
    ctx.stroke(ends)
  }
  // A second pass, so that no airwire crosses a name.
  if (airwires.length <= MOST_NAMED) for (const { name, a, b } of airwires) paintNetName(brush, name, a.xy, b.xy)
}

function paintNetName(brush: Brush, name: string, a: Point, b: Point): void {
  const { ctx, theme, px } = brush
  const [x, y] = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]
  // Must match the font that paintText sets below, since the panel is measured and filled before
  // the text is written on it.
  ctx.font = `600 ${NAME_SIZE}px ${theme.face}`
  const width = ctx.measureText(name).width + 6
  ctx.fillStyle = theme.panel
  ctx.fillRect(x - (width / 2) * px, y - 14 * px, width * px, 15 * px)
  paintText(brush, name, [x, y], { color: theme.accent, size: NAME_SIZE, weight: 600, dy: -3 })
}

/** The way from the selection to what is nearest to it. */
export function paintGap({ ctx, px }: Brush, from: Point, to: Point): void {
  ctx.save()
  ctx.strokeStyle = GAP_COLOR
  ctx.lineWidth = 1.5 * px
  ctx.setLineDash([4 * px, 3 * px])
  ctx.beginPath()
  ctx.moveTo(...from)
  ctx.lineTo(...to)
  ctx.stroke()
  ctx.restore()
}

/** The board as large as it would be if its corner were dropped at the pointer. */
export function paintNewSize(brush: Brush, { x, y }: BoardRectangle, pointer: Point): void {
  const { ctx, theme, px } = brush
  const [width, height] = [Math.max(LEAST_BOARD, pointer[0] - x), Math.max(LEAST_BOARD, pointer[1] - y)]
  ctx.save()
  ctx.strokeStyle = theme.accent
  ctx.lineWidth = 2 * px
  ctx.setLineDash([6 * px, 3 * px])
  ctx.strokeRect(x, y, width, height)
  ctx.restore()
  const size = `${width.toFixed(1)} × ${height.toFixed(1)} mm`
  paintText(brush, size, pointer, { color: theme.text, size: 12, dy: -12 })
}

/** What a box selection or a new area covers. */
export function paintBox({ ctx, theme, px }: Brush, start: Point, end: Point): void {
  // Width and height are negative when dragged left or up; canvas rectangles accept that.
  const box = [start[0], start[1], end[0] - start[0], end[1] - start[1]] as const
  ctx.save()
  ctx.fillStyle = ctx.strokeStyle = theme.accent
  ctx.globalAlpha = 0.12
  ctx.fillRect(...box)
  ctx.globalAlpha = 1
  ctx.lineWidth = px
  ctx.strokeRect(...box)
  ctx.restore()
}
