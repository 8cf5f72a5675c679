import type { Edge, EnclosureDesign } from '@orvenix/model/enclosure'
import type { CadFitAnswer } from '@orvenix/model/enclosure-fit'

type Room = NonNullable<CadFitAnswer<'check'>['room']>
type Source = NonNullable<EnclosureDesign['source']>

/** Measured on files, which round their numbers. */
const SLACK = 0.5
const FLOORS = [0.5, 20] as const

/**
 * Gives a design the room that the file of its case has. A case that doesn't lie around the boards yet is put there: with its
 * floor as far below them as before, and with the walls through which something is plugged in as near.
 */
export function caseAroundBoards(design: EnclosureDesign, room: Room): EnclosureDesign {
  const { source, space } = design
  if (!source) return design
  const size = {
    width: rounded(room.maxX - room.minX),
    depth: rounded(room.maxY - room.minY),
    height: rounded(room.maxZ - room.minZ),
  }
  if (isAround(room, space)) {
    const [x, y, floor] = [room.minX, room.minY, room.minZ].map(rounded) as [number, number, number]
    return { ...design, confirmed: false, space: { ...space, ...size, x, y, floor } }
  }
  const walls = new Set(design.openings.map(({ wall }) => wall))
  const start = (first: number, more: number, [low, high]: [Edge, Edge]) => {
    if (walls.has(low) === walls.has(high)) return rounded(first - more / 2)
    return rounded(walls.has(low) ? first : first - more)
  }
  const x = start(space.x, size.width - space.width, ['minX', 'maxX'])
  const y = start(space.y, size.depth - space.depth, ['minY', 'maxY'])
  const [atX, atY, atZ] = source.position
  const position: Source['position'] = [
    rounded(atX + x - room.minX),
    rounded(atY + y - room.minY),
    rounded(atZ + space.floor - room.minZ),
  ]
  return { ...design, confirmed: false, source: { ...source, position }, space: { ...space, ...size, x, y } }
}

const isAround = (room: Room, { x, y, width, depth, floor }: EnclosureDesign['space']): boolean =>
  x > room.minX - SLACK &&
  y > room.minY - SLACK &&
  x + width < room.maxX + SLACK &&
  y + depth < room.maxY + SLACK &&
  floor > room.minZ - SLACK &&
  floor < room.maxZ &&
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
