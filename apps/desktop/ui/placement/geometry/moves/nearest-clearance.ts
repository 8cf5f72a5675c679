import { boxDistance, edges, type Point } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { worldGeometry, worldsCollide, type WorldGeometry } from '../collisions/parts.ts'
import type { ClearanceGap } from './results.ts'

interface Link {
  distance: number
  from: Point
  to: Point
}

/** The smallest gap between these parts and any other on their side of the board, or the first overlap. */
export function nearestClearance(session: PlacementSession, ids: Iterable<string>): ClearanceGap | null {
  const selected = new Set(ids)
  const others = session.parts.filter(({ id }) => !selected.has(id))
  let best: { part: PlacementPart; other: PlacementPart; link: Link } | undefined
  for (const part of session.parts) {
    if (!selected.has(part.id)) continue
    const own = worldGeometry(part)
    for (const other of others) {
      if (other.side !== part.side) continue
      const theirs = worldGeometry(other)
      if (best && boxDistance(own.bounds, theirs.bounds) > best.link.distance) continue
      if (worldsCollide(own, theirs)) return { a: part.id, b: other.id, ref: other.ref, distance: 0, overlap: true }
      const link = shortestLink(own, theirs, best?.link)
      if (link && link !== best?.link) best = { part, other, link }
    }
  }
  if (!best) return null
  const { part, other, link } = best
  return { a: part.id, b: other.id, ref: other.ref, overlap: false, ...link }
}

/** The shortest way from one outline to the other, if it is shorter than the one known. */
function shortestLink(one: WorldGeometry, other: WorldGeometry, known?: Link): Link | undefined {
  let best = known
  const offer = (from: Point, to: Point) => {
    const distance = Math.hypot(from[0] - to[0], from[1] - to[1])
    if (!best || distance < best.distance) best = { distance, from, to }
  }
  const theirs = other.polygons.flatMap(edges)
  for (const [a, b] of one.polygons.flatMap(edges)) {
    for (const [c, d] of theirs) {
      offer(a, foot(a, c, d))
      offer(b, foot(b, c, d))
      offer(foot(c, a, b), c)
      offer(foot(d, a, b), d)
    }
  }
  return best
}

/** The point of a segment that is nearest to another point. */
function foot([x, y]: Point, start: Point, end: Point): Point {
  const [dx, dy] = [end[0] - start[0], end[1] - start[1]]
  const along = ((x - start[0]) * dx + (y - start[1]) * dy) / (dx * dx + dy * dy || 1)
  const part = Math.min(1, Math.max(0, along))
  return [start[0] + part * dx, start[1] + part * dy]
}
