import { isPortablePath } from '@orvenix/common/project-paths'
import * as z from 'zod'
import { ReceiptBoardSource } from './assembly.ts'
import { count, dateTime, Hash, someText, text } from './fields.ts'
import { AssemblyRelativePath } from './paths.ts'
import { BOARD_MODEL_PATH, PCB_PATH, PCB_SVG_PATH, SCHEMATIC_PATH } from './project-files.ts'

// A receipt lies beside a saved output and binds it to the bytes it was made from. Paths are relative to the board's
// directory. Some of these records are open because newer writers add keys: see each one.

/** Where the receipt of an output lies: beside it. */
export const receiptPath = (output: string): string => `${output}.revision.json`

export const PCB_PREVIEW_REVISION_PATH = receiptPath(PCB_SVG_PATH)
export const BOARD_MODEL_REVISION_PATH = receiptPath(BOARD_MODEL_PATH)
export const SCHEMATIC_PREVIEW_REVISION_PATH = 'renders/schematic.revision.json'
export const PRODUCT_VIDEO_MANIFEST_PATH = 'exports/product-video.json'
export const PRODUCT_VIDEO_POSTER_PATH = 'exports/product-video-poster.png'
/** The same video in each format. */
export const PRODUCT_VIDEO_PATHS = {
  mp4: 'exports/product-video.mp4',
  webm: 'exports/product-video.webm',
  gif: 'exports/product-video.gif',
} as const

/** Marks a PCB drawing whose coordinates are the board's own millimetres, on its root element. */
export const PCB_SVG_COORDINATE_SYSTEM = 'kicad-pcb-mm-v1'

/** The further files on which an output depends. Readers compare `revision` only. */
export const ProjectDependencySnapshot = z.strictObject({
  revision: Hash,
  files: z.array(z.strictObject({ path: AssemblyRelativePath, sha256: Hash.nullable() })).max(4096),
  unresolved: z.array(z.string()).max(4096),
  external: z
    .array(z.strictObject({ declared: z.string(), sha256: Hash.nullable() }))
    .max(4096)
    .optional(),
})
export type ProjectDependencySnapshot = z.infer<typeof ProjectDependencySnapshot>

/** What the receipts of outputs made from the PCB have in common. */
const PcbOutputRevision = z.object({
  source: z.literal(PCB_PATH),
  sourceSha256: Hash,
  artifactSha256: Hash,
  generatedAt: dateTime,
  dependencySnapshot: ProjectDependencySnapshot.optional(),
})

/** The receipt of the PCB drawing. It drops a member's `boardSource`: whoever needs the root's receipt looks for that key in the JSON. */
export const PcbPreviewRevision = PcbOutputRevision.extend({
  contract: z.literal('tallvine.pcb-preview-revision.v1'),
  artifact: z.literal(PCB_SVG_PATH),
})
export type PcbPreviewRevision = z.infer<typeof PcbPreviewRevision>

/** The part of a design-rule report that names the checked PCB. */
export const PcbCheckSourceReceipt = z.object({ pcbRevision: z.object({ sha256: Hash, bytes: count }) })
export type PcbCheckSourceReceipt = z.infer<typeof PcbCheckSourceReceipt>

export const AssemblyPcbCheckReceipt = PcbCheckSourceReceipt.extend({ boardSource: ReceiptBoardSource })
export type AssemblyPcbCheckReceipt = z.infer<typeof AssemblyPcbCheckReceipt>

/** The receipt of the board's 3D model. */
export const BoardModelRevision = PcbOutputRevision.extend({
  contract: z.literal('tallvine.board-model-revision.v1'),
  artifact: z.literal(BOARD_MODEL_PATH),
  dependencies: z.literal('unverified'),
  /** Where part models were looked for. It proves neither that all were found nor that they are current. */
  modelProjectDirectory: AssemblyRelativePath.optional(),
  /** Absent from models exported before LED lenses were made translucent. */
  ledLensVersion: z.literal(1).optional(),
  /** How many part models the file doesn't hold yet. */
  pendingModels: z.int().positive().optional(),
  warnings: z.array(z.string()).optional(),
})
export type BoardModelRevision = z.infer<typeof BoardModelRevision>

export const AssemblyBoardModelRevision = BoardModelRevision.extend({
  boardSource: ReceiptBoardSource,
  warnings: z.array(z.string()).default([]),
})
export type AssemblyBoardModelRevision = z.infer<typeof AssemblyBoardModelRevision>

export const SchematicSourceFile = z.strictObject({ path: someText, sha256: Hash })
export type SchematicSourceFile = z.infer<typeof SchematicSourceFile>

