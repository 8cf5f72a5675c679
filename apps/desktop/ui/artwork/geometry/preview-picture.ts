import { colorOf, type ArtConversion, type ArtPrimitive } from '@orvenix/model/artwork/artwork'
import {
  EDGE_COLOR,
  EDGE_MM,
  GROUND_COLOR,
  OVERLAY_COLOR,
  previewLayers,
  SURROUND_MM,
} from '@orvenix/model/artwork/preview-layers'
import { outlinePath } from '@orvenix/model/artwork/preview-svg'

type Context = OffscreenCanvasRenderingContext2D

interface Pixels {
  width: number
  height: number
}

/** Shows the same as `previewSvg`, which a page can't load without standing still for a while. */
export function paintPreview(conversion: ArtConversion, size: Pixels, boardOnly = false): OffscreenCanvas {
  const { options, clipped } = conversion
  const { widthMm, heightMm } = options
  const pad = boardOnly ? 0 : SURROUND_MM
  const context = canvasOf(size)
  if (pad) {
    context.fillStyle = GROUND_COLOR
    context.fillRect(0, 0, size.width, size.height)
  }
  context.scale(size.width / (widthMm + 2 * pad), size.height / (heightMm + 2 * pad))
  context.translate(pad, pad)
  const edge = new Path2D(outlinePath(options))

  context.save()
  context.clip(edge)
  for (const layer of previewLayers(options, false)) {
    if (!layer) continue
    context.globalAlpha = layer.opacity ?? 1
    context.fillStyle = layer.fill
    if (layer.covers === 'marks') paintMarks(context, clipped, layer.fill)
    else if (layer.covers === 'board') context.fillRect(0, 0, widthMm, heightMm)
    else paintAround(context, clipped)
  }
  context.restore()

  context.lineWidth = EDGE_MM
  context.strokeStyle = EDGE_COLOR
  context.stroke(edge)
  return context.canvas
}

/** The marks alone, to be laid over the drawing of a board. */
export function paintOverlay({ options, clipped }: ArtConversion, size: Pixels): OffscreenCanvas {
  const context = canvasOf(size)
  context.scale(size.width / options.widthMm, size.height / options.heightMm)
  const marks = clipped.map((mark) => (mark.kind === 'circle' ? { ...mark, color: OVERLAY_COLOR } : mark))
  paintMarks(context, marks, OVERLAY_COLOR)
  return context.canvas
}

function canvasOf({ width, height }: Pixels): Context {
  // What is read back soon is painted faster without the graphics card.
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('Could not create the board image.')
  return context
}

/** Marks of one colour are one shape, so that no seams show between those that touch. */
function paintMarks(context: Context, art: readonly ArtPrimitive[], fill: string): void {
  context.fillStyle = fill
  context.beginPath()
  let last: string | undefined
  for (const mark of art) {
    const color = colorOf(mark)
    if (color !== last) {
      context.fill()
      context.beginPath()
      context.fillStyle = color ?? fill
      last = color
    }
    addMark(context, mark)
  }
  context.fill()
}

function addMark(context: Context, mark: ArtPrimitive): void {
  if (mark.kind === 'rect') {
    context.rect(mark.x, mark.y, mark.w, mark.h)
  } else if (mark.kind === 'circle') {
    context.moveTo(mark.x + mark.d / 2, mark.y)
    context.arc(mark.x, mark.y, mark.d / 2, 0, 2 * Math.PI)
  } else {
    // Art has only lines from left to right.
    context.roundRect(mark.x1 - mark.w / 2, mark.y1 - mark.w / 2, mark.x2 - mark.x1 + mark.w, mark.w, mark.w / 2)
  }
}

/** Everything but the marks, in the colour and strength that the context has. */
function paintAround(context: Context, art: readonly ArtPrimitive[]): void {
  const { canvas, fillStyle } = context
  const layer = canvasOf(canvas)
  layer.fillStyle = fillStyle
  layer.fillRect(0, 0, canvas.width, canvas.height)
  layer.setTransform(context.getTransform())
  layer.globalCompositeOperation = 'destination-out'
  paintMarks(layer, art, '#000')
  context.save()
  context.resetTransform()
  context.drawImage(layer.canvas, 0, 0)
  context.restore()
}
