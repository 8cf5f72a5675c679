/*
 * Paints a recorded frame on a 2D canvas in separate passes: the unchanging board, the router's
 * copper, the newest copper, and the connection being tried. The passes fit together only when
 * they get the same transform, which also turns y around. Shapes go through one routine that skips
 * hidden layers and joins traces of the same look, while the outline, the board's picture and the
 * airline are drawn directly. The board's pass begins by covering the whole canvas, so on a shared
 * canvas it has to come first.
 */
import type { CinemaShape, RouteFrame } from '@orvenix/model/routing'
import { isRouterCopper } from './cinema-run.ts'
import type { BoardGround } from './board-ground.ts'
import type { CinemaBounds, CinemaTransform } from './run-bounds.ts'

const LAYER_COLORS = [
  '#e5484d',
  '#3b82f6',
  '#22c55e',
  '#eab308',
  '#a855f7',
  '#14b8a6',
  '#f97316',
  '#64748b',
  '#ec4899',
  '#84cc16',
  '#06b6d4',
  '#f43f5e',
] as const
const PAD_COLOR = '#8a929e'
const KEEPOUT_COLOR = '#7c3aed'
const NEW_COPPER_COLOR = '#ffffff'
const RECENT_COPPER_COLOR = '#ffd166'
const AIRLINE_COLOR = '#facc15'

export interface CinemaTheme {
  background: string
  outline: string
  /** Copper of the very frame that is shown. */
  newCopper?: string
}

/**
 * Has no newCopper: drawRecent takes white when it is given undefined.
 */
export const DARK_THEME: CinemaTheme = { background: '#14161a', outline: '#3a3f47' }
export const LIGHT_THEME: CinemaTheme = { background: '#f1f0e9', outline: '#c4c6bd', newCopper: '#006b55' }

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
type Hidden = ReadonlySet<number>

/**
 * Colours repeat after twelve layers. The second remainder keeps negative numbers in range: -1
 * becomes 11, where a single one would leave -1 and find no colour.
 */
export function layerColor(layer: number): string {
  const count = LAYER_COLORS.length
  return LAYER_COLORS[((layer % count) + count) % count]!
}

/** On the canvas y grows downwards. */
export const toCanvas = ({ scale, ox, oy }: CinemaTransform, x: number, y: number): [number, number] => [
  x * scale + ox,
  oy - y * scale,
]

/**
 * The least width is in canvas pixels and matters to traces only; boxes and vias ignore it.
 */
interface Style {
  color: string
  alpha?: number
  leastWidth?: number
}

/**
 * Draws those on a layer that is shown, or on none. Traces of one look are one line, as long as nothing comes between them:
 * that is faster, and where pale ones overlap they don't show through each other.
 */
function drawShapes(
  ctx: Context,
  shapes: Iterable<CinemaShape>,
  transform: CinemaTransform,
  hidden: Hidden,
  styleOf: (shape: CinemaShape) => Style,
): void {
  const { width, height } = ctx.canvas
  // The look of the path being gathered. It is stroked only when another look, a box or the end of
  // the shapes comes.
  const line = { color: '', alpha: 1, width: 0, isOpen: false }
  const finishLine = () => {
    if (line.isOpen) ctx.stroke()
    line.isOpen = false
  }
  ctx.lineCap = ctx.lineJoin = 'round'
  for (const shape of shapes) {
    if (shape.layer >= 0 && hidden.has(shape.layer)) continue
    const { color, alpha = 1, leastWidth = 1 } = styleOf(shape)
    const { pts } = shape
    if (shape.k === 'trace') {
      // Thin traces stay visible when the board is small: a width of 0.2 at scale 2 would be 0.4
      // pixels and is drawn with 1.
      const thickness = Math.max(leastWidth, (shape.w ?? 0) * transform.scale)
      if (!isInView(pts, transform, width, height, thickness)) continue
      if (!line.isOpen || line.alpha !== alpha || line.color !== color || line.width !== thickness) {
        // A stroke takes the style that is set when it is called, so the old path has to be
        // finished before the new style is set.
        finishLine()
        Object.assign(line, { color, alpha, width: thickness, isOpen: true })
        ctx.globalAlpha = alpha
        ctx.strokeStyle = color
        ctx.lineWidth = thickness
        ctx.beginPath()
      }
      for (let at = 0; at + 1 < pts.length; at += 2) {
        const x = pts[at]! * transform.scale + transform.ox
        const y = transform.oy - pts[at + 1]! * transform.scale
        // Each trace starts with its own move, so traces that share a path are not connected to
        // each other.
        if (at === 0) ctx.moveTo(x, y)
        else ctx.lineTo(x, y)
      }
      continue
    }
    // Keeps the order of the shapes: traces gathered so far belong below this box. A via also
    // begins a path of its own, which would throw away the unfinished one.
    finishLine()
    ctx.globalAlpha = alpha
    drawBox(ctx, shape, transform, color)
  }
  finishLine()
  ctx.globalAlpha = 1
}

