import { child, children, num, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, rect, type Point } from '@orvenix/common/polygons'
import { cornersOf, flag, lineWidth, plainText, pointOf, textOf, textStyle } from '../read.ts'
import { filled, line, type Drawn, type PathPoint, type Shape } from '../shapes.ts'
import { textShapes } from '../stroke-text.ts'
import type { LayerNames } from './scene.ts'

/** Texts, text boxes and dimensions that stand directly on a board. */
export function readTexts(root: KicadList, layers: LayerNames): Drawn[] {
  const readers: Record<string, ((item: KicadList) => Shape[]) | undefined> = {
    gr_text: (item) => boardText(item, plainText(item[1])),
    gr_text_box: textBox,
    dimension,
  }
  return root.flatMap((item) => {
    const layer = typeof item === 'string' ? undefined : layers.get(textOf(item, 'layer'))
    if (typeof item === 'string' || !layer) return []
    return (readers[String(item[0])]?.(item) ?? []).map((shape) => ({ ...shape, layer }))
  })
}

/** A text's lines. Texts in fonts of the designer's computer bring their outlines along. */
export function boardText(item: KicadList, text: string): Shape[] {
  const cached = child(item, 'render_cache')
  if (cached) return children(cached, 'polygon').map((polygon) => filled(cornersOf(polygon)))
  return textShapes({ ...textStyle(item, 1), text })
}

function textBox(item: KicadList): Shape[] {
  const box = child(item, 'start')
    ? [pointOf(item, 'start'), pointOf(item, 'end')]
    : cornersOf(item).map(([x, y]): Point => [x, y])
  const { minX, minY, maxX, maxY } = bounds([box])
  const style = textStyle(item, 1)
  const margin = style.height * 0.75
  const x = { left: minX + margin, center: (minX + maxX) / 2, right: maxX - margin }[style.horizontal]
  const y = { top: minY + margin, center: (minY + maxY) / 2, bottom: maxY - margin }[style.vertical]
  const text = textShapes({ ...style, x, y, angle: num(item, 'angle'), text: plainText(item[1]) })
  if (!flag(item, 'border')) return text
  return [{ points: rect([minX, minY], [maxX, maxY]), closed: true, filled: false, width: lineWidth(item) }, ...text]
}

function dimension(item: KicadList): Shape[] {
  const texts = children(item, 'gr_text').flatMap((text) => boardText(text, plainText(text[1])))
  const width = num(child(item, 'style') ?? item, 'thickness', 1, num(item, 'width', 1, 0.15))
  return [...dimensionLines(item).map((points) => line(points, width)), ...texts]
}

function dimensionLines(item: KicadList): PathPoint[][] {
  const [start, end] = cornersOf(item)
  if (!start || !end) {
    // Older boards list every line.
    return item.flatMap((part) => {
      const drawn = typeof part !== 'string' && /^(feature|crossbar|arrow)/.test(String(part[0]))
      return drawn ? [cornersOf(part)] : []
    })
  }
  const height = num(item, 'height')
  if (!height) return [[start, end]]
  const between = (from: PathPoint, to: PathPoint): PathPoint[][] => [
    [start, from],
    [end, to],
    [from, to],
  ]
  if (textOf(item, 'type') === 'orthogonal') {
    if (num(item, 'orientation')) return between([start[0] + height, start[1]], [start[0] + height, end[1]])
    return between([start[0], start[1] + height], [end[0], start[1] + height])
  }
  const along = Math.atan2(end[1] - start[1], end[0] - start[0])
  const [dx, dy] = [-Math.sin(along) * height, Math.cos(along) * height]
  return between([start[0] + dx, start[1] + dy], [end[0] + dx, end[1] + dy])
}
