/*
 * Gathers what is wrong with a placement into one flat list, reading the session without changing
 * it. `issues` starts with the findings about outline and reserved areas, then adds for each part
 * its own findings, followed by its overlaps. Edge, area and overlap checks are done elsewhere and
 * only put into words here, while anchors, overhang and displaced cutouts are judged on the spot.
 */
import { apart, bounds, edges, inside, properCross, type Polygon } from '@orvenix/common/polygons'
import { remembered } from '@orvenix/common/remembered'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { anchorAxis, anchorTarget } from '../board/anchors.ts'
import { boardConflict } from './board-edge.ts'
import { boardOutline, NEAR, rectangular } from './board-outline.ts'
import { overlaps } from './overlaps.ts'
import { reservedConflicts } from './reserved-areas.ts'

/** What is wrong with where parts stand. Electrical rules are checked on the routed board. */
export interface PlacementFinding {
  /** The parts concerned: none when it is about the board or an area, two that overlap. */
  ids: string[]
  kind: 'outline' | 'reserved-boundary' | 'edge' | 'reserved' | 'anchor' | 'overhang' | 'overlap'
  text: string
  /**
   * Set for the two kinds about reserved areas.
   */
  areaId?: string
}

/** All findings: those about the board first, then part by part. */
export function issues(session: PlacementSession): PlacementFinding[] {
  const { parts } = session
  const found = boardFindings(session)
  // One list for each part, in the order of `parts`, holding indexes into that same array. Both
  // must therefore come from the same, unsorted list.
  const overlapping = overlaps(parts)
  for (const [index, part] of parts.entries()) {
    found.push(
      ...ownFindings(session, part),
      ...overlapping[index]!.map((other) => overlapFinding(part, parts[other]!)),
    )
  }
  return found
}

function boardFindings(session: PlacementSession): PlacementFinding[] {
  const { board, contours, contourRoles, reservedAreas = [] } = session
  const found: PlacementFinding[] = []
  // Roles belong to contours by index. A session without contours or roles has no holes here, so
  // its cutouts aren't checked for fit.
  const loops = (role: 'outer' | 'hole') => (contours ?? []).filter((_, index) => contourRoles?.[index] === role)
  const crossed = contours && crossedLoops(contours)
  // Corners alone don't suffice: a hole with all of them inside the outer loop may still cross
  // another cutout. All corners must lie in the same outer loop.
  const fits = (hole: Polygon) =>
    !crossed?.has(hole) && loops('outer').some((outer) => hole.every((point) => inside(point, outer, false)))
  for (const hole of loops('hole')) {
    if (fits(hole)) continue
    found.push({ ids: [], kind: 'outline', text: 'A cutout no longer fits inside the outer board contour.' })
  }
  for (const { id, name, x, y, w, h } of reservedAreas) {
    // Compared without tolerance and without the area's margin; an area that ends exactly at the
    // board's side is fine.
    if (x >= board.x && y >= board.y && x + w <= board.x + board.w && y + h <= board.y + board.h) continue
    const text = `Reserved area ${name} extends beyond the board bounds`
    found.push({ ids: [], kind: 'reserved-boundary', areaId: id, text })
  }
  const outline = boardOutline(session)
  if (outline.open > 0 || outline.loops.length === 0) {
    const text = 'Board outline is open or unsupported; close Edge.Cuts before relying on edge checks.'
    found.push({ ids: [], kind: 'outline', text })
  }
  return found
}

/** The outlines that cross another: cutouts keep their size, so a smaller board can push them into each other. */
const crossedLoops = remembered((contours: Polygon[]): Set<Polygon> => {
  const loops = contours.map((loop) => ({ loop, box: bounds([loop]), sides: edges(loop) }))
  const crossed = new Set<Polygon>()
  for (const [index, one] of loops.entries()) {
    for (const other of loops.slice(index + 1)) {
      if (apart(one.box, other.box)) continue
      if (!one.sides.some(([a, b]) => other.sides.some(([c, d]) => properCross(a, b, c, d)))) continue
      // Both are kept, since either may be the cutout: two holes that cross give a finding each.
      crossed.add(one.loop).add(other.loop)
    }
  }
  return crossed
})

/** What is wrong with a part, whatever stands beside it. */
export function ownFindings(session: PlacementSession, part: PlacementPart): PlacementFinding[] {
  const { id, ref, anchor } = part
  const found: PlacementFinding[] = []
  // Without a margin, so a part may touch the edge.
  const conflict = boardConflict(session, part)
  if (conflict) found.push({ ids: [id], kind: 'edge', text: `${ref} ${conflict}` })
  for (const area of session.reservedAreas ? reservedConflicts(session, part) : []) {
    const text = `${ref} enters reserved area ${area.name} or its margin`
    found.push({ ids: [id], kind: 'reserved', areaId: area.id, text })
  }
  // An anchor fixes one axis only; where the part stands along the edge doesn't matter.
  if (anchor && Math.abs(part[anchorAxis(anchor)] - anchorTarget(session.board, anchor)) > NEAR) {
    found.push({ ids: [id], kind: 'anchor', text: `${ref} cannot satisfy its ${anchor.edge} anchor` })
  }
  // On such a board the edge check makes no exception for overhang, so an `edge` finding often
  // comes along with this one.
  if (part.overhang && !rectangular(session)) {
    found.push({ ids: [id], kind: 'overhang', text: `${ref}: edge overhang requires a rectangular outer contour` })
  }
  return found
}

const overlapFinding = (part: PlacementPart, other: PlacementPart): PlacementFinding => {
  return { ids: [part.id, other.id], kind: 'overlap', text: `${part.ref} courtyard overlaps ${other.ref}` }
}
