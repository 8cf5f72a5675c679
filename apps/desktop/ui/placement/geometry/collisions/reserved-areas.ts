/*
 * Tests a part against the reserved areas of a session by turning each area into a body, so that
 * areas and parts go through the same `collide`. The bodies are kept per area and side, and with
 * them their contours, by which `worldGeometry` finds its earlier result again.
 */
import { rect } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession, ReservedArea } from '../board/session.ts'
import { collide, worldGeometry, type Body } from './parts.ts'

type Side = PlacementPart['side']

const obstacles = { F: new WeakMap<ReservedArea, Body>(), B: new WeakMap<ReservedArea, Body>() }

/** A reserved area as something that stands on one side of the board. */
export function areaObstacle(area: ReservedArea, side: Side = 'F'): Body {
  const known = obstacles[side].get(area)
  // The third point of the rectangle holds w and h, so a resized area gets a new body, as a moved
  // one does.
  const [, , corner] = known?.contours[0] ?? []
  if (known && known.x === area.x && known.y === area.y && corner?.[0] === area.w && corner[1] === area.h) return known
  const { id, x, y, w, h } = area
  const obstacle = {
    id: `area:${id}`,
    x,
    y,
    angle: 0,
    side,
    contours: [rect([0, 0], [w, h])],
  }
  obstacles[side].set(area, obstacle)
  return obstacle
}

/** The reserved areas that a part enters, or whose margin. */
export function reservedConflicts(session: PlacementSession, part: PlacementPart): ReservedArea[] {
  const { bounds } = worldGeometry(part)
  return (session.reservedAreas ?? []).filter((area) => {
    const { x, y, w, h, margin, side } = area
    if (side !== 'both' && side !== part.side) return false
    if (x - margin > bounds.maxX || y - margin > bounds.maxY) return false
    if (x + w + margin < bounds.minX || y + h + margin < bounds.minY) return false
    // `collide` is false for different sides, so the area takes the side of the part.
    return collide(areaObstacle(area, part.side), part, margin)
  })
}
