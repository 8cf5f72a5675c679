/*
 * Composes the picture of the placement editor at each call of draw. The board layer paints the
 * scene to a picture of its own, which is copied over in device pixels; then the context is scaled
 * to board units, and paintGuides adds airwires, the gap, a new board size or a box, depending on
 * the gesture. The theme is read at the first drawing and again after forgetTheme.
 */
import type { NetEdge } from '../geometry/moves/results.ts'
import { nearestClearance } from '../geometry/moves/nearest-clearance.ts'
import { visibleEdges } from '../workspace/workspace-state.ts'
import { BoardLayer, fitCanvas } from './board-layer.ts'
import { type Gesture, MOST_PUSHED } from './gesture.ts'
import type { CanvasInputs } from './inputs.ts'
import type { Brush } from './paint-board.ts'
import { paintAirwires, paintBox, paintGap, paintNewSize } from './paint-guides.ts'
import { shownParts } from './shown.ts'
import { type CanvasTheme, readTheme } from './theme.ts'
import { pixelRatio, type Size, type View } from './view.ts'

/** Draws the canvas: the board from its own picture, and on top what belongs to the selection and the pointer. */
export class CanvasPicture {
  readonly #ctx: CanvasRenderingContext2D | null
  readonly #board = new BoardLayer()
  #theme: CanvasTheme | null = null

  constructor(canvas: HTMLCanvasElement) {
    this.#ctx = canvas.getContext('2d')
  }

  /** The next drawing has the colours of another theme. */
  forgetTheme(): void {
    this.#theme = null
  }

  draw(inputs: CanvasInputs, gesture: Gesture | null, view: View, size: Size): void {
    const ctx = this.#ctx
    if (!ctx || size.width === 0 || size.height === 0) return
    const ratio = pixelRatio()
    const theme = (this.#theme ??= readTheme(ctx.canvas)) // asked at each drawing, the browser styles the page each time
    // A move works on a layout of its own until it is finished, so the parts under the pointer
    // stand there and not yet in the inputs.
    const session = gesture?.mode === 'move' ? gesture.session : inputs.session
    const scene = {
      session,
      baseline: inputs.baseline,
      selected: new Set(inputs.selection),
      named: new Set(inputs.findings.flatMap(({ ids }) => ids)),
      side: inputs.side,
      hasHandle: !inputs.disabled,
      hasGround: !ctx.canvas.closest('.zq-placement-canvas-workspace'), // there the workspace itself has one
    }
    const board = this.#board.paint(scene, { view, size, ratio, theme })
    fitCanvas(ctx, size, ratio)
    ctx.drawImage(board, 0, 0)
    ctx.save()
    // After these steps one unit is a millimetre of the board: with a ratio of 2, a view at x 32
    // and a scale of 20, board x 5 lands on device pixel (32 + 5 × 20) × 2 = 264.
    ctx.scale(ratio, ratio)
    ctx.translate(view.x, view.y)
    ctx.scale(view.scale, view.scale)
    paintGuides({ ctx, theme, view, px: 1 / view.scale }, inputs, gesture)
    ctx.restore()
  }
}

function paintGuides(brush: Brush, inputs: CanvasInputs, gesture: Gesture | null): void {
  if (!gesture) paintAirwires(brush, shownAirwires(inputs))
  if (!gesture || gesture.mode === 'move') {
    const isLive = gesture && gesture.session.parts.length <= MOST_PUSHED
    // Measured anew at each drawing while a small layout is moved; without a gesture, or with more
    // than MOST_PUSHED parts, the gap comes from the inputs.
    const gap = isLive ? nearestClearance(gesture.session, gesture.ids) : inputs.gap
    if (gap && !gap.overlap) paintGap(brush, gap.from, gap.to)
  }
  if (gesture?.mode === 'resize') paintNewSize(brush, inputs.session.board, gesture.last)
  if (gesture?.mode === 'box' || gesture?.mode === 'area') paintBox(brush, gesture.start, gesture.last)
}

/** The chosen connections, without those of parts that aren't shown. */
function shownAirwires({ session, side, net, selection, edges }: CanvasInputs): NetEdge[] {
  const shown = new Set(shownParts(session, side).map(({ id }) => id))
  return visibleEdges({ net, selection }, edges).filter(({ a, b }) => shown.has(a.id) && shown.has(b.id))
}
