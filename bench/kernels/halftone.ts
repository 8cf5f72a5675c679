import type { ArtGrayImage, ArtPrimitive } from '@orvenix/model/artwork/artwork'
import { resolveArtOptions, type RawArtOptions } from '@orvenix/model/artwork/options'
import { marksSvg } from '@orvenix/model/artwork/preview-svg'
import { halftone } from '@orvenix/model/artwork/rasterize'
import { type ArtworkState, INITIAL_STATE } from '../../apps/desktop/ui/artwork/workspace/artwork-state.ts'
import { createPreview } from '../../apps/desktop/ui/artwork/workspace/preview.ts'
import { createStore } from 'zustand/vanilla'
import { compare, holdingUpThePage } from '../compare.ts'

const PITCH_MM = 0.6
const [COLUMNS, ROWS] = [126, 95]
const board: RawArtOptions = {
  widthMm: COLUMNS * PITCH_MM,
  heightMm: ROWS * PITCH_MM,
  marginMm: 0,
  pitchMm: PITCH_MM,
  style: 'realistic',
  color: 'green',
  outline: 'rectangle',
}

/** A photograph becomes dots on a board, and these become a drawing and a preview. */
export default async function artwork() {
  const photo = photograph(4000, 3000)
  const options = resolveArtOptions(board)
  const dots = halftone(photo, options)
  await compare(`${dots.length} dots of 12 M pixels`, {
    floor: { 'bilinear samples into a typed array': () => samples(photo) },
    ours: { 'ui/artwork/geometry': () => halftone(photo, options) },
  })
  await compare(`SVG text of ${dots.length} dots`, {
    floor: { 'JSON.stringify of the dots': () => JSON.stringify(dots) },
    ours: { 'ui/artwork/geometry': () => marksSvg(dots, '#fff').length },
  })

  // As large as pictures are kept for artwork.
  const kept = photograph(2000, 1500)
  const { widthMm, heightMm } = board
  const view = createStore<ArtworkState>(() => ({ ...INITIAL_STATE, widthMm, heightMm, gray: kept }))
  const preview = createPreview({ view, set: (change) => view.setState(change) })
  let step = 0
  const slide = () => {
    view.setState({ inkColor: `#${String(100_000 + step++)}` })
    preview.update()
    return new Promise<void>((resolve) => {
      const stop = view.subscribe(({ converting }) => {
        if (converting) return
        stop()
        resolve()
      })
    })
  }
  await compare('One step of a slider, until the preview has changed', {
    floor: { 'the dots filled on a canvas, read back': () => painted(dots) },
    ours: { 'ui/artwork': slide, 'ui/artwork, holding up the page': holdingUpThePage(slide) },
  })
  preview.close()
}

function photograph(width: number, height: number): ArtGrayImage {
  const pixels = new Uint8Array(width * height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      pixels[y * width + x] = 127 + 120 * Math.sin((x / width) * 23.5) * Math.cos((y / height) * 13)
    }
  }
  return { width, height, pixels }
}

function samples({ width, height, pixels }: ArtGrayImage): Float64Array {
  const dots = new Float64Array(COLUMNS * ROWS * 3)
  let length = 0
  for (let row = 0; row < ROWS; row++) {
    for (let column = 0; column < COLUMNS; column++) {
      const x = ((column + 0.5) / COLUMNS) * width
      const y = ((row + 0.5) / ROWS) * height
      const left = Math.floor(x)
      const top = Math.floor(y)
      const right = Math.min(width - 1, left + 1)
      const bottom = Math.min(height - 1, top + 1)
      const fx = x - left
      const fy = y - top
      const upper = pixels[top * width + left]! * (1 - fx) + pixels[top * width + right]! * fx
      const lower = pixels[bottom * width + left]! * (1 - fx) + pixels[bottom * width + right]! * fx
      const d = (1 - (upper * (1 - fy) + lower * fy) / 255) * PITCH_MM * 0.92
      if (d < 0.2) continue
      dots[length++] = (column + 0.5) * PITCH_MM
      dots[length++] = (row + 0.5) * PITCH_MM
      dots[length++] = d
    }
  }
  return dots.subarray(0, length)
}

function painted(dots: readonly ArtPrimitive[]): ImageData {
  const scale = 2048 / board.widthMm
  const context = new OffscreenCanvas(2048, board.heightMm * scale).getContext('2d', { willReadFrequently: true })!
  context.scale(scale, scale)
  for (const dot of dots) {
    if (dot.kind !== 'circle') continue
    context.moveTo(dot.x + dot.d / 2, dot.y)
    context.arc(dot.x, dot.y, dot.d / 2, 0, 7)
  }
  context.fill()
  return context.getImageData(0, 0, 1, 1)
}
