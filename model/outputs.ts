import * as z from 'zod'
import { BoardSourceSelection } from './assembly.ts'
import { count, dateTime, Hash, someText, uuid } from './fields.ts'
import { AssemblyRelativePath } from './paths.ts'
import { PCB_PATH, SCHEMATIC_PATH } from './project-files.ts'
import { pathsDiffer } from './receipts.ts'
import { WrittenFiles } from './tools.ts'

/** The receipt of a saved output that has no receipt of its own kind. It lies beside the output, named "<output>.revision.json". */
export const OutputRevision = z
  .strictObject({
    contract: z.literal('tallvine.output-revision.v1'),
    projectId: someText,
    /** The member board that owns the output; absent for the project's root. */
    board: BoardSourceSelection.optional(),
    artifact: AssemblyRelativePath,
    artifactSha256: Hash,
    /** What the output was made from; "saved-files" packages other outputs and says nothing about the PCB. */
    basis: z.enum(['pcb', 'schematic', 'saved-files']),
    inputs: z
      .array(z.strictObject({ path: AssemblyRelativePath, sha256: Hash }))
      .min(1)
      .max(1024),
    /**
     * Of a package that also holds a parts list, which follows from the schematic: the PCB from which all the rest was made.
     * Earlier versions don't take a receipt with this line, and call the package unverified.
     */
    pcbSha256: Hash.optional(),
    generatedAt: dateTime,
    dependencies: z.literal('unverified'),
  })
  .superRefine(checkOutputRevision)
export type OutputRevision = z.infer<typeof OutputRevision>

/** The answer of "render_glb". */
export const BoardModelFiles = WrittenFiles.extend({
  warnings: z.array(z.string()),
  /** Of the parts that belong on the board, those that the model shows. */
  parts: z.object({ total: count, shown: count }),
  /** Who has given the parts their shapes: "KiCad 9.0.2", or "built-in". */
  engine: z.string(),
  /** Why it wasn't the user's KiCad. */
  note: z.string().optional(),
})
export type BoardModelFiles = z.infer<typeof BoardModelFiles>

/** The answer of tools that show the populated board. */
export const BoardPictureFiles = WrittenFiles.extend({
  /** One sentence for each part that isn't shown. */
  warnings: z.array(z.string()),
})
export type BoardPictureFiles = z.infer<typeof BoardPictureFiles>

/** Where the files for a board's manufacturer lie. */
export const GERBER_FOLDER = 'exports/gerbers/'
/** Where machines place the parts. */
export const POSITIONS_PATH = 'exports/positions.csv'
export const BOM_PATH = 'exports/bom.csv'

/** Sentences on what may go wrong with an output. */
const Warnings = z.array(z.object({ message: z.string() }))

/** The answer of tools that export something of a board. */
export const MadeExports = WrittenFiles.extend({
  /** Who has made them: "KiCad 9.0.2", or "built-in". */
  engine: z.string(),
  /** Why it wasn't the user's KiCad. */
  note: z.string().optional(),
  /** What the board lacks to be made from them. */
  warnings: Warnings.optional(),
})
export type MadeExports = z.infer<typeof MadeExports>

/** The answer of "export_bom". */
export const PartsListFile = WrittenFiles.extend({
  /** Why parts may be missing. */
  warnings: z.array(z.string()),
})
export type PartsListFile = z.infer<typeof PartsListFile>

/** The answer of "export_zip". */
export const PackedFiles = z.object({
  /** Of the ZIP, in the project. */
  path: AssemblyRelativePath,
  /** The names of its entries. */
  files: z.array(z.string()),
  /** What there was nothing to pack of, in words. */
  missing: z.array(z.string()),
  warnings: Warnings,
})
export type PackedFiles = z.infer<typeof PackedFiles>

/** The answer of "export_stencil" and "export_laser_stencil". */
export const StencilFiles = WrittenFiles.extend({
  /** Where the first of them lies on this computer. */
  path: z.string(),
  apertureCount: count,
  warnings: Warnings,
})
export type StencilFiles = z.infer<typeof StencilFiles>

/** Asks what outputs were made from. */
export const OutputReceiptsInput = z.strictObject({ paths: z.array(AssemblyRelativePath).min(1).max(10_000) })
export type OutputReceiptsInput = z.infer<typeof OutputReceiptsInput>

/** What is needed to judge many outputs at once. Whatever isn't there is missing in the answer as well. */
export const OutputReceipts = z.object({
  /** The text of each output's receipt, by the output's path. */
  receipts: z.record(z.string(), z.string()),
  /** Of the outputs, and of the files that their receipts name, as they are now. By path. */
  digests: z.record(z.string(), Hash),
})
export type OutputReceipts = z.infer<typeof OutputReceipts>

/** Asks which saved outputs may move to the trash. */
export const OutputTrashReviewInput = z.strictObject({ paths: z.array(AssemblyRelativePath).min(1).max(2000) })
export type OutputTrashReviewInput = z.infer<typeof OutputTrashReviewInput>

/** Moves outputs to the trash, each with the token that its review gave. */
export const OutputTrashMoveInput = z.strictObject({
  files: z
    .array(z.strictObject({ path: AssemblyRelativePath, token: Hash }))
    .min(1)
    .max(2000),
})
export type OutputTrashMoveInput = z.infer<typeof OutputTrashMoveInput>

/** Puts entries of the trash back where they were. */
export const OutputTrashRestoreInput = z.strictObject({ ids: z.array(uuid).min(1).max(2000) })
export type OutputTrashRestoreInput = z.infer<typeof OutputTrashRestoreInput>

/** Keeps a receipt from claiming more than its basis can show. */
function checkOutputRevision(receipt: z.infer<typeof OutputRevision>, context: z.RefinementCtx): void {
  const refuse = (field: string, message: string) => context.addIssue({ code: 'custom', path: [field], message })
  const { artifact, basis, inputs } = receipt
  const paths = inputs.map((input) => input.path)

  if (!/^(renders|exports)\//.test(artifact)) refuse('artifact', 'Use a saved output path')
  if (basis === 'pcb' && !(paths.length === 1 && paths[0] === PCB_PATH)) {
    refuse('inputs', 'PCB exports require the captured native PCB')
  }
  if (
    basis === 'schematic' &&
    !(paths.includes(SCHEMATIC_PATH) && paths.every((path) => /\.kicad_(sch|pro)$/i.test(path)))
  ) {
    refuse('inputs', 'Schematic exports require the captured root and native hierarchy inputs')
  }
  if (
    basis === 'saved-files' &&
    !paths.every((path) => path.startsWith('exports/') && path !== artifact && !path.endsWith('.revision.json'))
  ) {
    refuse('inputs', 'Packaging records the saved manufacturing inputs')
  }
  if (!pathsDiffer(inputs)) refuse('inputs', 'Use distinct input files')
}
