import { grown } from '@orvenix/common/polygons'
import type { Manifold } from 'manifold-3d'
import type { Room } from '../draw/part-boxes.ts'
import type { Builder } from './case-solids.ts'

/** Parts are compared as boxes, which are wider than they. */
const PLAY = 0.3
/** In cubic millimetres. */
const LEAST = 0.5

/** Which of these rooms the material of a case takes. */
export function roomsInMaterial<T extends Room>(build: Builder, solid: Manifold, rooms: T[]): T[] {
  const boxes = rooms.flatMap((room) => {
    const { minX, minY, maxX, maxY } = grown(room, -PLAY)
    const [low, high] = [room.minZ + PLAY, room.maxZ - PLAY]
    const isSolid = minX < maxX && minY < maxY && low < high
    return isSolid ? [{ room, box: build.block({ minX, minY, maxX, maxY }, low, high) }] : []
  })
  const isTaken = (box: Manifold) => build.common(solid, box).volume() > LEAST
  // Mostly nothing is, which one look tells.
  if (boxes.length === 0 || !isTaken(build.joined(boxes.map(({ box }) => box)))) return []
  return boxes.filter(({ box }) => isTaken(box)).map(({ room }) => room)
}
