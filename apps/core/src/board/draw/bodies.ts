import { child } from '@orvenix/common/kicad/tree'
import { bounds, joinPieces, rect, type Polygon } from '@orvenix/common/polygons'
import { isBareHole, wirePads } from '../pcb/pads.ts'
import type { BoardPart } from '../pcb/scene.ts'
import { closedWay } from '../shapes.ts'

/** What stands on the board where a part is: a block over the outline that its footprint shows. */
export interface PartBody {
  outline: Polygon
  height: number
}

/** What test points, jumpers of solder, and holes with copper around them are marked with, in all versions of KiCad. */
const UNFITTED = ['exclude_from_bom', 'exclude_from_pos_files', 'virtual']

/** What nobody fits, whatever its footprint shows. */
const LEFT_OUT = ['board_only', 'dnp']

/** Whether a footprint stands for something that is fitted, and not for a hole, a mark or printed copper. */
export function isFitted({ pads, drawings, attributes, node }: BoardPart): boolean {
  if (LEFT_OUT.some((mark) => attributes.includes(mark))) return false
  if (!pads.some((pad) => !isBareHole(pad) && pad.number !== '')) return false
  if (child(node, 'model')) return true
  if (pads.length === 1 || UNFITTED.some((mark) => attributes.includes(mark))) return false
  const isSoldered = pads.some(({ hole, layers }) => hole || layers.some((layer) => layer.endsWith('.Paste')))
  return isSoldered || drawings.some(({ layer }) => layer.endsWith('.Fab'))
}

/** What a part is called in models of the board. */
export const nodeName = ({ ref, footprint }: BoardPart): string => ref || footprint

/** A part's body; none when the footprint shows neither a body nor the room for one. */
export function partBody(part: BoardPart): PartBody | undefined {
  const drawn = part.drawings.filter(({ layer }) => layer.endsWith('.Fab'))
  const ways = drawn.map(closedWay)
  const { minX, minY, maxX, maxY } = bounds(ways)
  const around = maxX > minX && maxY > minY ? rect([minX, minY], [maxX, maxY]) : undefined
  const closed = largest(joinPieces(ways).loops)
  // The line around some bodies has gaps at the pads: what closes there is only a mark.
  const isMark = closed && around && area(closed) * MARKS < area(around)
  const outline = isMark ? around : (closed ?? (part.hasCourtyard ? largest(part.contours) : undefined) ?? around)
  return outline && { outline, height: bodyHeight(part, outline) }
}

/** So many marks have room on a body. */
const MARKS = 4

const size = (polygon: Polygon) => {
  const { minX, minY, maxX, maxY } = bounds([polygon])
  return { width: maxX - minX, depth: maxY - minY }
}

const area = (polygon: Polygon) => size(polygon).width * size(polygon).depth

function largest(polygons: Polygon[]): Polygon | undefined {
  return polygons.toSorted((a, b) => area(b) - area(a))[0]
}

/** In millimetres: as the footprint's name says ("H9.0mm"), or else as parts of this size mostly are. */
function bodyHeight(part: BoardPart, outline: Polygon): number {
  const named = /_H(\d+(?:\.\d+)?)mm/.exec(part.footprint)
  if (named) return Number(named[1])
  const { width, depth } = size(outline)
  const narrow = Math.min(width, depth)
  const stands = wirePads(part.pads).length > 0
  const [least, most] = stands ? [2.5, 11] : [0.35, 1.8]
  return Math.min(most, Math.max(least, narrow * (stands ? 0.8 : 0.5)))
}
