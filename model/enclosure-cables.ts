import { placePoint, rotateRect } from '@orvenix/common/board-in-case'
import {
  type CableRoute,
  type CableRouteSearch,
  routeCable,
  type SpaceBox,
  type SpacePoint,
} from '@orvenix/common/cable-route'
import type { Box } from '@orvenix/common/polygons'
import { remembered } from '@orvenix/common/remembered'
import type { BoardFeatures, CheckedBoard } from './enclosure-fit.ts'
import { heightOnBoard, isOnBottom, isQuarterTurn } from './enclosure-ports.ts'
import { type Cable, type EnclosureDesign, matingAllowance } from './enclosure.ts'

type CableEnd = Cable['from']

/** A cable between two connectors: whether it is long enough, and how it may run. */
export interface CableAssessment extends Cable {
  /** Where it begins and ends; null without such a connector. */
  a: SpacePoint | null
  b: SpacePoint | null
  /** The straight way. */
  distance: number | null
  /** Null when no way was looked for. */
  route: CableRouteSearch | null
  /** With its slack; null when there is no way. */
  required: number | null
  reachable: boolean
}

const SLACK = 1e-5

/** Measures all cables of a design. With `route` those that want it are led around what is in their way. */
export const cableAssessments = (
  design: EnclosureDesign,
  boards: readonly CheckedBoard[],
  route = false,
): CableAssessment[] => [...assessCables(design, boards, route)]

/** The same, one at a time. The earlier ones have precedence. */
export function* assessCables(
  design: EnclosureDesign,
  boards: readonly CheckedBoard[],
  route: boolean,
): Generator<CableAssessment> {
  const { connections = [], space } = design
  const { x, y, floor: z, width, depth, height } = space
  const clearance = space.clearance + matingAllowance(design)
  let obstacles: Obstacle[] | undefined
  for (const cable of connections) {
    const { from, to, routing } = cable
    const [a, b] = [endOf(from, boards), endOf(to, boards)]
    const distance = a && b && Math.hypot(a.x - b.x, a.y - b.y, a.z - b.z)
    let search: CableRouteSearch | null = null
    if (route && routing && a && b) {
      obstacles ??= obstaclesIn(design, boards)
      const others = obstacles.filter(({ part }) => !part || !(isEnd(from, part) || isEnd(to, part)))
      search = routeCable(a, b, { x, y, z, width, depth, height }, others, routing, clearance)
      if (search.route) obstacles.push(...roomOfCable(search.route, routing))
    }
    const length = search ? (search.route?.length ?? null) : distance
    const required = length === null ? null : length + cable.slack
    const reachable = required !== null && required <= cable.length + SLACK
    yield { ...cable, a, b, distance, route: search, required, reachable }
  }
}

const isEnd = (end: CableEnd, part: CableEnd) => end.ref === part.ref && end.boardPath === part.boardPath

function endOf({ boardPath, ref }: CableEnd, boards: readonly CheckedBoard[]): SpacePoint | null {
  const board = boards.find(({ placement }) => placement.path === boardPath)
  return board ? accessPoint(board, ref) : null
}

/** The middle of a connector: where its cable begins. */
export function accessPoint({ placement, features }: CheckedBoard, ref: string): SpacePoint | null {
  const connector = features.connectors?.find((one) => one.ref === ref)
  if (!connector) return null
  const { x, y, heightMm } = connector
  const z = heightOnBoard(placement.z, features.thicknessMm, heightMm / 2, isOnBottom(features, ref))
  return { ...placePoint(placement, x, y), z }
}

/** What cables have to go around. Only their own connectors aren't in their way. */
interface Obstacle extends SpaceBox {
  part?: CableEnd
}

function obstaclesIn({ obstacles, mounts, space }: EnclosureDesign, boards: readonly CheckedBoard[]): Obstacle[] {
  const onBoards = boards.flatMap(({ placement, features }) =>
    bodiesOf(features, placement.rotation).map(({ ref, box, low, height }): Obstacle => ({
      x: box.minX + placement.x,
      y: box.minY + placement.y,
      z: placement.z + low,
      width: box.maxX - box.minX,
      depth: box.maxY - box.minY,
      height,
      ...(ref !== undefined && { part: { boardPath: placement.path, ref } }),
    })),
  )
  const posts = mounts.map(({ x, y, outer, height }): Obstacle => ({
    x: x - outer / 2,
    y: y - outer / 2,
    z: space.floor,
    width: outer,
    depth: outer,
    height,
  }))
  return [...obstacles, ...onBoards, ...posts]
}

/** What stands on a board, or the board itself, turned with it; `low` counts from the board's underside. */
interface Body {
  ref?: string
  box: Box
  low: number
  height: number
}

/** Searches for layouts ask for the same boards thousands of times, always in quarter turns. */
const known = remembered((_features: BoardFeatures) => new Map<number, Body[]>())

function bodiesOf(features: BoardFeatures, rotation: number): Body[] {
  const bodies = known(features).get(rotation) ?? turnedBodies(features, rotation)
  if (isQuarterTurn(rotation)) known(features).set(rotation, bodies)
  return bodies
}

function turnedBodies({ outline, thicknessMm, components = [] }: BoardFeatures, rotation: number): Body[] {
  const parts = components.filter(({ heightMm }) => heightMm !== 0)
  return [
    { box: rotateRect(outline, rotation), low: 0, height: thicknessMm },
    ...parts.map(({ ref, bounds, heightMm, bottom }) => ({
      ref,
      box: rotateRect(bounds, rotation),
      low: bottom ? -heightMm : thicknessMm,
      height: heightMm,
    })),
  ]
}

/** What later cables have to go around: the cable's straight parts, and the room of its bends. */
function roomOfCable({ points }: CableRoute, { diameter, bendRadius }: { diameter: number; bendRadius: number }) {
  const around = (a: SpacePoint, b: SpacePoint, margin: number): SpaceBox => ({
    x: Math.min(a.x, b.x) - margin,
    y: Math.min(a.y, b.y) - margin,
    z: Math.min(a.z, b.z) - margin,
    width: Math.abs(a.x - b.x) + 2 * margin,
    depth: Math.abs(a.y - b.y) + 2 * margin,
    height: Math.abs(a.z - b.z) + 2 * margin,
  })
  return [
    ...points.slice(1).map((point, index) => around(points[index]!, point, diameter / 2)),
    ...points.slice(1, -1).map((bend) => around(bend, bend, bendRadius + diameter / 2)),
  ]
}
