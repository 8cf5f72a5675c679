import { isLocked } from '@orvenix/common/kicad/footprint'
import { child, serialize, val } from '@orvenix/common/kicad/tree'
import { readFootprint } from '../geometry/board/footprint-node.ts'
import { putFootprint } from '../geometry/board/replace-footprint.ts'
import { partOnBoard, type PlacementPart, type PlacementSession } from '../geometry/board/session.ts'
import { setPartValue } from '../geometry/moves/edit-part.ts'

/**
 * Lays what was changed in a draft over the board as it was saved meanwhile, and tells whether that changes anything. Where both
 * have changed a part, the draft holds: it is what the user is working on.
 */
export function carryOver(from: PlacementSession, onto: PlacementSession): boolean {
  const parts = new Map(onto.parts.map((part) => [identity(part), part]))
  const references = new Set(onto.parts.map(({ ref }) => ref))
  let hasChanged = false
  for (const part of from.parts) {
    const now = parts.get(identity(part))
    if (now?.side === part.side) hasChanged = carryPart(part, now) || hasChanged
    if (now || !isAdded(part) || references.has(part.ref)) continue
    onto.parts.push({ ...part })
    hasChanged = true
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

function carryPart(part: PlacementPart, now: PlacementPart): boolean {
  const before = { ...now }
  const { x, y, angle, value, footprint, group, anchor, overhang, locked, node } = part
  const read = partOnBoard(part)
  if (footprint !== read.footprint && footprint !== now.footprint) {
    try {
      putFootprint(now, readFootprint(serialize(node))!, footprint)
    } catch {
      // its pads are no longer those of the board
    }
  }
  if (value !== read.value && value !== now.value) setPartValue(now, value)
  Object.assign(now, {
    ...((read.x !== x || read.y !== y || read.angle !== angle) && { x, y, angle }),
    ...(group && { group }),
    ...(anchor && { anchor }),
    ...(overhang && { overhang }),
    ...(locked !== isLocked(node) && { locked }),
  })
  return (Object.keys(now) as (keyof PlacementPart)[]).some((key) => now[key] !== before[key])
}

/** Parts of a board are named after their places in it. */
const isAdded = ({ id }: PlacementPart): boolean => !/^\d+$/.test(id)

/** KiCad keeps it through every change of a footprint. */
const identity = ({ node, ref }: PlacementPart): string =>
  val((child(node, 'uuid') ?? child(node, 'tstamp'))?.[1]) || `reference ${ref}`
