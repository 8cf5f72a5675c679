import { type Box, grown, type Polygon } from '@orvenix/common/polygons'
import type { BoardCaseParams } from '@orvenix/model/board-case'
import type { Edge } from '@orvenix/model/enclosure'
import type { BoardFeatures } from './board-features.ts'
import { ventCells } from './vents.ts'

/** What the maker of a case chooses; the rest follows from the board. */
export type CaseWishes = Pick<
  BoardCaseParams,
  'outlineOffsetMm' | 'clearanceMm' | 'ventPattern' | 'ventFaces' | 'snapFit'
>

/** A hole in a wall, seen from the side: `from` and `to` along the wall, `low` and `high` from the case's underside. */
export interface WallOpening {
  ref: string
  edge: Edge
  from: number
  to: number
  low: number
  high: number
  /**
   * The connector reaches into the wall. So the wall is open up to its rim, to let the board in from above, and the lid
   * closes what remains.
   */
  toRim: boolean
}

/** A post on the floor, into whose hole a screw cuts. */
export interface Post {
  x: number
  y: number
  diameter: number
  hole: number
}

/** Everything about a case but its triangles. x and y are those of the board's file, z counts from the case's underside. */
export interface CasePlan {
  params: BoardCaseParams
  /** The room inside, and the case as seen from above. */
  inner: Box
  outer: Box
  /** The upper end of the walls, where the lid lies. */
  rim: number
  posts: Post[]
  /** Blocks for the corners of a board without holes. */
  rests: Box[]
  openings: WallOpening[]
  /** Of walls, their shapes are seen from the side. */
  vents: { face: 'lid' | Edge; shapes: Polygon[] }[]
  /** Where the lid snaps in: the middle of each clip along its wall. */
  clips: { edge: Edge; at: number }[]
}

export const EDGES: Edge[] = ['minX', 'maxX', 'minY', 'maxY']
export const runsAlongX = (edge: Edge): boolean => edge === 'minY' || edge === 'maxY'
/** Where a wall begins and ends along itself. */
export const spanOf = (box: Box, edge: Edge): [number, number] =>
  runsAlongX(edge) ? [box.minX, box.maxX] : [box.minY, box.maxY]

const [WALL, FLOOR, LID] = [2, 2, 2]
const LEAST_STANDOFF = 3
/** How far the lid reaches into the case, and how thick that edge is. */
export const LIP = { width: 1.2, depth: 2, snapDepth: 4, play: 0.2 }
export const CLIP = { length: 8, height: 1.2, reach: 0.5 }
/** Around connectors: plugs have a grip that is wider than what goes in. */
const AROUND_PLUG = 1.8
/** Walls keep this much at their ends, for the corners. */
const CORNER = 1
/** Screws cut into holes that are this much narrower than those that they pass through. */
const PILOT = 0.78

export function planCase(features: BoardFeatures, wishes: CaseWishes): CasePlan {
  const { thicknessMm, parts, connectors } = features
  const { clearanceMm, snapFit } = wishes
  const rooms = parts.map(({ room }) => room)
  const deepest = Math.max(0, ...rooms.map(({ minZ }) => -minZ))
  const tallest = Math.max(thicknessMm, ...rooms.map(({ maxZ }) => maxZ))
  const standoffMm = Math.max(LEAST_STANDOFF, Math.ceil((deepest + 0.5) * 2) / 2)
  const params: BoardCaseParams = { wallMm: WALL, floorMm: FLOOR, lidMm: LID, standoffMm, ...wishes }
  const underside = FLOOR + standoffMm
  const lip = snapFit ? LIP.snapDepth : LIP.depth
  const rim = round(underside + tallest + Math.max(0.5, clearanceMm) + lip)

  const inner = roomInside(features, wishes)
  const openings = joinedAtRim(
    connectors.map(({ ref, edge, room }): WallOpening => {
      const [first, last] = openableSpan(inner, edge)
      const [from, to] = spanOf(room, edge)
      const reach = edge.startsWith('min') ? inner[edge] - room[edge] : room[edge] - inner[edge]
      return {
        ref,
        edge,
        from: round(Math.max(first, from - AROUND_PLUG)),
        to: round(Math.min(last, to + AROUND_PLUG)),
        low: round(Math.max(FLOOR, underside + room.minZ - AROUND_PLUG)),
        high: round(Math.min(rim - lip, underside + room.maxZ + AROUND_PLUG)),
        toRim: reach > -0.2,
      }
    }),
  )
  const posts = features.holes.map(({ x, y, diameterMm }): Post => {
    const hole = Math.round(diameterMm * PILOT * 10) / 10
    return { x, y, hole, diameter: hole + 3.6 }
  })
  const rests = posts.length > 0 ? [] : cornerRests(features, inner)
  const clips = snapFit ? clipsFor(inner, openings) : []
  const wallTop = rim - lip
  return {
    params,
    inner,
    outer: grown(inner, WALL),
    rim,
    posts,
    rests,
    openings,
    clips,
    vents: ventsFor(wishes, { inner, openings, low: FLOOR, high: wallTop }),
  }
}

