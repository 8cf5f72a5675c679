import { apart, bounds, type Box, grown, piecesWithin } from '@orvenix/common/polygons'
import { flatten } from '../shapes.ts'
import type { BoardScene } from './scene.ts'

/** What of a board may reach into some boxes, and of its filled areas only what lies in there: they have most of its corners. */
export function sceneNear(scene: BoardScene, rooms: readonly Box[]): BoardScene {
  const isNear = (box: Box) => rooms.some((room) => !apart(box, room))
  const near: Pick<BoardScene, 'parts' | 'tracks' | 'vias' | 'zones'> = {
    parts: scene.parts.filter(({ box }) => isNear(box)),
    tracks: scene.tracks.filter(({ points, width }) => isNear(grown(bounds([flatten(points)]), width))),
    vias: scene.vias.filter(({ x, y, size }) => isNear(grown({ minX: x, minY: y, maxX: x, maxY: y }, size))),
    zones: scene.zones.flatMap((zone) => {
      const fills = zone.fills.flatMap((fill) => {
        const corners = flatten(fill.points)
        return rooms.flatMap((room) => piecesWithin(corners, room).map((points) => ({ ...fill, points })))
      })
      return fills.length + zone.keepout.length > 0 ? [{ ...zone, fills }] : []
    }),
  }
  // All else is read only if it is asked for.
  return Object.assign(Object.create(scene) as BoardScene, near)
}
