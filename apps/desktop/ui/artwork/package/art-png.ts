import type { ArtGrayImage } from '../geometry/artwork.ts'
import { convertImage } from '../geometry/convert.ts'
import type { RawArtOptions } from '../geometry/options.ts'
import { previewSvg } from '../geometry/preview-svg.ts'

const DOTS_PER_MM = 300 / 25.4
const LONGEST_SIDE = 4096

/** A picture of the finished board. Fails with a sentence for the user. */
export async function buildArtPng(image: ArtGrayImage, raw: RawArtOptions): Promise<Blob> {
  const { options, clipped } = convertImage(image, raw)
  const src = URL.createObjectURL(new Blob([previewSvg(options, clipped, false, true)], { type: 'image/svg+xml' }))
  try {
    const drawing = Object.assign(new Image(), { src })
    await drawing.decode().catch(() => {
      throw new Error('Could not render the board image. Please try again.')
    })
    const { width, height } = artImageSize(options.widthMm, options.heightMm)
    const context = new OffscreenCanvas(width, height).getContext('2d')
    if (!context) throw new Error('Could not create the board image.')
    context.drawImage(drawing, 0, 0, width, height)
    return await context.canvas.convertToBlob({ type: 'image/png' }).catch(() => {
      throw new Error('Could not encode the board image as PNG.')
    })
  } finally {
    URL.revokeObjectURL(src)
  }
}

/** In pixels: as sharp as good prints, but no larger than programs can open. */
export function artImageSize(widthMm: number, heightMm: number): { width: number; height: number } {
  const scale = Math.min(DOTS_PER_MM, LONGEST_SIDE / Math.max(widthMm, heightMm))
  const pixels = (mm: number) => Math.max(1, Math.round(mm * scale))
  return { width: pixels(widthMm), height: pixels(heightMm) }
}

/** What the picture is called when it is downloaded. */
export function artImageName(sourceName: string | null): string {
  const name = (sourceName ?? 'art').replace(/^.*[/\\]/s, '').replace(/\.[^.]+$/s, '')
  return `${name || 'art'}-board.png`
}
