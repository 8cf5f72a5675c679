import type { Box } from '@orvenix/common/polygons'
import { pathData, type PathPoint, type Shape } from './shapes.ts'

export function short(value: number): string {
  const rounded = Math.round(value * 1000) / 1000
  return Number.isFinite(rounded) ? String(rounded) : '0'
}

/** An SVG document whose units are millimetres. */
export function svgDocument(box: Box, content: string, attributes = ''): string {
  const [width, height] = [short(box.maxX - box.minX), short(box.maxY - box.minY)]
  const frame = `viewBox="${short(box.minX)} ${short(box.minY)} ${width} ${height}"`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}mm" height="${height}mm" ${frame}${attributes}>${content}</svg>\n`
}

/** A group in one colour. Its shapes bring only their widths. */
export function coloured(colour: string, content: string, more = ''): string {
  if (!content) return ''
  return `<g style="fill:${colour};stroke:${colour};stroke-linecap:round;stroke-linejoin:round${more}">${content}</g>`
}

/**
 * Path elements for shapes. Lines of one width share an element, which keeps large boards small; filled areas don't, since
 * two that overlap would leave a hole where they run in opposite directions.
 */
export function paths(shapes: Shape[]): string {
  const lines = new Map<number, string>()
  let areas = ''
  for (const shape of shapes) {
    if (shape.holes)
      areas += `<path fill-rule="evenodd" ${strokeWidth(shape.width)} d="${pierced(shape, shape.holes)}"/>`
    else if (shape.filled) areas += `<path ${strokeWidth(shape.width)} d="${pathData(shape)}"/>`
    else lines.set(shape.width, (lines.get(shape.width) ?? '') + pathData(shape))
  }
  for (const [width, data] of lines) areas += `<path fill="none" ${strokeWidth(width)} d="${data}"/>`
  return areas
}

const pierced = (shape: Shape, holes: PathPoint[][]) =>
  pathData(shape) + holes.map((points) => pathData({ points, closed: true })).join('')

export const strokeWidth = (width: number) => (width > 0 ? `stroke-width="${short(width)}"` : 'stroke="none"')
