import { type Box, boxAround, grown } from '@orvenix/common/polygons'
import type { PlacementSession } from '../geometry/board/session.ts'
import { worldBounds } from '../geometry/collisions/parts.ts'

/** What is brought into sight: parts, or a reserved area with its margin. Without any it is the board with all parts. */
export function framedBox({ parts, board, reservedAreas = [] }: PlacementSession, ids: readonly string[]): Box {
  const area = reservedAreas.find(({ id }) => ids.includes(id))
  if (area) return grown(boxOf(area), area.margin)
  const chosen = parts.filter(({ id }) => ids.includes(id))
  return boxAround(chosen.length > 0 ? chosen.map(worldBounds) : [boxOf(board), ...parts.map(worldBounds)])
}

const boxOf = ({ x, y, w, h }: { x: number; y: number; w: number; h: number }): Box => ({
  minX: x,
  minY: y,
  maxX: x + w,
  maxY: y + h,
})
