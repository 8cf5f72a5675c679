/*
 * Captures a window or a region of it, shrinks the picture if asked and returns it as base64 with
 * its final size. The options are checked before the capture, so a bad request is refused without
 * one.
 */
import type { Rect } from '../shell/shell.ts'
import { BridgeError, type BridgeWindow, num, obj, str } from './protocol.ts'

const JPEG_QUALITY = 80

export async function screenshot(window: BridgeWindow, body: Record<string, unknown>) {
  // A region that is present but unusable, such as null, becomes an empty object and is refused,
  // instead of quietly giving the whole window.
  const region = 'region' in body ? readRegion(obj(body['region'])) : undefined
  const scale = num(body['scale']) ?? 1
  if (scale < 0.1 || scale > 1) throw new BridgeError(400, 'scale must be within 0.1–1')
  const format = str(body['format']) ?? 'png'
  if (format !== 'png' && format !== 'jpeg') throw new BridgeError(400, 'format must be png or jpeg')

  const picture = await window.capture(region)
  if (picture.width === 0 || picture.height === 0) {
    throw new BridgeError(503, 'window produced an empty capture (hidden or not painted yet)')
  }
  // Keeps at least one pixel: a length of 4 at scale 0.1 would round to 0.
  const scaled = (length: number) => Math.max(1, Math.round(length * scale))
  const image = scale < 1 ? await picture.resize(scaled(picture.width), scaled(picture.height)) : picture
  const bytes = await image.encode(format, JPEG_QUALITY)
  const { width, height } = image
  return { mime: `image/${format}`, base64: bytes.toString('base64'), width, height, windowId: window.id }
}

function readRegion(region: Record<string, unknown>): Rect {
  const [x, y, width, height] = ['x', 'y', 'width', 'height'].map((name) => num(region[name]))
  // `x` and `y` may be 0, so they are compared with undefined, while `!width` refuses both a
  // missing width and 0.
  if (x === undefined || y === undefined || !width || width < 0 || !height || height < 0) {
    throw new BridgeError(400, 'region needs numeric x, y, width > 0, height > 0')
  }
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) }
}
