import type { ArtGrayImage } from '../geometry/artwork.ts'
import { checkPixels, decodePng, isPng, type RgbaRaster } from './image-intake-png.ts'

const MAX_BYTES = 12 * 1024 * 1024

type ImageMime = 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'

/** What kind of picture it is, whatever its name says. */
export function sniffImageMime(bytes: Uint8Array): ImageMime | null {
  const text = (start: number, end: number) => String.fromCharCode(...bytes.subarray(start, end))
  if (isPng(bytes)) return 'image/png'
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return 'image/jpeg'
  if (text(0, 3) === 'GIF') return 'image/gif'
  return text(0, 3) === 'RIF' && text(8, 10) === 'WE' ? 'image/webp' : null
}

/** A picture as artwork is made of it. Of a moving one it is the first. */
export async function decodeGray(bytes: Uint8Array<ArrayBuffer>): Promise<ArtGrayImage> {
  const raster = await decodeRaster(bytes)
  return { ...rgbaToGray(raster), rgba: raster.data }
}

export async function decodeRaster(bytes: Uint8Array<ArrayBuffer>): Promise<RgbaRaster> {
  if (bytes.length > MAX_BYTES) throw new Error('image is larger than 12 MB')
  if (typeof createImageBitmap === 'function' && typeof OffscreenCanvas === 'function') {
    try {
      return await decodeViaBitmap(bytes)
    } catch {
      // Our own decoder is more patient, or says what is wrong.
    }
  }
  if (isPng(bytes)) return decodePng(bytes)
  throw new Error('only PNG is supported in this environment; JPEG, WebP and GIF need a browser or the desktop Art tab')
}

async function decodeViaBitmap(bytes: Uint8Array<ArrayBuffer>): Promise<RgbaRaster> {
  const picture = new Blob([bytes], { type: sniffImageMime(bytes) ?? 'image/jpeg' })
  await checkSize(picture)
  const bitmap = await createImageBitmap(picture)
  try {
    const { width, height } = bitmap
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })
    if (!context) throw new Error('could not decode image')
    context.drawImage(bitmap, 0, 0)
    return { width, height, data: new Uint8Array(context.getImageData(0, 0, width, height).data.buffer) }
  } finally {
    bitmap.close()
  }
}

/** An image element reads how large the picture is, and unpacks it only when it is drawn. */
async function checkSize(picture: Blob): Promise<void> {
  const src = URL.createObjectURL(picture)
  try {
    const { naturalWidth, naturalHeight } = await new Promise<HTMLImageElement>((resolve, reject) => {
      const image = new Image()
      image.onload = () => resolve(image)
      image.onerror = () => reject(new Error('could not decode image'))
      image.src = src
    })
    checkPixels(naturalWidth, naturalHeight)
  } finally {
    URL.revokeObjectURL(src)
  }
}

/** As it looks on white paper. */
function rgbaToGray({ width, height, data }: RgbaRaster): ArtGrayImage {
  const pixels = new Uint8Array(width * height)
  for (let index = 0, at = 0; index < pixels.length; index++, at += 4) {
    const luma = 0.299 * data[at]! + 0.587 * data[at + 1]! + 0.114 * data[at + 2]!
    const alpha = data[at + 3]! / 255
    pixels[index] = Math.round(luma * alpha + 255 * (1 - alpha))
  }
  return { width, height, pixels }
}

async function grayToPng({ width, height, pixels }: ArtGrayImage): Promise<Blob> {
  const context = new OffscreenCanvas(width, height).getContext('2d')
  if (!context) throw new Error('could not encode preview')
  const image = context.createImageData(width, height)
  for (let index = 0; index < pixels.length; index++) {
    image.data.fill(pixels[index]!, index * 4, index * 4 + 3)
    image.data[index * 4 + 3] = 255
  }
  context.putImageData(image, 0, 0)
  return context.canvas.convertToBlob({ type: 'image/png' }).catch(() => {
    throw new Error('could not encode PNG')
  })
}

/** The image as a file that can be uploaded as a sketch. */
export async function buildSketchPngFile(
  image: ArtGrayImage,
  sourceName: string | null,
  encode: (image: ArtGrayImage) => Promise<Blob> = grayToPng,
): Promise<File> {
  return new File([await encode(image)], sketchPngUploadName(sourceName), { type: 'image/png' })
}

export function sketchPngUploadName(sourceName: string | null): string {
  const name = (sourceName ?? 'art.png').replace(/^.*\//s, '')
  return `${name.replace(/(?<=.)\.[^.]*$/s, '') || 'art'}.png`
}
