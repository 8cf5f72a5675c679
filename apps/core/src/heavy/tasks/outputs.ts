import { boardSize } from '../../board/pcb/drawn-parts.ts'
import { drillFiles } from '../../board/fabrication/drill-files.ts'
import { boardGerbers } from '../../board/fabrication/gerbers.ts'
import { lacksOf, undrawn } from '../../board/fabrication/lacks.ts'
import { layerDrawings } from '../../board/fabrication/layer-drawings.ts'
import type { LaserSettings } from '../../board/fabrication/lightburn.ts'
import { laserStencils } from '../../board/fabrication/stencil-laser.ts'
import { printedStencils } from '../../board/fabrication/stencil-print.ts'
import { positionsCsv, unwantedPositions } from '../../board/fabrication/positions.ts'
import { partsOfBoard, partsOfSchematic } from '../../board/parts-list/needed-parts.ts'
import { VERSION } from '../../base/version.ts'
import { type At, bytesOf, type Pcb, readRevision, revisionOf, type Ruled, sceneOf, schematicOf } from './inputs.ts'

/** What manufacturers and shops ask for. */
export const outputs = {
  /** What has to be bought for a board, by its schematic. */
  async partsOfSheets({ settings }: Ruled, at: At) {
    const schematic = await schematicOf(at, settings)
    return { parts: partsOfSchematic(schematic), issues: schematic.issues.map(({ detail }) => detail) }
  },

  partsOfPcb: async (pcb: Pcb) => partsOfBoard(readRevision(bytesOf(pcb))),

  /** What manufacturers ask for. */
  async measureBoard(pcb: Pcb) {
    const scene = revisionOf(pcb)
    return { size: boardSize(scene), copper: scene.copper.length, thickness: scene.thickness }
  },

  /** What it takes to have another program plot the layers. */
  async aboutLayers(pcb: Pcb) {
    const scene = sceneOf(pcb)
    return { copper: scene.copper, lacks: await lacksOf(scene) }
  },

  async plotLayers({ generatedAt, ...pcb }: Pcb & { generatedAt: string }) {
    const scene = sceneOf(pcb)
    const files = await boardGerbers(scene, { version: VERSION, generatedAt })
    return { files, lacks: [...(await lacksOf(scene)), ...undrawn(scene)] }
  },

  listHoles: async ({ generatedAt, ...pcb }: Pcb & { generatedAt: string }) =>
    drillFiles(sceneOf(pcb), { version: VERSION, generatedAt }),

  /** What another program's list of the parts doesn't tell. */
  aboutPositions: async (pcb: Pcb) => unwantedPositions(sceneOf(pcb)),

  async listPositions(pcb: Pcb) {
    const scene = sceneOf(pcb)
    return { data: positionsCsv(scene), unwanted: unwantedPositions(scene) }
  },

  printStencils: ({ thicknessMm, ...pcb }: Pcb & { thicknessMm: number }) => printedStencils(sceneOf(pcb), thicknessMm),

  cutStencils: ({ settings, ...pcb }: Pcb & { settings: LaserSettings }) => laserStencils(sceneOf(pcb), settings),

  outlineLayers: async (pcb: Pcb) => await layerDrawings(sceneOf(pcb)),
}