/** What lies between the walls, as seen from above. */
export function roomInside({ outline, parts, connectors }: BoardFeatures, wishes: CaseWishes): Box {
  const { outlineOffsetMm, clearanceMm } = wishes
  const reached = new Set(connectors.map(({ ref }) => ref))
  // Antennas and the like may stand out over the board's edge.
  const kept = [
    grown(outline, outlineOffsetMm + clearanceMm),
    ...parts.flatMap(({ ref, room }) => (reached.has(ref) ? [] : [grown(room, clearanceMm)])),
  ]
  return {
    minX: round(Math.min(...kept.map(({ minX }) => minX))),
    minY: round(Math.min(...kept.map(({ minY }) => minY))),
    maxX: round(Math.max(...kept.map(({ maxX }) => maxX))),
    maxY: round(Math.max(...kept.map(({ maxY }) => maxY))),
  }
}

/** How much of a wall can be open. */
export function openableSpan(inner: Box, edge: Edge): [number, number] {
  const [first, last] = spanOf(inner, edge)
  return [first + CORNER, last - CORNER]
}

/** Between two that are open to the rim nothing else may stay above an opening: it would hang on nothing. */
function joinedAtRim(openings: WallOpening[]): WallOpening[] {
  const THINNEST = 2
  const isBeside = (a: WallOpening, b: WallOpening) =>
    a.edge === b.edge && a.from < b.to + THINNEST && b.from < a.to + THINNEST
  const open = openings.filter(({ toRim }) => toRim)
  // Grows while it is walked through.
  for (const one of open) open.push(...openings.filter((other) => !open.includes(other) && isBeside(one, other)))
  return openings.map((opening) => ({ ...opening, toRim: open.includes(opening) }))
}

const round = (value: number) => Math.round(value * 1000) / 1000

const overlapping = (a: Box, b: Box) => a.minX < b.maxX && b.minX < a.maxX && a.minY < b.maxY && b.minY < a.maxY

/** Blocks that reach from the case's corners a little below the board, where nothing is soldered. */
function cornerRests({ outline, parts }: BoardFeatures, inner: Box): Box[] {
  const [UNDER, INTO_WALL] = [2, WALL / 2]
  const taken = parts.flatMap(({ below }) => below)
  const [left, right] = [
    { minX: inner.minX - INTO_WALL, maxX: outline.minX + UNDER },
    { minX: outline.maxX - UNDER, maxX: inner.maxX + INTO_WALL },
  ]
  const [back, front] = [
    { minY: inner.minY - INTO_WALL, maxY: outline.minY + UNDER },
    { minY: outline.maxY - UNDER, maxY: inner.maxY + INTO_WALL },
  ]
  return [left, right]
    .flatMap((x) => [back, front].map((y) => ({ ...x, ...y })))
    .filter((rest) => !taken.some((box) => overlapping(box, rest)))
}

/** One in the middle of each wall, or beside its openings. */
function clipsFor(inner: Box, openings: WallOpening[]): CasePlan['clips'] {
  const half = CLIP.length / 2 + 1
  return EDGES.flatMap((edge) => {
    const [first, last] = spanOf(inner, edge)
    const blocked = openings.filter((opening) => opening.edge === edge && opening.toRim)
    const places = [1 / 2, 1 / 4, 3 / 4, 1 / 8, 7 / 8].map((share) => first + (last - first) * share)
    const at = places.find(
      (place) =>
        place - half > first &&
        place + half < last &&
        !blocked.some(({ from, to }) => place + half > from && place - half < to),
    )
    return at === undefined ? [] : [{ edge, at: round(at) }]
  })
}

interface VentRoom {
  inner: Box
  openings: WallOpening[]
  low: number
  high: number
}

function ventsFor({ ventPattern, ventFaces }: CaseWishes, { inner, openings, low, high }: VentRoom): CasePlan['vents'] {
  if (ventPattern === 'none') return []
  const MARGIN = 4
  const faces: CasePlan['vents'] = []
  if (ventFaces !== 'walls') faces.push({ face: 'lid', shapes: ventCells(ventPattern, grown(inner, -MARGIN)) })
  for (const edge of ventFaces === 'lid' ? [] : EDGES) {
    const [first, last] = spanOf(inner, edge)
    const wall = { minX: first + MARGIN, maxX: last - MARGIN, minY: low + 1.5, maxY: high - 1 }
    const taken = openings
      .filter((opening) => opening.edge === edge)
      .map(({ from, to, low: minY, high: maxY, toRim }) =>
        grown({ minX: from, maxX: to, minY, maxY: toRim ? Infinity : maxY }, 1.5),
      )
    faces.push({ face: edge, shapes: ventCells(ventPattern, wall, taken) })
  }
  return faces.filter(({ shapes }) => shapes.length > 0)
}
