import { round } from '@orvenix/common/kicad/tree'
import { inside, type Point, type Polygon } from '@orvenix/common/polygons'
import { anchorAxis, anchorTarget, EdgeAnchor } from '../board/anchors.ts'
import type { BoardRectangle, PlacementPart, PlacementSession } from '../board/session.ts'
import { boardOutline } from '../collisions/board-outline.ts'
import { issues, type PlacementFinding } from '../collisions/findings.ts'
import { worldGeometry } from '../collisions/parts.ts'
import { relax } from './relax.ts'
import { BESIDE_EDGE, needsEdge, staysPut } from './stays-put.ts'
import { center, shift, units, type Unit } from './units.ts'

/**
 * Gives the board another size. Its outline is stretched; cutouts keep theirs and move along. With `adjust` parts move along,
 * too, and are pushed apart where that brings them too close.
 */
export function resizeBoard(session: PlacementSession, w: number, h: number, adjust = true): PlacementFinding[] {
  if (![w, h].every((size) => size >= 5 && size <= 2000)) {
    throw new Error('Board dimensions must be between 5 and 2000 mm.')
  }
  const old = session.board
  const { loops, open } = boardOutline(session)
  if (loops.length === 0 || open > 0) throw new Error('Close the board outline before resizing.')
  // What belongs to an edge or a cutout moves with that, and no further.
  const built = session.parts.filter((part) => staysPut(session, part))
  const anchors = new Map(built.flatMap((part) => (needsEdge(part) ? [[part, anchorOf(part, old)]] : [])))
  const roles = session.contourRoles ?? loops.map((loop) => roleOf(loop, loops))
  const stretch = stretched(old, w, h)
  session.contourRoles = roles
  session.contours = loops.map((loop, index): Polygon => {
    if (roles[index] === 'outer') {
      return loop.map(([x, y]) => [round(old.x + ((x - old.x) * w) / old.w), round(old.y + ((y - old.y) * h) / old.h)])
    }
    const [dx, dy] = stretch(mean(loop))
    return loop.map(([x, y]) => [round(x + dx), round(y + dy)])
  })
  session.board = { ...old, w: round(w), h: round(h) }
  session.resized = true
  if (adjust) {
    for (const unit of units(session)) follow(unit, session.board, stretch, anchors)
    relax(session, { fixedIds: built.map(({ id }) => id) })
  }
  return issues(session)
}

function roleOf(loop: Polygon, loops: Polygon[]) {
  const around = loops.filter((other) => other !== loop && inside(loop[0]!, other, false))
  return around.length % 2 ? 'hole' : 'outer'
}

/** How far a point moves when the board is stretched from its corner. */
const stretched =
  (old: BoardRectangle, w: number, h: number) =>
  ([x, y]: Point): Point => [(x - old.x) * (w / old.w - 1), (y - old.y) * (h / old.h - 1)]

function mean(loop: Polygon): Point {
  const middle = center({ parts: loop.map(([x, y]) => ({ x, y })) })
  return [middle.x, middle.y]
}

/** How a part is held to the edge that it needs, though nobody has anchored it. */
function anchorOf(part: PlacementPart, board: BoardRectangle): EdgeAnchor | undefined {
  const { minX, minY, maxX, maxY } = worldGeometry(part).bounds
  const { x, y, w, h } = board
  const gaps = { left: minX - x, right: x + w - maxX, top: minY - y, bottom: y + h - maxY }
  const edge = EDGES.toSorted((one, other) => gaps[one] - gaps[other])[0]!
  if (gaps[edge] > BESIDE_EDGE) return undefined
  return { edge, offset: part[anchorAxis({ edge })] - anchorTarget(board, { edge, offset: 0 }) }
}

const EDGES = EdgeAnchor.shape.edge.options

/** Moves a unit with the board; what is anchored keeps its distance to the edge. */
function follow(
  unit: Unit,
  board: BoardRectangle,
  stretch: (point: Point) => Point,
  anchors: ReadonlyMap<PlacementPart, EdgeAnchor | undefined>,
) {
  if (unit.parts.some(({ locked }) => locked)) return
  const { x, y } = center(unit)
  const [dx, dy] = stretch([x, y])
  const way = { x: dx, y: dy }
  for (const part of unit.parts) {
    const anchor = part.anchor ?? anchors.get(part)
    if (!anchor) continue
    const axis = anchorAxis(anchor)
    way[axis] = anchorTarget(board, anchor) - part[axis]
  }
  shift(unit, way.x, way.y)
}
