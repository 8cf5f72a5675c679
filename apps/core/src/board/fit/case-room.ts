import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { Manifold, Vec3 } from 'manifold-3d'
import { WALL_NAMES } from '../case/sides.ts'
import type { Room } from '../draw/part-boxes.ts'
import { issue, mm, type NamedRoom } from './issues.ts'

/** Of the length between two walls: looked at between them, where corners, posts and rims don't disturb. */
const LOOKS = [0.2, 0.35, 0.5, 0.65, 0.8]
/** Walls lean, and people measure with a ruler. */
const [SLACK, SLACK_SHARE] = [1, 0.02]

const SIDES = [
  { low: 'minX', high: 'maxX' },
  { low: 'minY', high: 'maxY' },
  { low: 'minZ', high: 'maxZ' },
] as const

export interface CaseRoom extends Room {
  /** Whether its lid lies in another file. */
  isOpen: boolean
  /** Whether there are walls on all sides. */
  isShut: boolean
}

/**
 * The room in a case, as far as most of each wall lies from its middle, or from `near`. Where there is no wall it ends with the
 * case.
 */
export function roomInCase(solid: Manifold, near?: Vec3): CaseRoom {
  const { min, max } = solid.boundingBox()
  const outer: Room = { minX: min[0], minY: min[1], minZ: min[2], maxX: max[0], maxY: max[1], maxZ: max[2] }
  const isIn = near?.every((value, axis) => value > min[axis]! && value < max[axis]!)
  let middle = isIn ? near! : middleOf(outer)
  let room = outer
  // The first look finds the walls, the second one looks between them.
  for (let look = 0; look < 2; look++) {
    const found = { ...outer }
    for (const [axis, { low, high }] of SIDES.entries()) {
      const origins = looksAlong(room, axis, middle[axis]!)
      found[low] = wallFrom(solid, origins, axis, outer[low])
      found[high] = wallFrom(solid, origins, axis, outer[high])
    }
    room = found
    middle = middleOf(room)
  }
  const isShut = SIDES.every(({ low, high }) => room[low] !== outer[low] && room[high] !== outer[high])
  return { ...room, isOpen: room.maxZ === outer.maxZ, isShut }
}

const middleOf = ({ minX, minY, minZ, maxX, maxY, maxZ }: Room): Vec3 => [
  (minX + maxX) / 2,
  (minY + maxY) / 2,
  (minZ + maxZ) / 2,
]

function looksAlong(room: Room, axis: number, at: number): Vec3[] {
  const [first, second] = SIDES.map(({ low, high }) =>
    LOOKS.map((share) => room[low] + (room[high] - room[low]) * share),
  ).filter((_, index) => index !== axis) as [number[], number[]]
  return first.flatMap((a) => second.map((b) => [a, b].toSpliced(axis, 0, at) as Vec3))
}

function wallFrom(solid: Manifold, origins: Vec3[], axis: number, end: number): number {
  const hits = origins.map((origin) => {
    const [hit] = solid.rayCast(origin, origin.with(axis, end) as Vec3)
    return hit ? hit.position[axis]! : end
  })
  return hits.toSorted((a, b) => a - b)[Math.floor(hits.length / 2)]!
}

const NAMES = {
  minX: `${WALL_NAMES.minX} wall`,
  maxX: `${WALL_NAMES.maxX} wall`,
  minY: `${WALL_NAMES.minY} wall`,
  maxY: `${WALL_NAMES.maxY} wall`,
  minZ: 'floor',
  maxZ: 'lid',
}

/** Whether the inside that somebody has typed is that of the file. */
export function insideIssues({ space }: EnclosureDesign, room: CaseRoom): EnclosureFitIssue[] {
  const { x, y, width, depth, floor, height } = space
  const typed: NamedRoom = {
    name: 'Inside',
    minX: x,
    minY: y,
    minZ: floor,
    maxX: x + width,
    maxY: y + depth,
    maxZ: floor + height,
  }
  const size = `${mm(room.maxX - room.minX)} × ${mm(room.maxY - room.minY)} × ${mm(room.maxZ - room.minZ)} mm`
  const isBeside = SIDES.some(({ low, high }) => typed[low] >= room[high] || typed[high] <= room[low])
  if (isBeside) {
    const message = `The boards lie outside your case. Move it around them, and check its units: in this file it measures ${size} inside.`
    return [issue('error', 'outside-space', message, [typed])]
  }
  const beyond = SIDES.flatMap(({ low, high }) => {
    const slack = Math.max(SLACK, SLACK_SHARE * (room[high] - room[low]))
    const over = [
      { side: low, by: room[low] - typed[low] },
      // Nobody knows how much room there is under a lid that isn't here.
      ...(high === 'maxZ' && room.isOpen ? [] : [{ side: high, by: typed[high] - room[high] }]),
    ]
    return over.filter(({ by }) => by > slack)
  })
  if (beyond.length === 0) return []
  const where = beyond.map(({ side, by }) => `${mm(by)} mm into the ${NAMES[side]}`)
  const message = `The inside that was typed reaches ${where.join(', ')}. In this file it measures ${size}.`
  return [issue('error', 'dimensions', message, [typed])]
}
