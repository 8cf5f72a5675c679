import { child, type KicadList } from '@orvenix/common/kicad/tree'
import { bounds, rect, type Box, type Point } from '@orvenix/common/polygons'
import { flag } from './read.ts'
import { line, type Shape } from './shapes.ts'

/** The frame of a table and the lines between its cells, each with the list that tells how it is drawn. */
export function tableLines(table: KicadList, cells: Box[]): { shape: Shape; look: KicadList }[] {
  const [border = [], separators = []] = [child(table, 'border'), child(table, 'separators')]
  const corners = cells.flatMap((cell): Point[] => [
    [cell.minX, cell.minY],
    [cell.maxX, cell.maxY],
  ])
  const all = bounds([corners])
  const frame = { ...line(rect([all.minX, all.minY], [all.maxX, all.maxY]), 0), closed: true }
  const between = cells.flatMap(({ minX, minY, maxX, maxY }) => {
    const isHeader = minY === all.minY && flag(border, 'header')
    const below = isHeader ? border : flag(separators, 'rows') && separators
    const aside = maxX < all.maxX && flag(separators, 'cols') && separators
    return [
      aside && { shape: line([[maxX, minY] as Point, [maxX, maxY] as Point], 0), look: aside },
      maxY < all.maxY && below && { shape: line([[minX, maxY] as Point, [maxX, maxY] as Point], 0), look: below },
    ].filter((found) => found !== false)
  })
  return [...(flag(border, 'external') ? [{ shape: frame, look: border }] : []), ...between]
}

/** Cells that another one covers have no size of their own. */
export const tableCells = (table: KicadList): KicadList[] =>
  (child(table, 'cells') ?? []).filter(
    (cell): cell is KicadList => typeof cell !== 'string' && Number(child(cell, 'span')?.[1] ?? 1) > 0,
  )
