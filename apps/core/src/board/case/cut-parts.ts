import { grown } from '@orvenix/common/polygons'
import type { Room } from '../draw/part-boxes.ts'
import type { CasePlan } from './case-plan.ts'
import type { Builder, CaseSolids } from './case-solids.ts'
import { listed } from './case-warnings.ts'
import type { PlacedBoard } from './placed-board.ts'
import { roomsInMaterial } from './rooms-in-material.ts'
import { runsAlongX } from './sides.ts'

/** How far wires that were cut off reach below a board. */
const PIN = 1.2

/** The names of what has no room in each part of a case. */
type Cut = Record<keyof CaseSolids, string[]>

interface Thing extends Room {
  ref: string
}

/** Lays a finished case over a board, its parts and their pins: what a plan has forgotten shows only here. */
export function cutParts(build: Builder, solids: CaseSolids, board: PlacedBoard): Cut {
  const { z, parts, below, connectors } = board
  const bodies = new Map(connectors.map(({ ref, room }) => [ref, room]))
  return cutBy(build, solids, [
    ...parts.map(({ ref, room, bottom }) => {
      // Of what stands on a board only thin wires reach below it.
      const body = bodies.get(ref) ?? (bottom ? room : { ...room, minZ: Math.max(0, room.minZ) })
      return { ...raised(body, z), ref }
    }),
    ...below.map(({ ref, minX, minY, maxX, maxY }) => ({ minX, minY, maxX, maxY, minZ: z - PIN, maxZ: z, ref })),
  ])
}

/** The same for what is plugged in, on its way through the walls. */
export function shutPlugs(build: Builder, solids: CaseSolids, { inner, outer }: CasePlan, board: PlacedBoard): Cut {
  const outside = grown(outer, 1)
  const ways = board.connectors.map(({ ref, edge, way }): Thing => {
    const [low, high] = [inner[edge], outside[edge]].toSorted((a, b) => a - b) as [number, number]
    const inWall = runsAlongX(edge) ? { minY: low, maxY: high } : { minX: low, maxX: high }
    return { ...raised(way, board.z), ...inWall, ref }
  })
  return cutBy(build, solids, ways)
}

const raised = (room: Room, z: number): Room => ({ ...room, minZ: z + room.minZ, maxZ: z + room.maxZ })

function cutBy(build: Builder, { base, lid }: CaseSolids, things: Thing[]): Cut {
  const namesIn = (solid: typeof base) => [...new Set(roomsInMaterial(build, solid, things).map(({ ref }) => ref))]
  return { base: namesIn(base), lid: namesIn(lid) }
}

/** In sentences, for whoever prints the case. */
export const cutWarnings = (parts: Cut, plugs: Cut): string[] =>
  (['base', 'lid'] as const).flatMap((where) => [
    ...(parts[where].length > 0 ? [`The ${where} has no room for ${listed(parts[where])}: cut it free there.`] : []),
    ...(plugs[where].length > 0 ? [`The ${where} is in the way of the plugs of ${listed(plugs[where])}.`] : []),
  ])
