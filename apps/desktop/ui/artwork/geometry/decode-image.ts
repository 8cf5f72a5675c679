import { type ArtGrayImage, grayOf, LONGEST_SIDE } from '@orvenix/model/artwork/artwork'
import { decodePng, isPng, type RgbaRaster } from './decode-png.ts'

/** What the page asks of the worker. Without `isSafe` the browser's decoder may meet a picture that would fill the memory. */
export interface DecodeRequest {
  file: Blob
  isSafe: boolean
}

/** A picture as artwork is made of it. Of a moving one it is the first. */
export async function decodeImage({ file, isSafe }: DecodeRequest): Promise<ArtGrayImage & { rgba: Uint8Array }> {
  const bitmap = await (isSafe ? createImageBitmap(file).catch(() => decodeByHand(file)) : decodeByHand(file))
  const raster = reduced(bitmap)
  bitmap.close()
  return { ...grayOf(raster), rgba: raster.data }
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

function reduced(bitmap: ImageBitmap): RgbaRaster {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(bitmap.width, bitmap.height))
  const [width, height] = [bitmap.width, bitmap.height].map((side) => Math.max(1, Math.round(side * scale)))
  const context = new OffscreenCanvas(width!, height!).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('could not decode image')
  context.imageSmoothingQuality = 'high'
  context.drawImage(bitmap, 0, 0, width!, height!)
  return {
    width: width!,
    height: height!,
    data: new Uint8Array(context.getImageData(0, 0, width!, height!).data.buffer),
  }
}
