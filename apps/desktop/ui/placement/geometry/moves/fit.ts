import { bounds, type Point } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { boardConflict } from '../collisions/board-edge.ts'
import { polygons } from '../collisions/parts.ts'
import { areaObstacle, reservedConflicts } from '../collisions/reserved-areas.ts'
import { isWorse } from './gaps.ts'
import { separations } from './separations.ts'
import { axes, shift, type Unit } from './units.ts'

const STEPS = [0.25, 0.5, 1, 2, 4, 8, 16]
export const EIGHT_WAYS: Point[] = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [1, 1],
  [-1, 1],
  [1, -1],
  [-1, -1],
]

/** How many things beside other parts are in a part's way: reserved areas, and the board's edges and cutouts as one. */
export function environmentCount(session: PlacementSession, part: PlacementPart): number {
  const areas = session.reservedAreas?.length ? reservedConflicts(session, part).length : 0
  return areas + (boardConflict(session, part) ? 1 : 0)
}

export function unitEnvironment(session: PlacementSession, { parts }: Pick<Unit, 'parts'>): number {
  let count = 0
  for (const part of parts) count += environmentCount(session, part)
  return count
}

/** Whether a unit may make this move; next to nothing along a blocked axis doesn't count. */
export function canShift(unit: Pick<Unit, 'parts'>, dx: number, dy: number, fixed?: ReadonlySet<string>): boolean {
  const free = axes(unit, fixed)
  return (free.x || Math.abs(dx) < 1e-6) && (free.y || Math.abs(dy) < 1e-6)
}

/**
 * Moves a unit back onto the board and out of reserved areas, as far as a short way leads there. Tells whether it moved.
 * `gaps` says where its pads come too close to others: no edge is worth a short circuit.
 */
export function fitUnit(
  session: PlacementSession,
  unit: Unit,
  fixed: ReadonlySet<string>,
  gaps: () => Map<string, number>,
): boolean {
  const free = axes(unit, fixed)
  if (!free.x && !free.y) return false
  const present = unitEnvironment(session, unit)
  if (present === 0) return false

  const starts = unit.parts.map(({ x, y }) => ({ x, y }))
  const place = ([dx, dy]: Point) => {
    for (const [index, part] of unit.parts.entries()) {
      part.x = starts[index]!.x + dx
      part.y = starts[index]!.y + dy
    }
  }
  const known = gaps()
  let best = { way: [0, 0] as Point, conflicts: present, score: Infinity }
  for (const way of waysOut(session, unit, free, fixed)) {
    const length = Math.hypot(...way)
    if (length >= best.score) continue
    place(way)
    const conflicts = unitEnvironment(session, unit)
    const score = conflicts * 10_000 + length
    if (score < best.score && !isWorse(gaps(), known)) best = { way, conflicts, score }
  }
  place([0, 0])
  if (best.conflicts >= present) return false
  shift(unit, ...best.way)
  return true
}

function waysOut(
  session: PlacementSession,
  unit: Unit,
  free: { x: boolean; y: boolean },
  fixed: ReadonlySet<string>,
): Point[] {
  const { x, y, w, h } = session.board
  const box = bounds(unit.parts.flatMap(polygons))
  const along = (dx: number, dy: number): Point => [free.x ? dx : 0, free.y ? dy : 0]
  const inside = along(
    Math.max(x - box.minX, Math.min(0, x + w - box.maxX)),
    Math.max(y - box.minY, Math.min(0, y + h - box.maxY)),
  )
  const steps = STEPS.flatMap((step) => EIGHT_WAYS.map(([dx, dy]) => along(dx * step, dy * step)))
  const offAreas = unit.parts.flatMap((part) =>
    reservedConflicts(session, part)
      .flatMap((area) => separations(part, areaObstacle(area, part.side), area.margin))
      .filter(([dx, dy]) => canShift(unit, dx, dy, fixed)),
  )
  return [inside, ...steps, ...offAreas]
}
