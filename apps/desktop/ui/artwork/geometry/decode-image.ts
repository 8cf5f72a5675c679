import { type ArtGrayImage, grayOf, LONGEST_SIDE } from '@orvenix/model/artwork/artwork'
import { decodePng, isPng, type RgbaRaster } from './decode-png.ts'

/** What the page asks of the worker. Without `isSafe` the browser's decoder may meet a picture that would fill the memory. */
export interface DecodeRequest {
  file: Blob
  isSafe: boolean
}

export interface DecodedImage {
  image: ArtGrayImage & { rgba: Uint8Array }
  /** To be shown as the source: unpacking a photo of many pixels, the page would stand still for seconds. */
  shown: Blob
}

/** A picture as artwork is made of it. Of a moving one it is the first. */
export async function decodeImage({ file, isSafe }: DecodeRequest): Promise<DecodedImage> {
  const bitmap = await (isSafe ? createImageBitmap(file).catch(() => decodeByHand(file)) : decodeByHand(file))
  const canvas = reduced(bitmap)
  const shown = canvas.width < bitmap.width ? await canvas.convertToBlob({ type: 'image/webp' }) : file
  bitmap.close()
  const raster = rasterOf(canvas)
  return { image: { ...grayOf(raster), rgba: raster.data }, shown }
}

/** Our own decoder is more patient, or says what is wrong. */
async function decodeByHand(file: Blob): Promise<ImageBitmap> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  if (!isPng(bytes)) {
    throw new Error(
      'only PNG is supported in this environment; JPEG, WebP and GIF need a browser or the desktop Art tab',
    )
  }
  const { width, height, data } = decodePng(bytes)
  return createImageBitmap(new ImageData(new Uint8ClampedArray(data.buffer), width, height))
}

function reduced(bitmap: ImageBitmap): OffscreenCanvas {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(bitmap.width, bitmap.height))
  const [width, height] = [bitmap.width, bitmap.height].map((side) => Math.max(1, Math.round(side * scale)))
  const context = contextOf(new OffscreenCanvas(width!, height!))
  context.imageSmoothingQuality = 'high'
  context.drawImage(bitmap, 0, 0, width!, height!)
  return context.canvas
}

function rasterOf(canvas: OffscreenCanvas): RgbaRaster {
  const { width, height } = canvas
  return { width, height, data: new Uint8Array(contextOf(canvas).getImageData(0, 0, width, height).data.buffer) }
}

function contextOf(canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D {
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('could not decode image')
  return context
}
