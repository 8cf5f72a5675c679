import { type Box, boxAround, grown, type Point } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession, ReservedArea } from '../geometry/board/session.ts'
import { polygons, worldBounds } from '../geometry/collisions/parts.ts'
import { type CanvasTheme, PAD_COLORS, PIN_1_COLOR } from './theme.ts'
import { closedPath, partPaths } from './part-paths.ts'
import { referenceBox, referenceOf, referenceSize } from './references.ts'
import { toCanvas, type View } from './view.ts'

/** One painting, in board millimetres. What has the same size at every zoom is `px` times its pixels. */
export interface Brush {
  ctx: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
  theme: CanvasTheme
  view: View
  px: number
}

const HANDLE_SIZE = 9
const DOT_DISTANCE = 5

/** The dot grid behind a part of the board, in canvas pixels; every 5 mm, but never closer than 16 pixels. */
export function paintGround({ ctx, theme, view }: Brush, { minX, minY, maxX, maxY }: Box): void {
  const [[left, top], [right, bottom]] = [toCanvas(view, [minX, minY]), toCanvas(view, [maxX, maxY])]
  ctx.fillStyle = theme.background
  ctx.fillRect(left, top, right - left, bottom - top)
  const step = Math.max(16, DOT_DISTANCE * view.scale)
  const first = (from: number, origin: number) => origin + Math.ceil((from - origin) / step) * step
  const dots = new Path2D()
  for (let x = first(left, view.x); x < right; x += step) {
    for (let y = first(top, view.y); y < bottom; y += step) dots.rect(x, y, 1, 1)
  }
  ctx.fillStyle = theme.dots
  ctx.fill(dots)
}

export function paintOutline({ ctx, theme, px }: Brush, outline: Path2D): void {
  ctx.fillStyle = theme.board
  ctx.fill(outline, 'evenodd')
  ctx.strokeStyle = theme.accent
  ctx.lineWidth = 1.4 * px
  ctx.stroke(outline)
}

/** By this corner the board is made larger or smaller. */
export function paintHandle({ ctx, theme, px }: Brush, { board }: PlacementSession): void {
  const size = HANDLE_SIZE * px
  const corner = [board.x + board.w - size / 2, board.y + board.h - size / 2, size, size] as const
  ctx.fillStyle = theme.panel
  ctx.fillRect(...corner)
  ctx.strokeStyle = theme.accent
  ctx.lineWidth = px
  ctx.strokeRect(...corner)
}

/** Where parts stand as long as a preview isn't applied. */
export function paintGhosts({ ctx, theme, px }: Brush, ghosts: PlacementPart[]): void {
  ctx.save()
  ctx.globalAlpha = 0.55
  ctx.strokeStyle = theme.muted
  ctx.lineWidth = px
  ctx.setLineDash([4 * px, 3 * px])
  for (const part of ghosts) ctx.stroke(closedPath(polygons(part)))
  ctx.restore()
}

export function paintArea(brush: Brush, { x, y, w, h, margin, name }: ReservedArea): void {
  const { ctx, theme, px } = brush
  ctx.save()
  ctx.fillStyle = ctx.strokeStyle = theme.warning
  ctx.globalAlpha = 0.13
  ctx.fillRect(x, y, w, h)
  ctx.globalAlpha = 1
  ctx.lineWidth = px
  ctx.setLineDash([4 * px, 3 * px])
  ctx.strokeRect(x, y, w, h)
  if (margin > 0) ctx.strokeRect(x - margin, y - margin, w + 2 * margin, h + 2 * margin)
  ctx.restore()
  paintText(brush, name, [x, y], { color: theme.warning, size: 10, align: 'left', dx: 3, dy: 12 })
}

export interface PartLook {
  isSelected: boolean
  /** Whether a finding names it. */
  isNamed: boolean
  /** It lies on the side behind the one that is worked on. */
  isBehind: boolean
}

/** How much of a part shows through the board. */
const BEHIND = 0.3

export function paintPart({ ctx, theme, px }: Brush, part: PlacementPart, look: PartLook): void {
  const strength = look.isBehind ? BEHIND : 1
  const paths = partPaths(part)
  ctx.save()
  ctx.translate(part.x, part.y)
  ctx.rotate((-part.angle * Math.PI) / 180)
  ctx.globalAlpha = look.isSelected ? 0.23 : 0.95 * strength
  ctx.fillStyle = look.isSelected ? theme.accent : theme.panel
  ctx.fill(paths.body, 'evenodd')
  ctx.globalAlpha = strength
  ctx.strokeStyle = look.isSelected ? theme.accent : look.isNamed ? theme.warning : theme.muted
  ctx.lineWidth = (look.isSelected ? 2 : 0.8) * px
  ctx.stroke(paths.body)
  ctx.strokeStyle = theme.muted
  ctx.lineWidth = 0.1
  ctx.stroke(paths.lines)
  ctx.fillStyle = PAD_COLORS[part.side]
  ctx.fill(paths.pads)
  ctx.fillStyle = theme.background
  ctx.fill(paths.holes)
  if (paths.pin1) {
    ctx.fillStyle = PIN_1_COLOR
    ctx.fill(paths.pin1)
    ctx.strokeStyle = 'white'
    ctx.lineWidth = 0.04
    ctx.stroke(paths.pin1)
  }
  ctx.restore()
}

export function paintReference(brush: Brush, part: PlacementPart, foot: number, look: PartLook): void {
  const { theme, px } = brush
  paintText(brush, referenceOf(part), [part.x, foot], {
    color: look.isSelected ? theme.accent : look.isBehind ? theme.muted : theme.text,
    size: referenceSize(px),
    halo: theme.panel,
    weight: look.isSelected ? 600 : 400,
  })
}

/** Everything that the painting of a part may touch, with its reference, if that stands anywhere. */
export function paintedBox(part: PlacementPart, foot: number | undefined, px: number): Box {
  const body = grown(worldBounds(part), 2 * px)
  // Some letters are wider than others, and some reach below the line.
  return foot === undefined ? body : boxAround([body, grown(referenceBox(part, foot, px), referenceSize(px) * px)])
}

interface TextLook {
  color: string
  /** In pixels, as the distances from the place. */
  size: number
  weight?: number
  /** Around the letters: without it nobody reads them on pads and lines. */
  halo?: string
  align?: CanvasTextAlign
  dx?: number
  dy?: number
}

/** Written in pixels, since letters of a millimetre would be spaced as if they were a pixel high. */
export function paintText({ ctx, px, theme }: Brush, text: string, [x, y]: Point, look: TextLook): void {
  const { color, size, weight = 400, halo, align = 'center', dx = 0, dy = 0 } = look
  ctx.save()
  ctx.translate(x, y)
  ctx.scale(px, px)
  ctx.font = `${weight} ${size}px ${theme.face}`
  ctx.textAlign = align
  if (halo) {
    ctx.strokeStyle = halo
    ctx.lineWidth = size / 4
    ctx.lineJoin = 'round'
    ctx.strokeText(text, dx, dy)
  }
  ctx.fillStyle = color
  ctx.fillText(text, dx, dy)
  ctx.restore()
}
