import { worldPoint } from '@orvenix/common/kicad/pose'
import { isAntenna, isConnector } from '@orvenix/model/pin-map'
import { type PlacementPart, type PlacementSession, partOnBoard } from '../board/session.ts'
import { boardConflict, isOnBoard } from '../collisions/board-edge.ts'

/** So near to an edge, connectors are plugged in there, and antennas send over it. */
export const BESIDE_EDGE = 1

/**
 * What no search moves by itself: drawings, which lie on others on purpose, parts that bring a piece of the board's edge, which
 * would be open without them, holes for screws, connectors and antennas at the edge, and what a cutout was made for.
 */
export function staysPut(session: PlacementSession, part: PlacementPart): boolean {
  const { completesEdge, pads, contourSides } = part
  if (completesEdge || (pads.length === 0 && !contourSides)) return true
  const conflict = boardConflict(session, part)
  const isOverCutout = conflict === 'covers a cutout or board boundary'
  // Some holes are drawn as a cutout, too.
  if (isForScrew(part)) return conflict === null || isOverCutout
  const isAtEdge = conflict !== null || (needsEdge(part) && boardConflict(session, part, BESIDE_EDGE) !== null)
  // On a resized board nothing is where the file has it.
  const isMeant = session.resized ? needsEdge(part) || isOverCutout : isAsDrawn(part)
  return isAtEdge && isMeant && pads.every(({ x, y }) => isOnBoard(session, worldPoint(part, x, y)))
}

/** Asked of nearly all parts at each step of a drag, so it doesn't read where their board has them. */
export const needsEdge = ({ ref, value, footprint, onBoard }: PlacementPart): boolean =>
  isConnector(ref) || isAntenna({ ref, ...(onBoard ?? { value, footprint }) })

/** From M2 on. Rings with vias around a hole have one name. */
const isForScrew = ({ pads }: PlacementPart) =>
  pads.some(({ drill }) => drill >= 1.9) && new Set(pads.flatMap(({ number }) => number || [])).size <= 1

/** Whether a part is where its board's file has it. Anywhere else, it is by mistake that it reaches over an edge. */
function isAsDrawn(part: PlacementPart): boolean {
  const { x, y } = partOnBoard(part)
  return Math.hypot(part.x - x, part.y - y) < 1e-3
}
