import { bounds, joinPieces, rect, type Polygon } from '@orvenix/common/polygons'
import { isBareHole } from '../pcb/pads.ts'
import type { BoardPart } from '../pcb/scene.ts'
import { closedWay } from '../shapes.ts'

/** What stands on the board where a part is: a block over the outline that its footprint shows. */
export interface PartBody {
  outline: Polygon
  height: number
}

/** Whether a footprint stands for something that is fitted, and not for a hole, a mark or printed copper. */
export function isFitted({ pads, attributes }: BoardPart): boolean {
  // Neither bought nor placed: test points, jumpers of solder, and holes with copper around them.
  const isPrinted = attributes.includes('exclude_from_bom') && attributes.includes('exclude_from_pos_files')
  return pads.some((pad) => !isBareHole(pad) && pad.number !== '') && !attributes.includes('board_only') && !isPrinted
}

/** What a part is called in models of the board. */
export const nodeName = ({ ref, footprint }: BoardPart): string => ref || footprint

/** A part's body; none when the footprint shows neither a body nor the room for one. */
export function partBody(part: BoardPart): PartBody | undefined {
  const drawn = part.drawings.filter(({ layer }) => layer.endsWith('.Fab'))
  const ways = drawn.map(closedWay)
  const { minX, minY, maxX, maxY } = bounds(ways)
  const outline =
    largest(joinPieces(ways).loops) ??
    (part.hasCourtyard ? largest(part.contours) : undefined) ??
    (maxX > minX && maxY > minY ? rect([minX, minY], [maxX, maxY]) : undefined)
  return outline && { outline, height: bodyHeight(part, outline) }
}

const size = (polygon: Polygon) => {
  const { minX, minY, maxX, maxY } = bounds([polygon])
  return { width: maxX - minX, depth: maxY - minY }
}

function largest(polygons: Polygon[]): Polygon | undefined {
  const area = (polygon: Polygon) => size(polygon).width * size(polygon).depth
  return polygons.toSorted((a, b) => area(b) - area(a))[0]
}

/** In millimetres: as the footprint's name says ("H9.0mm"), or else as parts of this size mostly are. */
function bodyHeight(part: BoardPart, outline: Polygon): number {
  const named = /_H(\d+(?:\.\d+)?)mm/.exec(part.footprint)
  if (named) return Number(named[1])
  const { width, depth } = size(outline)
  const narrow = Math.min(width, depth)
  const stands = part.pads.some((pad) => pad.type === 'thru_hole')
  const [least, most] = stands ? [2.5, 11] : [0.35, 1.8]
  return Math.min(most, Math.max(least, narrow * (stands ? 0.8 : 0.5)))
}
