/*
 * Cuts a rectangle out of a base64 picture, scales it to the wanted size and gives it back as
 * base64 in the wanted format.
 */
import { base64ToBytes, bytesToBase64 } from '@orvenix/common/base64'
import type { PageFunctions } from '../../contract/start-script.ts'

export const redraw: PageFunctions['redraw'] = async (picture, part, type, quality) => {
  const whole = new Blob([base64ToBytes(picture)])
  const bitmap = await createImageBitmap(whole, part.x, part.y, part.partWidth, part.partHeight)
  const canvas = new OffscreenCanvas(part.width, part.height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('The picture could not be drawn.')
  context.imageSmoothingQuality = 'high'
  context.drawImage(bitmap, 0, 0, part.width, part.height)
  // The pixels are on the canvas by now, so the bitmap's memory is released at once instead of at
  // some later garbage collection.
  bitmap.close()
  const result = await canvas.convertToBlob({ type, quality })
  return bytesToBase64(new Uint8Array(await result.arrayBuffer()))
}
