import { transform } from '@orvenix/common/kicad/pose'
import { apart, bounds, overlap, rect, type Box, type Polygon } from '@orvenix/common/polygons'
import type { PlacementPart } from '../board/session.ts'
import { convexTurn, depthBehind } from './convex.ts'

/** What takes room on one side of the board. */
export type Body = Pick<PlacementPart, 'id' | 'x' | 'y' | 'angle' | 'side' | 'contours' | 'contourSides'>

/** Where a part's outlines lie on the board, as long as it stands there. */
export interface WorldGeometry {
  x: number
  y: number
  angle: number
  polygons: Polygon[]
  bounds: Box
  sides: Body['contourSides']
  /** For each polygon its box, and which way round it goes if it is convex. */
  boxes: Box[]
  turns: (-1 | 0 | 1)[]
}

/** By a part's contours, which all copies of a session share: an edit finds ready what it hasn't moved. */
const worldCache = new WeakMap<Polygon[], WorldGeometry>()

export function worldGeometry(part: Body): WorldGeometry {
  const { x, y, angle, contours } = part
  const known = worldCache.get(contours)
  if (known && known.x === x && known.y === y && known.angle === angle) return known
  const placed = contours.map((contour) => transform(contour, part))
  const boxes = placed.map((polygon) => bounds([polygon]))
  const turns = known?.turns ?? contours.map(convexTurn)
  const world = {
    x,
    y,
    angle,
    contours,
    polygons: placed,
    bounds: boxAround(boxes),
    sides: part.contourSides,
    boxes,
    turns,
  }
  worldCache.set(contours, world)
  return world
}

function boxAround(boxes: Box[]): Box {
  const [first] = boxes
  if (boxes.length === 1) return first!
  return bounds([
    boxes.flatMap(({ minX, minY, maxX, maxY }): Polygon => [
      [minX, minY],
      [maxX, maxY],
    ]),
  ])
}

export const polygons = (part: Body): Polygon[] => worldGeometry(part).polygons

/** The box around a part's own box: for a turned part larger than that of its outlines. */
export function worldBounds(part: Pick<PlacementPart, 'x' | 'y' | 'angle' | 'bounds'>): Box {
  const { minX, minY, maxX, maxY } = part.bounds
  return bounds([transform(rect([minX, minY], [maxX, maxY]), part)])
}

/** Whether two parts overlap or come closer than `clearance`. Those on different sides never do. */
export function collide(a: Body, b: Body, clearance = 0): boolean {
  return a.side === b.side && worldsCollide(worldGeometry(a), worldGeometry(b), clearance)
}

export function worldsCollide(a: WorldGeometry, b: WorldGeometry, clearance = 0): boolean {
  if (apart(a.bounds, b.bounds, clearance)) return false
  for (let one = 0; one < a.polygons.length; one++) {
    if (apart(a.boxes[one]!, b.bounds, clearance)) continue
    for (let other = 0; other < b.polygons.length; other++) {
      if (onOtherSides(a.sides?.[one], b.sides?.[other])) continue
      if (!apart(a.boxes[one]!, b.boxes[other]!, clearance) && polygonsCollide(a, one, b, other, clearance)) return true
    }
  }
  return false
}

const onOtherSides = (one?: 'F' | 'B', other?: 'F' | 'B') => one && other && one !== other

/** Outlines that only touch don't overlap. */
const TOUCHING = 1e-7
/** From here on an overlap needs no closer look. */
const DEEP = 2e-5

/** Nearly all outlines are convex, for which the answer is cheap unless they hardly overlap or have to keep a distance. */
function polygonsCollide(a: WorldGeometry, one: number, b: WorldGeometry, other: number, clearance: number) {
  const [polygon, against, turn, againstTurn] = [a.polygons[one]!, b.polygons[other]!, a.turns[one]!, b.turns[other]!]
  if (turn !== 0 && againstTurn !== 0) {
    const depth = depthBehind(polygon, turn, against, TOUCHING)
    const both = depth <= TOUCHING ? depth : Math.min(depth, depthBehind(against, againstTurn, polygon, TOUCHING))
    if (both > DEEP) return true
    if (both <= TOUCHING && clearance === 0) return false
  }
  return overlap(polygon, against, clearance)
}
