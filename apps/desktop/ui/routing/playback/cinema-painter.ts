import type { BoardGround } from './board-ground.ts'
import type { CinemaRun } from './cinema-run.ts'
import { changeSince, recentShapeAges } from './frame-changes.ts'
import type { CinemaView } from './playback.ts'
import {
  activityBounds,
  type CinemaTransform,
  computeBounds,
  computeTransform,
  type Enlargement,
  enlargedTransform,
  NOT_ENLARGED,
} from './run-bounds.ts'
import { type CinemaTheme, DARK_THEME, drawAirline, drawCopper, drawRecent, drawStatics } from './run-drawing.ts'

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** Two canvases out of sight, as large as the one that is seen. */
export interface CinemaCanvases {
  statics: Context
  copper: Context
}

export interface CinemaPaintOptions {
  run: CinemaRun
  /** The frame to show, or -1. */
  cursor: number
  hiddenLayers: ReadonlySet<number>
  theme?: CinemaTheme
  view: CinemaView
  enlargement?: Enlargement
  /** Lies under the tracks. */
  ground?: BoardGround | null
}

export interface CinemaPaintResult {
  /** Null when there is nothing to draw yet. */
  transform: CinemaTransform | null
  /** How many shapes are shown. */
  shapes: number
  staticsRedrawn: boolean
  copperRedrawn: boolean
  /** How many shapes the frame has added to copper that was drawn already. */
  copperExtended: number
}

/**
 * Draws frames of a run. What is fixed and the copper of the last frame are kept as pictures, so that the next frame costs
 * only what it adds.
 */
export class CinemaPainter {
  readonly #canvases: CinemaCanvases
  /** What the two pictures show. A frame is known by its number: its place changes as older frames go. */
  #statics: { key: string; shapes: CinemaRun['statics']; ground: BoardGround | null } | null = null
  #copperSeq: number | null = null

  constructor(canvases: CinemaCanvases) {
    this.#canvases = canvases
  }

  paint(ctx: Context, options: CinemaPaintOptions): CinemaPaintResult {
    const { run, cursor, hiddenLayers, theme = DARK_THEME, view, enlargement = NOT_ENLARGED, ground = null } = options
    const { width, height } = ctx.canvas
    const result = { transform: null, shapes: 0, staticsRedrawn: false, copperRedrawn: false, copperExtended: 0 }
    const bounds = computeBounds(run)
    if (!bounds) {
      ctx.fillStyle = theme.background
      ctx.fillRect(0, 0, width, height)
      return result
    }
    const frame = run.frames[cursor]
    const box = view === 'activity' ? activityBounds(run, cursor, bounds) : bounds
    const transform = enlargedTransform(computeTransform(box, width, height), enlargement, width, height)

    const board = {
      statics: run.statics,
      outline: run.meta?.bounds ?? box,
      ground,
      unitsPerMm: run.meta?.unitsPerMm ?? 1,
    }
    const look = { hidden: hiddenLayers, theme, dim: frame !== undefined }
    const layers = [...hiddenLayers].toSorted((a, b) => a - b)
    const key = JSON.stringify([run.runId, transform, board.outline, layers, theme.background, look.dim])
    const staticsRedrawn =
      this.#statics?.key !== key || this.#statics.shapes !== run.statics || this.#statics.ground !== ground
    if (staticsRedrawn) {
      drawStatics(this.#canvases.statics, board, transform, look)
      this.#statics = { key, shapes: run.statics, ground }
      this.#copperSeq = null
    }
    ctx.drawImage(this.#canvases.statics.canvas, 0, 0)
    if (!frame) return { ...result, transform, staticsRedrawn }

    const copper = this.#drawCopper(run, cursor, transform, hiddenLayers)
    ctx.drawImage(this.#canvases.copper.canvas, 0, 0)
    drawRecent(ctx, frame.shapes, recentShapeAges(run, cursor), transform, hiddenLayers, theme.newCopper)
    drawAirline(ctx, frame, transform)
    return { transform, shapes: run.statics.length + frame.shapes.length, staticsRedrawn, ...copper }
  }

  /** Brings the picture of the copper to the frame at the cursor. */
  #drawCopper({ frames }: CinemaRun, cursor: number, transform: CinemaTransform, hidden: ReadonlySet<number>) {
    const { copper } = this.#canvases
    const frame = frames[cursor]!
    const before = frames[cursor - 1]
    const painted = this.#copperSeq
    this.#copperSeq = frame.seq
    if (painted === frame.seq) return { copperRedrawn: false, copperExtended: 0 }
    if (before && painted === before.seq) {
      const { newShapes, isSuperset } = changeSince(before, frame)
      if (isSuperset) {
        drawCopper(copper, newShapes, transform, hidden)
        return { copperRedrawn: false, copperExtended: newShapes.length }
      }
    }
    copper.clearRect(0, 0, copper.canvas.width, copper.canvas.height)
    drawCopper(copper, frame.shapes, transform, hidden)
    return { copperRedrawn: true, copperExtended: 0 }
  }
}

export function makePainter(width: number, height: number): CinemaPainter {
  const context = () => new OffscreenCanvas(width, height).getContext('2d')!
  return new CinemaPainter({ statics: context(), copper: context() })
}
