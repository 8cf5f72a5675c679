import * as z from 'zod'
import { dateTime, Hash, text, uuid } from './fields.ts'

export const MechanicalModelFormat = z.enum(['stl', 'glb', 'obj', 'step', 'stp'])
export type MechanicalModelFormat = z.infer<typeof MechanicalModelFormat>

/** "file": the units that the model file itself declares. */
export const MechanicalModelUnits = z.enum(['mm', 'cm', 'm', 'in', 'file'])
export type MechanicalModelUnits = z.infer<typeof MechanicalModelUnits>

/** A model that was copied into the project and not yet placed. */
export const ImportedMechanicalModel = z
  .object({
    contract: z.literal('tallvine.imported-mechanical-model.v1'),
    id: uuid,
    originalName: text(1, 255),
    path: z.string().regex(/^mechanical\/imports\/[a-f0-9-]{36}\/[^/\\]+\.(stl|glb|obj|step|stp)$/i),
    format: MechanicalModelFormat,
    units: MechanicalModelUnits,
    sha256: Hash,
    bytes: z.int().positive(),
    importedAt: dateTime,
    placement: z.literal('unplaced'),
  })
  .refine((model) => model.path.startsWith(`mechanical/imports/${model.id}/`), {
    error: 'Model path must belong to this import.',
  })
  .refine((model) => unitsFit(model.format, model.units), { error: 'Units must match the model format.' })
export type ImportedMechanicalModel = z.infer<typeof ImportedMechanicalModel>

function unitsFit(format: MechanicalModelFormat, units: MechanicalModelUnits): boolean {
  switch (format) {
    case 'glb':
      return units === 'm'
    case 'step':
    case 'stp':
      return units === 'file'
    case 'stl':
    case 'obj':
      return units !== 'file'
  }
}

/** What a STEP file shows of itself; the answer of "cad_fit" to "model_preview". */
export const StepPreview = z.object({
  /** The bytes of a model file as Base64. */
  mesh: z.string(),
  format: z.literal('stl'),
})
export type StepPreview = z.infer<typeof StepPreview>
