import { isLocked } from '@orvenix/common/kicad/footprint'
import { pose } from '@orvenix/common/kicad/pose'
import { child, val } from '@orvenix/common/kicad/tree'
import type { PlacementPart, PlacementSession } from '../geometry/board/session.ts'

/**
 * Lays the arrangement of a draft over the board as it was saved meanwhile, and tells whether that changes anything. Where
 * both have moved a part, the draft's place holds: it is what the user is working on. What the parts are is told by the board.
 */
export function carryOver(from: PlacementSession, onto: PlacementSession): boolean {
  const parts = new Map(onto.parts.map((part) => [identity(part), part]))
  let hasChanged = false
  for (const part of from.parts) {
    const now = parts.get(identity(part))
    if (now?.side !== part.side) continue
    const { x, y, angle } = part
    const read = pose(part.node)
    const change: Partial<PlacementPart> = {
      ...((read.x !== x || read.y !== y || read.angle !== angle) && { x, y, angle }),
      ...(part.group && { group: part.group }),
      ...(part.anchor && { anchor: part.anchor }),
      ...(part.overhang && { overhang: part.overhang }),
      ...(part.locked !== isLocked(part.node) && { locked: part.locked }),
    }
    hasChanged ||= Object.keys(change).length > 0
    Object.assign(now, change)
  }
  const { reservedAreas, netWeights, spacingGuidelines, resized, board, contours, contourRoles } = from
  if (reservedAreas) onto.reservedAreas = reservedAreas
  if (netWeights) onto.netWeights = netWeights
  onto.spacingGuidelines = spacingGuidelines
  if (resized && JSON.stringify(from.outline) === JSON.stringify(onto.outline)) {
    Object.assign(onto, { resized, board, contours, contourRoles })
  }
  return hasChanged || resized || spacingGuidelines.enabled || Boolean(reservedAreas ?? netWeights)
}

/** KiCad keeps it through every change of a footprint. */
const identity = ({ node, ref }: PlacementPart): string =>
  val((child(node, 'uuid') ?? child(node, 'tstamp'))?.[1]) || `reference ${ref}`
