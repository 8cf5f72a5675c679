import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { convertImage } from '@orvenix/model/artwork/convert'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import { paintPreview } from '../preview-picture.ts'

const DOTS_PER_MM = 300 / 25.4
const LONGEST_SIDE = 4096

/** A picture of the finished board. Fails with a sentence for the user. */
export async function buildArtPng(image: ArtGrayImage, raw: RawArtOptions): Promise<Blob> {
  const conversion = convertImage(image, raw)
  const { widthMm, heightMm } = conversion.options
  const picture = paintPreview(conversion, artImageSize(widthMm, heightMm), true)
  return picture.convertToBlob({ type: 'image/png' }).catch(() => {
    throw new Error('Could not encode the board image as PNG.')
  })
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
