import { type Polygon, rect } from '@orvenix/common/polygons'
import { type Areas, asArea } from '../pcb/areas.ts'
import { boardAreas, type BoardScene } from '../pcb/scene.ts'

/** The outer edges of a board. One whose edge isn't drawn yet still shows its parts on something. */
export function boardEdges(scene: BoardScene): Polygon[] {
  const { minX, minY, maxX, maxY } = scene.box
  const edges = boardAreas(scene).map(({ edge }) => asArea(edge))
  return edges.length > 0 ? edges : [rect([minX, minY], [maxX, maxY])]
}

/** What is left of a board without its cut-outs and some `holes`. */
export function boardSolid(scene: BoardScene, areas: Areas, holes: Polygon[]): Polygon[] {
  const cutOuts = boardAreas(scene).flatMap((area) => area.holes.map(asArea))
  return areas.combine(boardEdges(scene), [...cutOuts, ...holes])
}
