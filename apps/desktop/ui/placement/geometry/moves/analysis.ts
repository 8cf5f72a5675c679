/*
 * Sums up a placement for the designer and compares two placements. One path gathers findings,
 * spacing guidelines and the connections with their length; the other lists moved parts and sorts
 * findings into added and resolved. Findings come from `issues` in both, while guidelines cover
 * only what is legal but tighter than wished. Nothing here changes a session.
 */
import { round } from '@orvenix/common/kicad/tree'
import { apart, polygonDistance } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { boardConflict } from '../collisions/board-edge.ts'
import { issues, type PlacementFinding } from '../collisions/findings.ts'
import { worldGeometry, worldsCollide } from '../collisions/parts.ts'
import { connectionLength, netEdges } from './connections.ts'
import { poseOf } from './poses.ts'
import type { PartPose, PlacementAnalysis, PlacementGuideline, PlacementReview } from './results.ts'

export function analyzePlacement(session: PlacementSession): PlacementAnalysis {
  // The edges are handed on to `connectionLength`, which would otherwise build the spanning trees
  // a second time.
  const edges = netEdges(session)
  return {
    findings: issues(session),
    guidelines: spacingGuidelines(session),
    edges,
    length: connectionLength(session, edges),
  }
}

/** Where parts come closer to each other or to the edge than the designer would like, but not too close. */
export function spacingGuidelines(session: PlacementSession): PlacementGuideline[] {
  const { parts, spacingGuidelines: wishes } = session
  if (!wishes?.enabled) return []
  const { edge, courtyard } = wishes
  return parts.flatMap((part, index): PlacementGuideline[] => {
    // Only parts further down the list are compared, so a pair is told once. A target of 0 turns
    // its kind of guideline off.
    const close = courtyard > 0 ? parts.slice(index + 1).map((other) => gapGuideline(part, other, courtyard)) : []
    return [edge > 0 ? edgeGuideline(session, part, edge) : null, ...close].filter((guideline) => guideline !== null)
  })
}

function edgeGuideline(session: PlacementSession, part: PlacementPart, targetMm: number): PlacementGuideline | null {
  // A part that conflicts with the edge even without a target is left to the findings.
  if (boardConflict(session, part) || !boardConflict(session, part, targetMm)) return null
  const text = `${part.ref}: envelope is within your ${targetMm} mm edge target`
  return { kind: 'edge-guideline', ids: [part.id], targetMm, text }
}

function gapGuideline(part: PlacementPart, other: PlacementPart, targetMm: number): PlacementGuideline | null {
  if (part.side !== other.side) return null
  const [one, two] = [worldGeometry(part), worldGeometry(other)]
  if (apart(one.bounds, two.bounds, targetMm)) return null
  // With a target of 0.5, a gap of 0.12 passes the first test and is caught by the second.
  // Overlapping pairs drop out here, since they are findings already.
  if (worldsCollide(one, two) || !worldsCollide(one, two, targetMm)) return null
  const distances = one.polygons.flatMap((polygon) => two.polygons.map((against) => polygonDistance(polygon, against)))
  const gapMm = Math.min(...distances)
  // Only the text is rounded; `gapMm` keeps the full value.
  const text = `${part.ref} / ${other.ref}: ${round(gapMm, 3)} mm courtyard gap · your target ${targetMm} mm`
  return { kind: 'spacing-guideline', ids: [part.id, other.id], gapMm, targetMm, text }
}

/** What a finding is about: it stays the same when its text changes. */
export const issueKey = ({ kind, ids, areaId = '' }: PlacementFinding) => `${kind}:${ids.toSorted().join()}:${areaId}`

/** What a proposal would change about the present placement. */
export function reviewPlacement(before: PlacementSession, after: PlacementSession): PlacementReview {
  const old = new Map(before.parts.map((part) => [part.id, part]))
  const changed = after.parts.flatMap((part) => {
    const known = old.get(part.id)
    const [from, to] = [known ? poseOf(known) : null, poseOf(part)]
    // A part that is new in `after` has no old pose and counts as changed, with `from` null.
    return from && standsAt(from, to) ? [] : [{ id: part.id, ref: part.ref, from, to }]
  })
  // `findings` are those of `before`, `present` those of `after`.
  const [findings, present] = [issues(before), issues(after)]
  return {
    changed,
    added: without(present, findings),
    resolved: without(findings, present),
    remaining: present.length,
  }
}

/** -90° and 270° are the same direction. */
function standsAt([x, y, angle]: PartPose, [newX, newY, newAngle]: PartPose) {
  // From 350 to 10 the difference is 340, and the shorter way round is 20.
  const turned = Math.abs(newAngle - angle) % 360
  return [newX - x, newY - y, Math.min(turned, 360 - turned)].every((change) => Math.abs(change) <= 1e-4)
}

function without(findings: PlacementFinding[], known: PlacementFinding[]) {
  // The two lists come from separate runs, so findings are matched by key and not by identity. One
  // whose text alone differs is neither added nor resolved.
  const keys = new Set(known.map(issueKey))
  return findings.filter((finding) => !keys.has(issueKey(finding)))
}
