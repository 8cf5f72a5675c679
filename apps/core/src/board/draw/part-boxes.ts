import type { Box } from '@orvenix/common/polygons'
import type { BoardPart } from '../pcb/scene.ts'
import { Mesh } from '../render/mesh.ts'
import { addPart } from '../render/parts.ts'

/** Room in millimetres of the board's file. z counts from the board's underside. */
export interface Room extends Box {
  minZ: number
  maxZ: number
}

/** The room as seen from above. */
export const planOf = ({ minX, minY, maxX, maxY }: Box): Box => ({ minX, minY, maxX, maxY })

/** The room around everything that is shown of a part, its soldered wires too; undefined when nothing is. */
export function partRoom(part: BoardPart, thickness: number): Room | undefined {
  const mesh = new Mesh([0, 0])
  if (!addPart(mesh, part, thickness)) return undefined
  const room = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity, minZ: Infinity, maxZ: -Infinity }
  for (let at = 0; at < mesh.positions.length; at += 3) {
    const [x = 0, up = 0, z = 0] = mesh.positions.slice(at, at + 3)
    room.minX = Math.min(room.minX, x)
    room.maxX = Math.max(room.maxX, x)
    room.minY = Math.min(room.minY, -up)
    room.maxY = Math.max(room.maxY, -up)
    room.minZ = Math.min(room.minZ, z)
    room.maxZ = Math.max(room.maxZ, z)
  }
  return room
}

export const roomAround = (rooms: Room[]): Room => ({
  minX: Math.min(...rooms.map(({ minX }) => minX)),
  minY: Math.min(...rooms.map(({ minY }) => minY)),
  maxX: Math.max(...rooms.map(({ maxX }) => maxX)),
  maxY: Math.max(...rooms.map(({ maxY }) => maxY)),
  minZ: Math.min(...rooms.map(({ minZ }) => minZ)),
  maxZ: Math.max(...rooms.map(({ maxZ }) => maxZ)),
})
