import { apart, bounds, encloses, overlap, polygonDistance, type Polygon } from '@orvenix/common/polygons'
import { isTeardrop } from '../pcb/copper/copper.ts'
import type { BoardScene, Zone } from '../pcb/scene.ts'
import { flatten } from '../shapes.ts'
import { item } from './board-items.ts'
import type { Finding } from './findings.ts'
import type { PcbRule } from './rules.ts'

/** KiCad 9 fills areas of one net that lie in each other without asking which comes first; later versions don't. */
const LAST_OF_KICAD_9 = 20241229

interface Area {
  zone: Zone
  edge: Polygon
  holes: Polygon[]
}

/** Areas of one net that meet and have the same priority, so that nobody knows which is filled first. */
export function zoneOverlaps({ version, copper, zones }: BoardScene): Finding<PcbRule>[] {
  if (version <= LAST_OF_KICAD_9) return []
  const areas = zones
    .filter((zone) => zone.keepout.length === 0 && !isTeardrop(zone))
    .map((zone): Area => {
      const [edge = [], ...holes] = zone.outlines.map(flatten)
      return { zone, edge, holes }
    })
  return areas.flatMap((one, index) =>
    areas.slice(index + 1).flatMap((other): Finding<PcbRule>[] => {
      const [a, b] = [one.zone, other.zone]
      if (a.net !== b.net || a.priority !== b.priority) return []
      const layer = copper.find((name) => a.layers.includes(name) && b.layers.includes(name))
      if (layer === undefined || !meet(one, other)) return []
      const items = [one, other].map(({ zone, edge: [[x, y] = [0, 0]] }) =>
        item(`Zone [${zone.net || '<no net>'}] on ${layer}`, x, y, zone.node),
      )
      const description = 'Copper areas overlap and have the same priority'
      return [{ type: 'zones_intersect', severity: 'error', description, items }]
    }),
  )
}

function meet(a: Area, b: Area): boolean {
  if (apart(bounds([a.edge]), bounds([b.edge]))) return false
  if (isInHole(a, b) || isInHole(b, a)) return false
  return overlap(a.edge, b.edge) || polygonDistance(a.edge, b.edge) < 1e-6
}

const isInHole = ({ edge }: Area, { holes }: Area) =>
  holes.some((hole) => edge.every((corner) => encloses(hole, corner)))
