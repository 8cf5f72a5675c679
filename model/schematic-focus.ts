import * as z from 'zod'
import { BoardSourceSelection } from './assembly.ts'
import { Hash, someText, text, uuid } from './fields.ts'
import { AssemblyRelativePath } from './paths.ts'
import { SCHEMATIC_PATH } from './project-files.ts'

const sheetName = text(1, 1024)

/** A request to show one component on the saved drawing of its schematic sheet. */
export const SchematicFocus = z
  .strictObject({
    id: uuid,
    projectId: someText,
    /** Milliseconds since 1970. */
    requestedAt: z.number(),
    /** The component's reference designator. */
    reference: text(1, 128),
    value: text(0, 1000),
    sourcePath: AssemblyRelativePath.refine((path) => path.endsWith('.kicad_sch'), {
      error: 'Focus requires a native schematic',
    }),
    sourceSha256: Hash,
    svgPath: AssemblyRelativePath,
    svgSha256: Hash,
    board: BoardSourceSelection.optional(),
    sheet: z
      .strictObject({ identity: sheetName, hierarchyPath: sheetName, pageNumber: z.int().min(1).optional() })
      .optional(),
    /** All source files of the hierarchy. */
    sourceFiles: z
      .array(z.strictObject({ path: AssemblyRelativePath, sha256: Hash }))
      .min(1)
      .max(257)
      .optional(),
    /** Where the component's symbol units are on the drawing, in the coordinates of its page. */
    points: z
      .array(z.object({ x: z.number(), y: z.number(), unit: z.int().min(1) }))
      .min(1)
      .max(32),
    page: z.object({ width: z.number().positive(), height: z.number().positive() }),
  })
  .superRefine(({ board, sourcePath, sourceSha256, sheet, sourceFiles }, context) => {
    const qualified = board !== undefined || sourcePath !== SCHEMATIC_PATH
    if (qualified && !(sheet && sourceFiles))
      context.addIssue('Qualified focus requires native sheet identity and the complete source file snapshot')

    if (!sourceFiles) return
    const repeated = new Set(sourceFiles.map((file) => file.path)).size < sourceFiles.length
    if (repeated || !sourceFiles.some((file) => file.path === sourcePath && file.sha256 === sourceSha256))
      context.addIssue('The source snapshot must include the exact focused native file once')
  })
export type SchematicFocus = z.infer<typeof SchematicFocus>

/** The sheets to choose from when a reference occurs on several of them. */
export const SchematicFocusChoices = z.strictObject({
  projectId: someText,
  reference: text(1, 128),
  board: BoardSourceSelection.optional(),
  /** Goes back unchanged with the chosen sheet, so that a choice made on an older hierarchy is noticed. */
  expectedHierarchyRevision: Hash,
  sheets: z
    .array(z.strictObject({ identity: sheetName, hierarchyPath: sheetName, sourcePath: AssemblyRelativePath }))
    .min(2)
    .max(256),
})
export type SchematicFocusChoices = z.infer<typeof SchematicFocusChoices>

/** The answer of "schematic_focus". */
export const SchematicFocusAnswer = z.union([
  z.object({ focus: SchematicFocus }),
  z.object({ focusChoices: SchematicFocusChoices }),
])
export type SchematicFocusAnswer = z.infer<typeof SchematicFocusAnswer>
