import { child } from '@orvenix/common/kicad/tree'
import { apart, type Box, bounds } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { filledZone } from '../../route/board-draft.ts'
import { type Drawn, filled, flatten } from '../../shapes.ts'
import { isTeardrop, type WithCopper } from '../copper/copper.ts'
import { withChanged } from '../file/last-board.ts'
import type { DesignRules } from '../rules.ts'
import { partsByOwnName } from '../part-names.ts'
import type { BoardPart, BoardScene, Zone } from '../scene.ts'
import { canFillZones, type ChangedPlace, renewZones } from './zone-fill.ts'

/**
 * The file of a board on which parts have moved, with its filled areas around them filled anew, and the nets of those that
 * only KiCad can fill.
 */
export async function withMovedGround(
  data: Buffer,
  { before, after }: Record<'before' | 'after', BoardScene>,
  references: string[],
  rules: DesignRules,
): Promise<{ data: Buffer; unfilled: string[] }> {
  const layers = (1 << after.copper.length) - 1
  const changes = [before, after].flatMap((scene) =>
    [...partsByOwnName(scene.parts)].flatMap(([name, part]) =>
      references.includes(name) ? [{ layers, box: reachOf(part, scene) }] : [],
    ),
  )
  const { fills, unfilled } = await renewedGround(after, changes, rules)
  const zones = [...fills].map(([{ node }, fill]) => [node, filledZone(after, node, fill)] as const)
  return { data: withChanged(data, after, new Map(zones)), unfilled }
}

/**
 * The filled areas of a board as they are where something has changed, and the nets of those that only KiCad can fill. Areas
 * that nobody has filled stay empty.
 */
export async function renewedGround(
  scene: BoardScene,
  changes: ChangedPlace[],
  rules: DesignRules,
): Promise<{ fills: Map<Zone, Drawn[]>; unfilled: string[] }> {
  const fills = canFillZones(scene) ? await renewZones(scene, rules, changes, new Set(filledAreas(scene))) : new Map()
  return { fills, unfilled: onlyForKicad(scene, changes) }
}

/** The nets of filled areas that would have to follow some changes, and that only KiCad can fill. */
export function onlyForKicad(scene: BoardScene, changes: ChangedPlace[]): string[] {
  if (canFillZones(scene)) return []
  const isNear = ({ outlines }: Zone) => {
    const drawn = bounds(outlines.map(flatten))
    return changes.some(({ box }) => !apart(box, drawn))
  }
  return [...new Set(filledAreas(scene).flatMap((zone) => (isNear(zone) ? [zone.net] : [])))]
}

function filledAreas({ root, zones }: BoardScene): Zone[] {
  const own = new Set(root)
  return zones.filter((zone) => zone.keepout.length === 0 && own.has(zone.node) && isFilled(zone) && !isTeardrop(zone))
}

export const onlyKicadFills = (nets: string[]): string =>
  `The filled areas of ${nets.map((net) => net || 'no net').join(', ')} are as they were: only KiCad can fill such areas. Open the board there and press B.`

/** As far as a part has copper, holes, edges of the board or areas that it keeps free. */
export function reachOf(part: BoardPart, { zones }: BoardScene): Box {
  const { minX, minY, maxX, maxY } = part.box
  const edges = part.drawings.filter(({ layer }) => layer === OUTLINE_LAYER)
  const own = zones.filter(({ node }) => part.node.includes(node))
  return bounds([
    [
      [minX, minY],
      [maxX, maxY],
    ],
    ...edges.map(({ points }) => flatten(points)),
    ...own.flatMap(({ outlines }) => outlines.map(flatten)),
  ])
}

/** A board's copper with all that areas may get which nobody has filled yet. */
export function asIfFilled({ copper, parts, tracks, vias, zones, drawings, copperTexts }: WithCopper): WithCopper {
  const filledZones = zones.map((zone) => {
    const [points = []] = zone.outlines
    if (isFilled(zone) || zone.keepout.length > 0) return zone
    return { ...zone, fills: zone.layers.map((layer) => ({ ...filled(points), layer })) }
  })
  return { copper, parts, tracks, vias, zones: filledZones, drawings, copperTexts }
}

const isFilled = ({ node, fills }: Zone) => fills.length > 0 || child(node, 'fill')?.[1] === 'yes'
