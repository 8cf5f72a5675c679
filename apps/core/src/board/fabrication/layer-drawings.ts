import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { holeShapes, partHoles } from '../draw/board-layers.ts'
import { loadAreas, outlinesOf } from '../pcb/areas.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { dxfFile } from './dxf.ts'
import { DETAIL } from './gerbers.ts'
import { fabricationLayers, layerInk } from './layer-ink.ts'
import type { MadeFile } from './made-file.ts'

/** The layers that mechanical programs want to see. */
export const DRAWN_LAYERS = ['F.Cu', 'B.Cu', OUTLINE_LAYER]

/** The edges of the copper on both sides, and the board's outline with the holes of its parts, all seen from the top. */
export async function layerDrawings(scene: BoardScene): Promise<MadeFile[]> {
  const areas = await loadAreas(DETAIL)
  const board = fabricationLayers(scene, areas)
  const holes = outlinesOf(holeShapes(scene))
  return DRAWN_LAYERS.map((layer) => {
    const shapes = layerInk(board, layer).flatMap((ink) => ink.shapes)
    const ways =
      layer === OUTLINE_LAYER
        ? [...shapes, ...partHoles(scene)]
        : areas.combine(outlinesOf(shapes, 16), holes).map((points) => ({ points, closed: true }))
    const name = layer.replace('.', '_')
    return { name: `board-${name}.dxf`, data: dxfFile([{ name, colour: 7, ways }]) }
  })
}
