import type { Box } from '@orvenix/common/polygons'

/** In pixels: language models see no more of a picture. */
const LONGEST_SIDE = 1500

/** A picture as language models can see it: they know no SVG. `box` chooses a part of a drawing, in its own units. */
export async function pictureForModels(data: Buffer, box?: Box): Promise<Buffer> {
  const { default: sharp } = await import('sharp') // takes long to load, and few sessions need it
  const drawing = data.subarray(0, 1000).toString().includes('<svg') ? data.toString() : undefined
  const image = drawing === undefined ? sharp(data) : sharp(Buffer.from(sized(drawing, box)), { unlimited: true })
  return image
    .resize({ width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside', withoutEnlargement: true })
    .flatten({ background: 'white' })
    .png({ palette: true })
    .toBuffer()
}

/** Drawn in its final size, since lines and letters blur when they are shrunk or grown afterwards. */
function sized(svg: string, box?: Box): string {
  const [, own = ''] = /viewBox="([^"]+)"/.exec(svg) ?? []
  const whole = own.split(/[\s,]+/).map(Number)
  const [x = 0, y = 0, width = 1, height = 1] = box
    ? [box.minX, box.minY, box.maxX - box.minX, box.maxY - box.minY]
    : whole
  const scale = LONGEST_SIDE / Math.max(width, height)
  return svg.replace(/<svg[^>]*>/, (head) => {
    const rest = head.replaceAll(/\s(?:width|height|viewBox)="[^"]*"/g, '')
    return rest.replace(
      '<svg',
      `<svg viewBox="${x} ${y} ${width} ${height}" width="${Math.round(width * scale)}" height="${Math.round(height * scale)}"`,
    )
  })
}
