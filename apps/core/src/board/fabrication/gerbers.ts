import { OUTLINE_LAYER } from '@orvenix/model/board-layers'
import { loadAreas } from '../pcb/areas.ts'
import type { BoardScene } from '../pcb/scene.ts'
import { gerberFile } from './gerber.ts'
import { jobFile, type LayerFile } from './job-file.ts'
import { fabricationLayers, layerInk } from './layer-ink.ts'
import type { MadeFile, Making } from './made-file.ts'

/** Layers beside the copper: what their files say of themselves, and how they are called. */
const OTHERS: [layer: string, fileFunction: string, name: string][] = [
  ['F.Mask', 'Soldermask,Top', 'F_Mask'],
  ['B.Mask', 'Soldermask,Bot', 'B_Mask'],
  ['F.Paste', 'Paste,Top', 'F_Paste'],
  ['B.Paste', 'Paste,Bot', 'B_Paste'],
  ['F.SilkS', 'Legend,Top', 'F_Silkscreen'],
  ['B.SilkS', 'Legend,Bot', 'B_Silkscreen'],
  [OUTLINE_LAYER, 'Profile,NP', 'Edge_Cuts'],
]

/** Finer than usual: calculated edges are what is made. */
export const DETAIL = 0.0001

/** Every layer that a board is made from, and the job file that lists them, named as KiCad names them. */
export async function boardGerbers(scene: BoardScene, making: Making): Promise<MadeFile[]> {
  const board = fabricationLayers(scene, await loadAreas(DETAIL))
  const { copper } = scene
  const coppers = copper.map((layer, index): [string, string, string] => {
    const number = `L${index + 1}`
    if (index === 0) return [layer, `Copper,${number},Top`, 'F_Cu']
    if (index === copper.length - 1) return [layer, `Copper,${number},Bot`, 'B_Cu']
    return [layer, `Copper,${number},Inr`, layer.replace('.', '_')]
  })
  const files = [...coppers, ...OTHERS].map(([layer, fileFunction, name]): LayerFile => {
    // Solder mask is drawn where it is open.
    const about = { fileFunction, polarity: layer.endsWith('.Mask') ? 'Negative' : 'Positive' } as const
    return { name: `board-${name}.gbr`, data: gerberFile(layerInk(board, layer), { ...about, ...making }), ...about }
  })
  return [...files.map(({ name, data }) => ({ name, data })), jobFile(scene, files, making)]
}
