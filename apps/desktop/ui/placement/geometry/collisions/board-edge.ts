import {
  apart,
  bounds,
  clip,
  edges,
  enclosing,
  grown,
  inside,
  pointDistance,
  properCross,
  type Box,
  type Point,
  type Polygon,
} from '@orvenix/common/polygons'
import type { CopperArea } from '@orvenix/common/kicad/copper'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { boardContours, NEAR, rectangular } from './board-outline.ts'
import { worldGeometry, type WorldGeometry } from './parts.ts'

export type BoardConflict =
  | 'Board outline is open or unsupported'
  | 'crosses the board edge or a cutout'
  | 'covers a cutout or board boundary'
  | 'lies entirely outside the board'
  | 'is too close to an edge or cutout'

type Edge = [Point, Point]
/** Edges that follow each other are asked about together. */
interface Stretch {
  box: Box
  edges: Edge[]
}
interface BoardShape {
  contains: (point: Point) => boolean
  /** One list for each loop. */
  loops: Stretch[][]
}

const SLACK = 1e-6
const STRETCH = 16

const shapes = new WeakMap<Polygon[], BoardShape>()

/** Outlines are drawn in thousands of lines, of which hardly any lie near one part. */
function boardShape(loops: Polygon[]): BoardShape {
  const known = shapes.get(loops)
  if (known) return known
  const stretches = (loop: Polygon) => {
    const all = edges(loop)
    return Array.from({ length: Math.ceil(all.length / STRETCH) }, (_, index): Stretch => {
      const some = all.slice(index * STRETCH, (index + 1) * STRETCH)
      return { box: bounds(some), edges: some }
    })
  }
  const shape = { contains: enclosing(loops), loops: loops.map(stretches) }
  shapes.set(loops, shape)
  return shape
}

function edgesNear(stretches: Stretch[], box: Box): Edge[] {
  const near: Edge[] = []
  for (const stretch of stretches) {
    if (apart(stretch.box, box)) continue
    for (const edge of stretch.edges) if (!apart(bounds([edge]), box)) near.push(edge)
  }
  return near
}

export const isOnBoard = (session: PlacementSession, point: Point): boolean =>
  boardShape(boardContours(session)).contains(point)

interface Known {
  loops: Polygon[]
  signature: string
  conflict: BoardConflict | null
}

const edgeCache = new WeakMap<WorldGeometry, Known>()

/** What is wrong with how a part stands to the board's edges and cutouts; null when nothing is. */
export function boardConflict(session: PlacementSession, part: PlacementPart, margin = 0): BoardConflict | null {
  const [loops, world] = [boardContours(session), worldGeometry(part)]
  const signature = `${margin} ${overhungEdge(session, part) && part.anchor?.edge}`
  const known = edgeCache.get(world)
  if (known && known.loops === loops && known.signature === signature) return known.conflict
  const conflict = computeBoardConflict(session, part, margin)
  edgeCache.set(world, { loops, signature, conflict })
  return conflict
}

/** The edge beyond which the part may reach: where it runs, and on which side of it the board lies. */
function overhungEdge(session: PlacementSession, part: PlacementPart) {
  if (!part.overhang || !part.anchor || !rectangular(session)) return undefined
  const { x, y, w, h } = session.board
  return {
    left: { axis: 0, bound: x, sign: 1 },
    right: { axis: 0, bound: x + w, sign: -1 },
    top: { axis: 1, bound: y, sign: 1 },
    bottom: { axis: 1, bound: y + h, sign: -1 },
  }[part.anchor.edge] as { axis: 0 | 1; bound: number; sign: 1 | -1 }
}

export function computeBoardConflict(
  session: PlacementSession,
  part: PlacementPart,
  clearance: number,
): BoardConflict | null {
  const loops = boardContours(session)
  if (loops.length === 0) return 'Board outline is open or unsupported'
  const overhung = overhungEdge(session, part)
  const { polygons } = worldGeometry(part)
  const tested = overhung ? polygons.map((one) => clip(one, overhung.axis, overhung.bound, overhung.sign)) : polygons
  const onBoard = tested.filter(({ length }) => length > 2)
  if (overhung && onBoard.length === 0) return 'lies entirely outside the board'
  const keepsAway = ([a, z]: Edge) =>
    !overhung || [a, z].some((end) => Math.abs(end[overhung.axis] - overhung.bound) >= NEAR)
  for (const polygon of onBoard) {
    const conflict = polygonConflict(polygon, boardShape(loops), clearance, keepsAway)
    if (conflict) return conflict
  }
  return null
}

function polygonConflict(
  polygon: Polygon,
  board: BoardShape,
  clearance: number,
  keepsAway: (edge: Edge) => boolean,
): BoardConflict | null {
  const reach = grown(bounds([polygon]), Math.max(clearance, SLACK))
  const near = board.loops.map((stretches) => edgesNear(stretches, reach))
  const beside = near.flat()
  // With no edge in reach all corners lie on the same side.
  const corners = beside.length > 0 ? polygon : polygon.slice(0, 1)
  const isOff = (corner: Point) =>
    !board.contains(corner) && !beside.some(([a, z]) => pointDistance(corner, a, z) < SLACK)
  if (corners.some(isOff)) return 'crosses the board edge or a cutout'
  const sides = beside.length > 0 ? edges(polygon) : []
  for (const loop of near) {
    if (loop.some(([a, z]) => sides.some(([c, d]) => properCross(a, z, c, d))))
      return 'crosses the board edge or a cutout'
    if (loop.some(([a]) => inside(a, polygon, false))) return 'covers a cutout or board boundary'
    if (clearance === 0) continue
    const closer = ([a, z]: Edge) => sides.some((side) => edgeDistance([a, z], side) < clearance - SLACK)
    if (loop.some((edge) => keepsAway(edge) && closer(edge))) return 'is too close to an edge or cutout'
  }
  return null
}

/** Between edges that don't cross. */
const edgeDistance = ([a, z]: Edge, [c, d]: Edge) =>
  Math.min(pointDistance(c, a, z), pointDistance(d, a, z), pointDistance(a, c, d), pointDistance(z, c, d))

/** Whether a box that stands `at` a place comes as close as `room` to an edge of the board, or lies beyond it. */
export function isNearEdge(
  session: PlacementSession,
  { minX, minY, maxX, maxY }: Box,
  at: Point,
  room: number,
): boolean {
  const loops = boardContours(session)
  if (loops.length === 0) return false
  const [x, y] = at
  const box = { minX: minX + x - room, minY: minY + y - room, maxX: maxX + x + room, maxY: maxY + y + room }
  const board = boardShape(loops)
  return board.loops.some((stretches) => edgesNear(stretches, box).length > 0) || !board.contains([minX + x, minY + y])
}

/** How far copper is from the nearest edge, as far as that is less than `room`. Beyond the edge it is 0. */
export function distanceToEdge(session: PlacementSession, { points, round }: CopperArea, room: number): number {
  const board = boardShape(boardContours(session))
  const near = board.loops.flatMap((stretches) => edgesNear(stretches, grown(bounds([points]), room + round)))
  if (!board.contains(points[0]!)) return 0
  const sides = near.length > 0 ? edges(points) : []
  let distance = room
  for (const edge of near) {
    for (const side of sides) {
      if (properCross(edge[0], edge[1], side[0], side[1])) return 0
      distance = Math.min(distance, edgeDistance(edge, side) - round)
    }
  }
  return Math.max(0, distance)
}
