import type { Point } from '@orvenix/common/polygons'
import type { SheetDrawing } from '../ink.ts'
import { short } from '../svg.ts'

/** Draws a PNG around a place; other pictures are left out. */
export function drawPicture(drawing: SheetDrawing, png: Buffer, [x, y]: Point, scale: number, dotsPerInch = 300): void {
  if (png.length < 33 || png.toString('latin1', 1, 4) !== 'PNG') return
  const dot = (scale * 25.4) / dotsPerInch
  const [width, height] = [png.readUInt32BE(16) * dot, png.readUInt32BE(20) * dot]
  const place = `x="${short(x - width / 2)}" y="${short(y - height / 2)}" width="${short(width)}" height="${short(height)}"`
  drawing.place(`<image ${place} href="data:image/png;base64,${png.toString('base64')}"/>`)
}

/** The resolution that a PNG states. KiCad counts whole dots to the centimetre, and then to the inch. */
export function statedResolution(png: Buffer): number | undefined {
  for (let at = 8; at + 17 <= png.length; at += 12 + png.readUInt32BE(at)) {
    const kind = png.toString('latin1', at + 4, at + 8)
    if (kind === 'IDAT') break
    if (kind === 'pHYs' && png[at + 16] === 1) {
      return Math.round(Math.trunc(png.readUInt32BE(at + 8) / 100) * 2.54) || undefined
    }
  }
  return undefined
}
