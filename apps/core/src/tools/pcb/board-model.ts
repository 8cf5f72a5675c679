import { enumerated } from '@orvenix/common/counted'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { BoardModel } from '../../board/draw/board-glb.ts'
import type { Source } from '../../projects/boards.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { withEngine } from '../../kicad/engine.ts'
import { missingModels, type PartModels } from '../../kicad/part-models.ts'
import { partsModel } from '../../kicad/parts-model.ts'
import type { ToolContext } from '../tool.ts'

export interface DetailedModel extends BoardModel {
  /** Without a closed outline, the box around the parts stands in for the board. */
  hasOutline: boolean
  /** The models that the parts name in their footprints. */
  models: PartModels[]
  /** Parts that KiCad has given their real shape. All others show as plain bodies of their package. */
  real: string[]
  /** Parts of whose models KiCad didn't find all. */
  missing: string[]
  /** Who has given the parts their shapes: "KiCad 9.0.2", or "built-in". */
  engine: string
  /** Why it wasn't the user's KiCad. */
  note?: string
}

/** A 3D model of a board; where KiCad is installed, with the real shapes of its parts, unless it has to be quick. */
export async function boardModel(
  at: Pick<ToolContext, 'board' | 'signal' | 'progress' | 'kicad'>,
  pcb: Source,
  isQuick = false,
): Promise<DetailedModel> {
  const plain = await inWorker('makeModel', pcb, at.signal)
  const { result, ...by } = await withEngine<Omit<DetailedModel, 'engine' | 'note'>>(at, {
    doing: 'adds the real shapes of the parts',
    files: { [PCB_PATH]: pcb.data },
    async byKicad(kicad) {
      const { data, said } = await partsModel(kicad)
      const refs = plain.models.map(({ ref }) => ref)
      const { glb, rooms } = plain
      const order = { ours: { glb, rooms }, kicads: data, refs }
      const { real, ...shaped } = await inWorker('addPartShapes', order, at.signal)
      const undrawn = plain.undrawn.filter((ref) => !real.includes(ref))
      return { ...plain, ...shaped, real, undrawn, missing: missingModels(said) }
    },
    byUs: () => Promise.resolve({ ...plain, real: [], missing: [] }),
    needs: () => !isQuick && plain.models.some(({ shown }) => shown > 0),
  })
  return { ...result, ...by }
}

/** What the shown shapes lack: of a part that isn't there at all it is said by itself. */
export function shapeNotes({ undrawn, real, missing }: Pick<DetailedModel, 'undrawn' | 'real' | 'missing'>): string[] {
  const [partly, wholly] = [true, false].map((isReal) =>
    missing.filter((ref) => real.includes(ref) === isReal && !undrawn.includes(ref)),
  )
  return [
    ...[...new Set(undrawn)].map((ref) => `Could not add 3D model for ${ref}.`),
    ...(partly?.length ? [`Some 3D models are missing in the shapes of ${enumerated(partly)}.`] : []),
    ...(wholly?.length ? [`Shown as plain bodies, for want of 3D models: ${enumerated(wholly)}.`] : []),
  ]
}