/**
 * A trace is left out only when all its points lie beyond the same edge. One from far left to far
 * right stays in, as it may cross the canvas; so does one that merely passes a corner, which costs
 * a little drawing but loses nothing. A trace without points counts as out of view.
 */
function isInView(
  pts: readonly number[],
  { scale, ox, oy }: CinemaTransform,
  width: number,
  height: number,
  reach: number,
): boolean {
  let [left, right, above, below] = [true, true, true, true]
  for (let at = 0; at + 1 < pts.length; at += 2) {
    const x = pts[at]! * scale + ox
    const y = oy - pts[at + 1]! * scale
    left &&= x < -reach
    right &&= x > width + reach
    above &&= y < -reach
    below &&= y > height + reach
  }
  return !(left || right || above || below)
}

/** All but traces are told by the corners of their box. */
function drawBox(ctx: Context, { k, pts }: CinemaShape, transform: CinemaTransform, color: string): void {
  const [x1, y1] = toCanvas(transform, pts[0] ?? 0, pts[1] ?? 0)
  const [x2, y2] = toCanvas(transform, pts[2] ?? 0, pts[3] ?? 0)
  // The corner with the smaller y of the board is the lower one on the canvas, so the top is the
  // smaller of the two canvas values.
  const [top, width, height] = [Math.min(y1, y2), x2 - x1, Math.abs(y2 - y1)]
  if (k === 'keepout') {
    // Drawn as an outline in its own colour; the one passed in is not used, but the alpha set by
    // the caller still applies.
    ctx.strokeStyle = KEEPOUT_COLOR
    ctx.lineWidth = 1
    ctx.strokeRect(x1, top, width, height)
    return
  }
  ctx.fillStyle = color
  if (k === 'via') {
    ctx.beginPath()
    // A via never gets smaller than a radius of 2 pixels, so it can be seen on a small board.
    ctx.arc((x1 + x2) / 2, (y1 + y2) / 2, Math.max(2, Math.abs(width) / 2), 0, 2 * Math.PI)
    ctx.fill()
  } else {
    ctx.fillRect(x1, top, width, height)
  }
}

/**
 * From bottom to top, so pads end up over traces. The areas have to stay first: drawStatics draws
 * them on their own and skips the first entry. A kind that is not listed here is not drawn among
 * the statics.
 */
const STATIC_ORDER = ['area', 'keepout', 'trace', 'via', 'pad'] satisfies CinemaShape['k'][]

interface Board {
  statics: readonly CinemaShape[]
  /** The board's edge. */
  outline: CinemaBounds
  /**
   * Its box is in millimetres with y growing downwards, unlike the shapes, hence the factor and
   * the minus sign where it is drawn.
   */
  ground: BoardGround | null
  unitsPerMm: number
}

/** How much of the board's own drawing shows: it tells where one is, and competes with no track. */
const GROUND_STRENGTH = 0.3

