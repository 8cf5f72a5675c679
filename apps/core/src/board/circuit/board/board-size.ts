import { child, children, type KicadList, type KicadNode, num, val } from '@orvenix/common/kicad/tree'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import type { Circuit } from '../circuit.ts'
import type { FootprintLibrary } from '../parts/footprint-library.ts'
import { type Box, extent } from './part-room.ts'

const POINTS = new Set(['start', 'mid', 'end', 'xy'])
/** In millimetres: a zone whose corners all lie so near to the board's edges fills it. */
const INSET = 2

/** In millimetres: what a part needs around it for its tracks. */
const AROUND = 3.5

/** Rather wide than high: the longest part lies along the width. */
export async function usualSize({ parts }: Circuit, footprints: FootprintLibrary) {
  const nodes = await Promise.all(parts.map(({ footprint }) => footprints.find(footprint)))
  const sizes = nodes.flatMap((node) => {
    if (!node) return []
    const [left, top, right, bottom] = extent(node, '.Fab', '.Cu')
    return [[right - left, bottom - top].toSorted((a, b) => b - a) as [long: number, short: number]]
  })
  const area = sizes.reduce((sum, [long, short]) => sum + (long + AROUND) * (short + AROUND), 0)
  const most = (side: 0 | 1) => Math.max(...sizes.map((size) => size[side]))
  const width = Math.max(Math.sqrt(area * 1.5), most(0) + 8, 22.5)
  const height = Math.max(area / width, most(1) + 4, 15)
  return { width: Math.ceil(width / 5) * 5, height: Math.ceil(height / 5) * 5 }
}

/** Moves the right and the lower edge of a rectangular board, with the zones that fill it. All else stays. */
export function withSize(
  board: KicadList,
  [left, top, right, bottom]: Box,
  size: { width: number; height: number },
): KicadList {
  const [right2, down2] = [left + size.width - right, top + size.height - bottom]
  if (Math.abs(right2) < 0.001 && Math.abs(down2) < 0.001) return board
  const isAtEdge = ([x, y]: number[], reach = 0.01) =>
    [x! - left, x! - right, y! - top, y! - bottom].some((far) => Math.abs(far) < reach)
  /** Everything in the right and the lower half moves, so that corners keep their form. */
  const moved = (item: KicadList): KicadList =>
    item.flatMap((entry): KicadNode[] => {
      if (typeof entry === 'string') return [entry]
      if (entry[0] === 'filled_polygon') return []
      if (!POINTS.has(String(entry[0]))) return [moved(entry)]
      const [x, y] = [Number(entry[1]), Number(entry[2])]
      const at = [x > (left + right) / 2 ? x + right2 : x, y > (top + bottom) / 2 ? y + down2 : y]
      return [[String(entry[0]), ...at.map((value) => String(Math.round(value * 1e6) / 1e6))]]
    })
  const endsOf = (item: KicadList) => ['start', 'end'].map((head) => [num(item, head), num(item, head, 2)])
  const edge = board.filter(
    (item): item is KicadList =>
      /^gr_(?:line|arc|rect)$/.test(String(item[0])) &&
      val(child(item as KicadList, 'layer')?.[1]) === OUTLINE_LAYER &&
      endsOf(item as KicadList).some((place) => isAtEdge(place)),
  )
  if (edge.length === 0 || !edge.flatMap(endsOf).every((place) => isAtEdge(place)))
    throw new Error("The board isn't a rectangle. Change its edge in KiCad.")
  const fills = (zone: KicadList) => {
    const corners = children(child(child(zone, 'polygon') ?? [], 'pts') ?? [], 'xy')
    const places = corners.map(([, x, y]) => [Number(x), Number(y)])
    return places.every((place) => isAtEdge(place, INSET)) && places.length > 0
  }
  return board.map((item) =>
    typeof item !== 'string' && (edge.includes(item) || (item[0] === 'zone' && fills(item))) ? moved(item) : item,
  )
}
