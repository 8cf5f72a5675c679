import { child, patch } from '@orvenix/common/kicad/tree'
import { apart, type Box, bounds } from '@orvenix/common/polygons'
import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { filledZone } from '../../route/board-draft.ts'
import { flatten } from '../../shapes.ts'
import { isTeardrop } from '../copper/copper.ts'
import { withLists, writtenBoard } from '../file/last-board.ts'
import type { DesignRules } from '../rules.ts'
import type { BoardPart, BoardScene, Zone } from '../scene.ts'
import { textIn } from '../file/written-lists.ts'
import { renewZones } from './zone-fill.ts'

/** Since this version, filled areas are written as they are here. */
const KICAD_6 = 20211014

/**
 * The file of a board on which parts have moved, with its filled areas around them filled anew, and the nets of those that
 * only KiCad can fill. Areas that nobody has filled stay empty.
 */
export async function withMovedGround(
  data: Buffer,
  { before, after }: Record<'before' | 'after', BoardScene>,
  references: string[],
  rules: DesignRules,
): Promise<{ data: Buffer; unfilled: string[] }> {
  const boxes = [before, after].flatMap((scene) =>
    scene.parts.flatMap((part) => (references.includes(part.ref) ? [reachOf(part, scene)] : [])),
  )
  const { lists } = writtenBoard(data)
  const written = new Map(after.root.slice(1).map((node, index) => [node, lists[index]!]))
  const areas = after.zones.filter(
    (zone) => zone.keepout.length === 0 && written.has(zone.node) && isFilled(zone) && !isTeardrop(zone),
  )
  const canFill = after.version >= KICAD_6
  const layers = (1 << after.copper.length) - 1
  const changes = boxes.map((box) => ({ layers, box }))
  const fills = await renewZones(after, rules, changes, new Set(canFill ? areas : []))
  const changed = [...fills].map(([{ node }, fill]) => {
    const list = written.get(node)!
    const text = Buffer.from(patch(textIn(list), node, filledZone(after, node, fill)))
    return [list, { name: list.name, data: text, start: 0, end: text.length }] as const
  })
  const isNear = ({ outlines }: Zone) => {
    const drawn = bounds(outlines.map(flatten))
    return boxes.some((box) => !apart(box, drawn))
  }
  return {
    data: changed.length > 0 ? withLists(writtenBoard(data), new Map(changed)).data : data,
    unfilled: canFill ? [] : [...new Set(areas.filter(isNear).map(({ net }) => net))],
  }
}

/** As far as a part has copper, holes, edges of the board or areas that it keeps free. */
function reachOf(part: BoardPart, { zones }: BoardScene): Box {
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

const isFilled = ({ node, fills }: Zone) => fills.length > 0 || child(node, 'fill')?.[1] === 'yes'