/** Draws what the run doesn't change, faintly: `dim` while there is copper of the router to be seen. */
export function drawStatics(
  ctx: Context,
  { statics, outline, ground, unitsPerMm }: Board,
  transform: CinemaTransform,
  { hidden, theme, dim }: { hidden: Hidden; theme: CinemaTheme; dim: boolean },
): void {
  // With an alpha of 1 this clears the canvas, with less it lays a veil over what is there. The
  // outline is drawn each time, because the veil would dim it as well.
  const fill = (alpha: number) => {
    ctx.globalAlpha = alpha
    ctx.fillStyle = theme.background
    ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height)
    ctx.globalAlpha = 1
    // The larger y of the outline is its upper edge on the canvas.
    const [left, top] = toCanvas(transform, outline.x1, outline.y2)
    ctx.strokeStyle = theme.outline
    ctx.lineWidth = 1
    ctx.lineJoin = 'miter'
    const { scale } = transform
    ctx.strokeRect(left, top, (outline.x2 - outline.x1) * scale, (outline.y2 - outline.y1) * scale)
  }
  fill(1)
  const areas = statics.filter(({ k }) => k === 'area')
  if (areas.length > 0) {
    // Painted at full strength first, so that overlapping areas cover each other instead of
    // mixing; the veil then leaves 4 or 10 percent of them.
    drawShapes(ctx, areas, transform, hidden, ({ layer }) => ({ color: layerColor(layer) }))
    fill(dim ? 0.96 : 0.9) // they are large, and shine through a veil
  }
  if (ground) {
    const { x, y, width, height } = ground.box
    const [left, top] = toCanvas(transform, x * unitsPerMm, -y * unitsPerMm)
    const scale = transform.scale * unitsPerMm
    ctx.globalAlpha = GROUND_STRENGTH
    ctx.drawImage(ground.picture, left, top, width * scale, height * scale)
  }
  const others = STATIC_ORDER.slice(1).flatMap((kind) => statics.filter(({ k }) => k === kind))
  // While dimmed, a trace has 0.35 × 0.38, about 0.13, and the others 0.19.
  drawShapes(ctx, others, transform, hidden, ({ k, layer }) => ({
    color: k === 'pad' ? PAD_COLOR : layerColor(layer),
    alpha: (k === 'trace' ? 0.35 : 0.5) * (dim ? 0.38 : 1),
  }))
}

export const drawCopper = (
  ctx: Context,
  shapes: readonly CinemaShape[],
  transform: CinemaTransform,
  hidden: Hidden,
): void =>
  drawShapes(ctx, shapes.filter(isRouterCopper), transform, hidden, ({ layer }) => ({
    color: layerColor(layer),
    leastWidth: 2,
  }))

/** Draws copper that has just appeared over the rest, by the age that it has in frames. */
export function drawRecent(
  ctx: Context,
  shapes: readonly CinemaShape[],
  ages: ReadonlyMap<number, number>,
  transform: CinemaTransform,
  hidden: Hidden,
  newColor = NEW_COPPER_COLOR,
): void {
  // The ages know only ids, so the shapes are taken from the list, whose order also decides what
  // lies on top.
  const recent = shapes.filter((shape) => ages.has(shape.id) && isRouterCopper(shape))
  for (const shape of recent) {
    const age = ages.get(shape.id)!
    const draw = (style: Style) => drawShapes(ctx, [shape], transform, hidden, () => style)
    if (age === 0) {
      // The wide pale line comes first, and the narrow one is drawn over its middle.
      draw({ color: newColor, alpha: 0.35, leastWidth: 7 }) // a glow
      draw({ color: newColor, leastWidth: 2.5 })
    } else {
      // Fades with age: 0.86 after one frame, 0.57 after three, and from the fourth on it stays at
      // 0.45.
      draw({ color: RECENT_COPPER_COLOR, alpha: Math.max(0.45, 1 - age / 7), leastWidth: 2.5 })
    }
  }
}

/** Draws the connection that the router is trying. */
export function drawAirline(ctx: Context, { event: { airline } }: RouteFrame, transform: CinemaTransform): void {
  if (!airline) return
  const ends = [airline.from, airline.to].map(({ x, y }) => toCanvas(transform, x, y))
  ctx.globalAlpha = 0.95
  ctx.strokeStyle = ctx.fillStyle = AIRLINE_COLOR
  ctx.lineWidth = 1.5
  ctx.lineCap = 'round'
  ctx.setLineDash([6, 4])
  ctx.beginPath()
  // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
  for (const [x, y] of ends) ctx.lineTo(x, y)
  ctx.stroke()
  // The dashes would otherwise stay on the context and break up lines that are stroked later.
  ctx.setLineDash([])
  for (const [x, y] of ends) {
    ctx.beginPath()
    ctx.arc(x, y, 4, 0, 2 * Math.PI)
    ctx.fill()
  }
  ctx.globalAlpha = 1
}
