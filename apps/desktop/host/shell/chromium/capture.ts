/*
 * Takes one screenshot of the whole page and returns an image that keeps it, cut to a region if
 * one is given. Resizing only notes a new target size; cutting, scaling and converting wait for
 * `encode`, which has the page redraw the picture over the link.
 */
import type { BridgeImage, Rect } from '../shell.ts'
import type { PageCommands } from './connection.ts'
import type { PageLink } from './page-link.ts'

/** The page's picture in page pixels, however many pixels of the screen one of them takes. */
export async function capturePage(page: PageCommands, link: PageLink, region?: Rect): Promise<BridgeImage> {
  const [{ data: picture }, ratio] = await Promise.all([
    page('Page.captureScreenshot', { format: 'png' }), // a part or a scale would make the visible window flicker
    page('Runtime.evaluate', { expression: 'devicePixelRatio', returnByValue: true }),
  ])
  // The picture comes in screen pixels: at a ratio of 2, one of 2880 × 1840 makes a page of 1440 ×
  // 920.
  const size = pngSize(picture)
  const scale = Number(ratio.result.value)
  const whole = { x: 0, y: 0, width: Math.round(size.width / scale), height: Math.round(size.height / scale) }
  const part = region ? overlap(region, whole) : whole

  const image = (width: number, height: number): BridgeImage => ({
    width,
    height,
    // Each size is drawn from the first picture, so repeated resizing doesn't add up losses.
    resize: async (newWidth, newHeight) => image(newWidth, newHeight),
    async encode(type, quality) {
      // Only an uncut PNG at full screen resolution goes out as it came; at a ratio of 2 even the
      // unresized image is redrawn.
      if (type === 'png' && !region && width === size.width && height === size.height) {
        return Buffer.from(picture, 'base64')
      }
      const source = {
        x: part.x * scale,
        y: part.y * scale,
        partWidth: part.width * scale,
        partHeight: part.height * scale,
      }
      const drawn = await link.call('redraw', picture, { ...source, width, height }, `image/${type}`, quality / 100)
      return Buffer.from(drawn, 'base64')
    },
  })
  return image(part.width, part.height)
}

/** Width and height stand at the same place of every PNG. */
function pngSize(base64: string): { width: number; height: number } {
  // 32 base64 characters give 24 bytes, just enough for the two numbers at 16 and 20.
  const header = Buffer.from(base64.slice(0, 32), 'base64')
  return { width: header.readUInt32BE(16), height: header.readUInt32BE(20) }
}

function overlap(a: Rect, b: Rect): Rect {
  const x = Math.max(a.x, b.x)
  const y = Math.max(a.y, b.y)
  // Without the 0, rectangles that don't meet would get a negative size.
  const width = Math.max(0, Math.min(a.x + a.width, b.x + b.width) - x)
  const height = Math.max(0, Math.min(a.y + a.height, b.y + b.height) - y)
  return { x, y, width, height }
}
