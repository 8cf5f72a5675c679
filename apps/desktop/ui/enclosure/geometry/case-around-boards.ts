import { enclosureComponents, placeRect } from '@orvenix/common/board-in-case'
import { boxAround } from '@orvenix/common/polygons'
import type { Edge, EnclosureDesign } from '@orvenix/model/enclosure'
import type { CadFitAnswer, EnclosureBoardInput } from '@orvenix/model/enclosure-fit'

type Room = NonNullable<CadFitAnswer<'check'>['room']>
type Source = NonNullable<EnclosureDesign['source']>

const FLOORS = [0.5, 20] as const
/** Around boards and their parts, and below boards. */
const [BESIDE, BELOW] = [2, 3]
/** On the other side of a board that makes room for its plugs. */
const LEAST_PLAY = 0.5
/** For lengths that are rounded. */
const SLACK = 0.02

/**
 * Gives a design the room that the file of its case has. A case that doesn't lie around the boards yet is put there: on a floor
 * just below them, and close to the walls through which something is plugged in.
 */
export function caseAroundBoards(
  design: EnclosureDesign,
  room: Room,
  boards: readonly EnclosureBoardInput[],
): EnclosureDesign {
  const { source, space } = design
  if (!source || boards.length === 0) return { ...design, confirmed: false }
  const size = {
    width: rounded(room.maxX - room.minX),
    depth: rounded(room.maxY - room.minY),
    height: rounded(room.maxZ - room.minZ),
  }
  const taken = roomOf(boards, space.clearance)
  // Where there is little room, what is plugged in from outside reaches into the wall.
  const kept = roomOf(boards, space.clearance, design.openings)
  if (isAround(room, kept)) {
    const [x, y, floor] = [room.minX, room.minY, room.minZ].map(rounded) as [number, number, number]
    return { ...design, confirmed: false, space: { ...space, ...size, x, y, floor } }
  }
  const walls = new Set(design.openings.map(({ wall }) => wall))
  const start = (low: Edge & `min${string}`, high: Edge & `max${string}`, length: number) => {
    const middle = (taken[low] + taken[high] - length) / 2
    const atWall = walls.has(low) ? taken[low] - BESIDE : taken[high] + BESIDE - length
    const play = Math.min(Math.max(LEAST_PLAY, space.clearance + SLACK), (length - kept[high] + kept[low]) / 2)
    const wanted = walls.has(low) === walls.has(high) ? middle : atWall
    return rounded(Math.min(kept[low] - play, Math.max(kept[high] + play - length, wanted)))
  }
  const x = start('minX', 'maxX', size.width)
  const y = start('minY', 'maxY', size.depth)
  const floor = Math.max(FLOORS[0], Math.min(FLOORS[1], rounded(taken.minZ)))
  const [atX, atY, atZ] = source.position
  const position: Source['position'] = [
    rounded(atX + x - room.minX),
    rounded(atY + y - room.minY),
    rounded(atZ + floor - room.minZ),
  ]
  return { ...design, confirmed: false, source: { ...source, position }, space: { ...space, ...size, x, y, floor } }
}

/** What boards take with their parts, without those before `openings`, and with the posts on which they lie. */
function roomOf(
  boards: readonly EnclosureBoardInput[],
  clearance: number,
  openings: EnclosureDesign['openings'] = [],
): Room {
  const boxes = boards.map(({ placement, features, modelBounds }): Room => {
    const parts = enclosureComponents(features)
    const isOpen = (ref: string) => openings.some((one) => one.boardPath === placement.path && one.ref === ref)
    // What only tells how low the floor has to lie has no name.
    const inside = parts.filter(({ ref }) => ref !== '' && !isOpen(ref))
    const box = boxAround([features.outline, ...inside.map(({ bounds }) => bounds)])
    const lowest = Math.max(-(modelBounds?.minZ ?? 0), ...parts.map(({ bottom, heightMm }) => (bottom ? heightMm : 0)))
    const deepest = Math.max(BELOW, lowest + Math.max(1, clearance))
    const { z } = placement
    return { ...placeRect(placement, box), minZ: z - deepest, maxZ: z + features.thicknessMm }
  })
  return {
    ...boxAround(boxes),
    minZ: Math.min(...boxes.map(({ minZ }) => minZ)),
    maxZ: Math.max(...boxes.map(({ maxZ }) => maxZ)),
  }
}

/** Boards may lie lower than they would by themselves: their owner knows what is on the floor. */
const isAround = (room: Room, taken: Room): boolean =>
  taken.minX > room.minX &&
  taken.minY > room.minY &&
  taken.maxX < room.maxX &&
  taken.maxY < room.maxY &&
  taken.minZ + BELOW > room.minZ &&
  taken.maxZ < room.maxZ &&
  room.minZ >= FLOORS[0] &&
  room.minZ <= FLOORS[1]

/** Moves the case. The room in it goes along, the boards stay. */
export function withCaseAt(design: EnclosureDesign, position: Source['position']): EnclosureDesign {
  const { source, space } = design
  if (!source) return design
  const [x, y, z] = position.map((place, axis) => place - source.position[axis]!) as Source['position']
  const floor = Math.min(FLOORS[1], Math.max(FLOORS[0], rounded(space.floor + z)))
  return {
    ...design,
    confirmed: false,
    source: { ...source, position },
    space: { ...space, x: rounded(space.x + x), y: rounded(space.y + y), floor },
  }
}

/** Nobody wants to read more of a length. */
const rounded = (length: number): number => Math.round(length * 100) / 100