const NativeSheet = z.strictObject({
  identity: text(1, 1024),
  hierarchyPath: text(1, 1024),
  nativePath: AssemblyRelativePath.refine((path) => path.endsWith('.kicad_sch'), { error: 'Use a .kicad_sch file' }),
  pageNumber: z.int().positive(),
})

/** What the receipts of a root board's and of a member's schematic drawings have in common. */
export const SchematicPreviewContent = z.strictObject({
  contract: z.literal('tallvine.schematic-preview-revision.v1'),
  sourceRevision: Hash,
  /** One more than there can be sheets: the project file is among them. */
  sourceFiles: z.array(SchematicSourceFile).min(1).max(257),
  /** One for each drawn page, in page order. */
  sheets: z
    .array(z.strictObject({ path: someText, name: text(1, 512), sha256: Hash, nativeSheet: NativeSheet.optional() }))
    .min(1)
    .max(256),
  generatedAt: dateTime,
  dependencySnapshot: ProjectDependencySnapshot.optional(),
  dependencies: z.literal('unverified'),
})
export type SchematicPreviewContent = z.infer<typeof SchematicPreviewContent>

export const AssemblySchematicPreviewRevision = SchematicPreviewContent.extend({
  boardSource: ReceiptBoardSource,
}).superRefine(checkSchematicPreview)
export type AssemblySchematicPreviewRevision = z.infer<typeof AssemblySchematicPreviewRevision>

export const RootSchematicPreviewRevision = SchematicPreviewContent.extend({ projectId: someText })
  .superRefine(checkSchematicPreview)
  .refine((receipt) => receipt.sheets.every((sheet) => sheet.nativeSheet), {
    error: 'Working circuit sheets require captured native identities',
  })
export type RootSchematicPreviewRevision = z.infer<typeof RootSchematicPreviewRevision>

/** A model that a product video shows. */
export const VideoInput = z.strictObject({
  path: AssemblyRelativePath.refine((path) => /\.(glb|stl|obj)$/i.test(path), {
    error: 'Use a .glb, .stl or .obj file',
  }),
  sha256: Hash,
})
export type VideoInput = z.infer<typeof VideoInput>

export const VideoOutput = z.strictObject({
  path: z.enum(Object.values(PRODUCT_VIDEO_PATHS)),
  sha256: Hash,
})
export type VideoOutput = z.infer<typeof VideoOutput>

/** The receipt of the product video: `revision` in its manifest. */
export const ProductVideoInputRevision = z
  .strictObject({
    contract: z.literal('tallvine.video-input-revision.v1'),
    inputs: z.array(VideoInput).min(1).max(256),
    outputs: z.array(VideoOutput).min(1).max(3),
  })
  .refine(({ inputs, outputs }) => pathsDiffer(inputs) && pathsDiffer(outputs), {
    error: 'Revision paths must be distinct',
  })
export type ProductVideoInputRevision = z.infer<typeof ProductVideoInputRevision>

export function pathsDiffer(files: { path: string }[]): boolean {
  return new Set(files.map((file) => file.path)).size === files.length
}

function checkSchematicPreview(receipt: SchematicPreviewContent, context: z.RefinementCtx): void {
  const refuse = (path: PropertyKey[], message: string) => context.addIssue({ code: 'custom', path, message })

  const sources = new Set<string>()
  for (const [index, { path }] of receipt.sourceFiles.entries()) {
    if (!isPortablePath(path) || !/\.kicad_(sch|pro)$/.test(path) || sources.has(path)) {
      refuse(['sourceFiles', index, 'path'], 'Use distinct native source paths within the declared board directory')
    }
    sources.add(path)
  }
  if (!sources.has(SCHEMATIC_PATH)) refuse(['sourceFiles'], 'The native root schematic is required')

  const drawings = new Set<string>()
  const identities = new Set<string>()
  const pages = new Set<number>()
  for (const [index, { path, nativeSheet }] of receipt.sheets.entries()) {
    if (!isPortablePath(path) || !/^renders\/schematic\/.*\.svg$/s.test(path) || drawings.has(path)) {
      refuse(['sheets', index, 'path'], 'Use distinct versioned schematic SVG paths')
    }
    drawings.add(path)
    if (!nativeSheet) continue
    const { nativePath, identity, pageNumber } = nativeSheet
    if (!sources.has(nativePath) || identities.has(identity) || pages.has(pageNumber)) {
      refuse(
        ['sheets', index, 'nativeSheet'],
        'Every circuit page needs one distinct native sheet instance from the captured sources',
      )
    }
    identities.add(identity)
    pages.add(pageNumber)
  }
}
