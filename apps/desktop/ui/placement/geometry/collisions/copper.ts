import { padAreas, type CopperArea, type Sides } from '@orvenix/common/kicad/copper'
import { transform } from '@orvenix/common/kicad/pose'
import { child, num } from '@orvenix/common/kicad/tree'
import {
  boxAround,
  bounds,
  encloses,
  grown,
  polygonDistance,
  type Box,
  type Point,
  type Polygon,
} from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../board/session.ts'
import { distanceToEdge, isNearEdge } from './board-edge.ts'
import { worldGeometry, worldsCollide } from './parts.ts'

/** Copper of different nets keeps at least this distance: with less, hardly any board can be made. */
export const COPPER_GAP = 0.3
/** Copper that is closer to the edge may be milled off. */
export const EDGE_GAP = 0.5
/** A short circuit counts as much as a missing distance of so many millimetres, and so do parts that touch. */
const TOUCHING = 1

interface TurnedArea extends CopperArea {
  /** Around its points. */
  box: Box
  /** It has no other corners than its box: most pads, and quickly compared. */
  isBox: boolean
}

/** Copper or a hole of a part that is turned as on the board, but stands at the origin. */
interface Solid {
  areas: TurnedArea[]
  box: Box
  sides: Sides
  net: string
  /** The distance that it keeps to others. */
  gap: number
  /** How much wider its opening in the solder mask is; that of the board when it doesn't say. */
  maskMargin: number | undefined
  isCutout: boolean
}

/** All of a part, and the box around that. */
interface Solids {
  all: Solid[]
  box: Box
}

/** By a part's pads, which all its copies share, and by its angle: searches ask for the same again and again. */
const known = new WeakMap<PlacementPart['pads'], Map<number, Solids>>()

function solids({ pads, obstacles, angle }: PlacementPart): Solids {
  let turned = known.get(pads)
  if (!turned) known.set(pads, (turned = new Map<number, Solids>()))
  let found = turned.get(angle)
  if (found) return found
  const solid = (covered: CopperArea[], about: Omit<Solid, 'areas' | 'box'>): Solid => {
    const areas = covered.map(({ points, round }) => turnedArea(transform(points, { x: 0, y: 0, angle }), round))
    return { ...about, areas, box: boxAround(areas.map(({ box, round }) => grown(box, round))) }
  }
  const all = [
    ...pads.map((pad) => {
      const { sides, net, clearance, maskMargin } = pad
      return solid(padAreas(pad), { sides, net, gap: Math.max(COPPER_GAP, clearance), maskMargin, isCutout: false })
    }),
    ...obstacles.map(({ sides, areas, isCutout }) => {
      return solid(areas, { sides, net: '', gap: isCutout ? EDGE_GAP : COPPER_GAP, maskMargin: undefined, isCutout })
    }),
  ].filter(({ sides }) => sides !== '')
  turned.set(angle, (found = { all, box: boxAround(all.map(({ box }) => box)) }))
  return found
}

function turnedArea(points: Polygon, round: number): TurnedArea {
  const box = bounds([points])
  const isEnd = (value: number, least: number, most: number) => value - least < 1e-9 || most - value < 1e-9
  const isCorner = ([x, y]: Point) => isEnd(x, box.minX, box.maxX) && isEnd(y, box.minY, box.maxY)
  return { points, round, box, isBox: points.length === 4 && points.every(isCorner) }
}

/** What a board says of its solder mask. */
export interface MaskRules {
  margin: number
  /** Narrower strips between two openings fall off. */
  least: number
}

export function maskRules({ root }: PlacementSession): MaskRules {
  const setup = child(root, 'setup') ?? []
  return { margin: num(setup, 'pad_to_mask_clearance'), least: num(setup, 'solder_mask_min_width') }
}

/**
 * What KiCad would mind about how two parts stand to each other, as millimetres that are missing. Findings don't tell: pins
 * reach through the board to parts on its other side, and some outlines are smaller than what is soldered. Nothing further
 * apart than `reach` is looked at.
 */
export function missingBetween(part: PlacementPart, other: PlacementPart, mask: MaskRules, reach: number): number {
  let missing = overlapAcross(part, other) ? TOUCHING : 0
  const [own, others] = [solids(part), solids(other)]
  const way: Point = [other.x - part.x, other.y - part.y]
  if (boxDistance(own.box, others.box, way) >= reach) return missing
  for (const solid of own.all) {
    if (boxDistance(solid.box, others.box, way) >= reach) continue
    for (const against of others.all) missing += missingGap(solid, against, way, mask)
  }
  return missing
}

/** Some parts take room on the other side of the board, too, as their courtyards there say. */
function overlapAcross(part: PlacementPart, other: PlacementPart) {
  if (part.side === other.side || !part.contourSides || !other.contourSides) return false
  return worldsCollide(worldGeometry(part), worldGeometry(other))
}

/** Between two boxes of which the second stands `way` further. */
function boxDistance(box: Box, other: Box, [x, y]: Point) {
  const dx = Math.max(0, box.minX - other.maxX - x, other.minX + x - box.maxX)
  const dy = Math.max(0, box.minY - other.maxY - y, other.minY + y - box.maxY)
  return dx === 0 ? dy : dy === 0 ? dx : Math.sqrt(dx * dx + dy * dy)
}

function missingGap(solid: Solid, other: Solid, way: Point, { margin, least }: MaskRules): number {
  const opening = (solid.maskMargin ?? margin) + (other.maskMargin ?? margin) + least
  const gap = Math.max(solid.gap, other.gap, opening)
  if (boxDistance(solid.box, other.box, way) >= gap || !shareSide(solid.sides, other.sides)) return 0
  let distance = gap
  for (const area of solid.areas) {
    for (const against of other.areas) distance = Math.min(distance, areaDistance(area, against, way, gap))
  }
  // Pads of one net may lie on each other on purpose, for parts of which only one is soldered.
  if (solid.net && solid.net === other.net) return (gap - Math.max(0, distance)) / 2
  return distance > 0 ? gap - distance : gap + TOUCHING
}

const shareSide = (one: Sides, other: Sides) =>
  (one.includes('F') && other.includes('F')) || (one.includes('B') && other.includes('B'))

/** Exact only below `most`. */
function areaDistance(area: TurnedArea, other: TurnedArea, way: Point, most: number) {
  const round = area.round + other.round
  const least = boxDistance(area.box, other.box, way) - round
  if (least >= most || (area.isBox && other.isBox)) return least
  const against = moved(other.points, way)
  if (encloses(area.points, against[0]!) || encloses(against, area.points[0]!)) return 0
  return polygonDistance(area.points, against) - round
}

const moved = (points: Polygon, [dx, dy]: Point) => points.map(([x, y]): Point => [x + dx, y + dy])

/** The same about a part and the board's edge. */
export function missingAtEdge(session: PlacementSession, part: PlacementPart): number {
  const { all, box } = solids(part)
  const at: Point = [part.x, part.y]
  if (all.length === 0 || !isNearEdge(session, box, at, EDGE_GAP)) return 0
  let missing = 0
  for (const { areas, isCutout } of all) {
    if (isCutout) continue
    const distances = areas.map(({ points, round }) => {
      return distanceToEdge(session, { points: moved(points, at), round }, EDGE_GAP)
    })
    const distance = Math.min(...distances)
    missing += distance > 0 ? EDGE_GAP - distance : EDGE_GAP + TOUCHING
  }
  return missing
}
