import { MAX_ARTWORK_IMAGE_BYTES } from '@orvenix/model/board-artwork'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import type { DecodeRequest } from '../geometry/decode-image.ts'
import type { DecodeReply } from '../geometry/decode-worker.ts'
import { isPng, MAX_PIXELS } from '../geometry/decode-png.ts'
import { callWorker } from '../../kit/worker-call.ts'

type ImageMime = 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp'

/** What kind of picture it is, whatever its name says. */
export function sniffImageMime(bytes: Uint8Array): ImageMime | null {
  const text = (start: number, end: number) => String.fromCharCode(...bytes.subarray(start, end))
  if (isPng(bytes)) return 'image/png'
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return 'image/jpeg'
  if (text(0, 3) === 'GIF') return 'image/gif'
  return text(0, 3) === 'RIF' && text(8, 10) === 'WE' ? 'image/webp' : null
}

/** What the decoding worker has copied, by the image. */
const copies = new WeakMap<ArtGrayImage, ArtGrayImage>()

/** To be handed on to another worker. The page would stand still while it copied a large image itself. */
export function takeCopy(image: ArtGrayImage): ArtGrayImage {
  const copy = copies.get(image) ?? structuredClone(image)
  copies.delete(image)
  return copy
}

const TOO_MANY_PIXELS = 'This image has more than 100 million pixels. Save it with fewer and choose it again.'
const TOO_SLOW = 'Reading this image took too long. Try again when the computer is less busy, or choose a smaller one.'
/** What says by itself what to do. All else comes from decoders. */
export const REFUSALS: readonly string[] = [TOO_MANY_PIXELS, TOO_SLOW]

/** A picture as artwork is made of it and as it is shown, decoded beside the page. */
export async function decodeImage(picture: Blob): Promise<{ image: ArtGrayImage; shown: Blob }> {
  if (picture.size > MAX_ARTWORK_IMAGE_BYTES) throw new Error('image is larger than 12 MB')
  const start = new Uint8Array(await picture.slice(0, 16).arrayBuffer())
  const file = picture.slice(0, picture.size, sniffImageMime(start) ?? 'image/jpeg')
  const pixels = await pixelsOf(file)
  if (pixels && pixels > MAX_PIXELS) throw new Error(TOO_MANY_PIXELS)
  const failed = 'could not decode image'
  const reply = await callWorker<DecodeReply>(
    () => new Worker(new URL('../geometry/decode-worker.ts', import.meta.url), { type: 'module' }),
    { file, isSafe: pixels !== null } satisfies DecodeRequest,
    { messages: { failed, timedOut: TOO_SLOW, cancelled: failed } },
  )
  if ('error' in reply) throw new Error(reply.error)
  const { image, shown, copy } = reply
  copies.set(image, copy)
  return { image, shown }
}

/** An image element reads how large the picture is, and unpacks it only when it is drawn. Null when it can't. */
async function pixelsOf(picture: Blob): Promise<number | null> {
  const src = URL.createObjectURL(picture)
  try {
    return await new Promise<number>((resolve, reject) => {
      const image = new Image()
      image.onload = () => resolve(image.naturalWidth * image.naturalHeight)
      image.onerror = reject
      image.src = src
    })
  } catch {
    return null
  } finally {
    URL.revokeObjectURL(src)
  }
}

async function grayToPng({ width, height, pixels }: ArtGrayImage): Promise<Blob> {
  const context = new OffscreenCanvas(width, height).getContext('2d')
  if (!context) throw new Error('could not encode preview')
  const image = context.createImageData(width, height)
  for (let index = 0, at = 0; index < pixels.length; index++) {
    const gray = pixels[index]!
    image.data[at++] = gray
    image.data[at++] = gray
    image.data[at++] = gray
    image.data[at++] = 255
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
