import { compareNames } from '@orvenix/common/collate'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import {
  PCB_PREVIEW_REVISION_PATH,
  PcbPreviewRevision,
  SCHEMATIC_PREVIEW_REVISION_PATH,
  type SchematicPreviewContent,
} from '@orvenix/model/receipts'
import { type Proof, proofOfPicture, proofOfSheets } from '@orvenix/model/standing'
import { type DesignFiles, type DesignParts, readDesignParts } from './design-parts.ts'
import { inspectedBoard, modelReceipt } from './inspected-board.ts'
import { type InspectedFiles, parseReceipt } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'
import { schematicReceiptOf } from './schematic-inspection.ts'
import type { SelectionPart } from './selection-parts.ts'
import { lastingWorker } from './worker-requests.ts'

/**
 * Where a board's parts lie on its saved drawings and in its model. Each entry holds for the one output with that digest:
 * a part must never be marked on a drawing of another revision.
 */
export interface PartSelectionIndex {
  /** All parts of the board and of the sheets below, R2 before R10. */
  references: string[]
  pcb: { parts: SelectionPart[]; sha256: string; /** Of the board itself. */ sourceSha256: string } | null
  model: { references: string[]; sha256: string } | null
  sheets: SheetSelection[]
}

export interface SheetSelection {
  /** The sheet's drawing. */
  path: string
  identity: string
  /** The names on the way to the sheet: "/" for the first. */
  name: string
  sha256: string
  parts: SelectionPart[]
}

/** A board of 4 MB takes a quarter of a second and more, in which the page would stand still. */
const WORKER_SIZE = 300_000

const readInWorker = lastingWorker<DesignFiles, DesignParts>(
  () => new Worker(new URL('./design-parts-worker.ts', import.meta.url), { type: 'module' }),
)

const LARGEST_FILE = 20_000_000
export const TOO_LARGE = 'Design exceeds component selection limits.'

export async function inspectSelectionIndex(
  client: FileReader,
  projectId: string,
  selection?: BoardSourceSelection | null,
): Promise<PartSelectionIndex> {
  const board = selection ?? null
  const files = await inspectedBoard(client, projectId, board, {
    gone: board ? 'Board source changed. Select it again.' : 'Select a board source first.',
    changed: 'Design changed while loading component selection. Try again.',
  })
  const [pcb, drawing, model, schematic] = await Promise.all([
    readDesign(files, PCB_PATH),
    files.text(PCB_PREVIEW_REVISION_PATH).then((text) => parseReceipt(PcbPreviewRevision, text)),
    modelReceipt(files, projectId, board),
    files.text(SCHEMATIC_PREVIEW_REVISION_PATH).then((text) => schematicReceiptOf(text, projectId, board)),
  ])
  const isOfDesign = async ({ sources }: Proof) => (await files.doubtsAbout({ sources })).length === 0
  const sheets = schematic && (await isOfDesign(proofOfSheets(schematic))) ? await nativeSheets(files, schematic) : []
  const root = sheets.length > 0 ? await readDesign(files, SCHEMATIC_PATH) : null
  // Apart from each other: mostly only one of them has changed since the last time.
  const [{ pcb: pcbParts }, { sheets: sheetParts }] = await Promise.all([
    designParts({ pcb, root: null, sheets: [] }),
    designParts({ pcb: null, root, sheets }),
  ])
  const pcbReferences = pcbParts.map(({ ref }) => ref)
  return {
    references: [...new Set([...pcbReferences, ...sheetParts.flat().map(({ ref }) => ref)])].sort(compareNames),
    pcb:
      drawing && (await isOfDesign(proofOfPicture(drawing)))
        ? { parts: pcbParts, sha256: drawing.artifactSha256, sourceSha256: drawing.sourceSha256 }
        : null,
    model:
      model && (await isOfDesign(proofOfPicture(model)))
        ? { references: pcbReferences, sha256: model.artifactSha256 }
        : null,
    sheets: sheets.map(({ path, identity, name, sha256 }, index) => {
      return { path, identity, name, sha256, parts: sheetParts[index]! }
    }),
  }
}

/** The designs read last. Most changes of a project leave its design as it was. */
const recentDesigns = new Set<{ files: DesignFiles; parts: Promise<DesignParts> }>()
const MOST_DESIGNS = 6

function designParts(files: DesignFiles): Promise<DesignParts> {
  for (const known of recentDesigns) if (areSame(known.files, files)) return known.parts
  const distinct = new Set([files.pcb, files.root, ...files.sheets.map(({ file }) => file)])
  const size = [...distinct].reduce((sum, file) => sum + (file?.size ?? 0), 0)
  const design = { files, parts: size > WORKER_SIZE ? readInWorker(files) : readDesignParts(files) }
  recentDesigns.add(design)
  const [oldest = design] = recentDesigns
  if (recentDesigns.size > MOST_DESIGNS) recentDesigns.delete(oldest)
  design.parts.catch(() => recentDesigns.delete(design)) // reading may succeed the next time
  return design.parts
}

const areSame = (a: DesignFiles, b: DesignFiles): boolean =>
  a.pcb === b.pcb &&
  a.root === b.root &&
  a.sheets.length === b.sheets.length &&
  a.sheets.every(
    ({ identity, file }, index) => b.sheets[index]!.identity === identity && b.sheets[index]!.file === file,
  )

/** The sheets that are drawn, with their files. */
async function nativeSheets(files: InspectedFiles, { sheets }: SchematicPreviewContent) {
  const found = await Promise.all(
    sheets.map(async ({ path, sha256, nativeSheet }) => {
      const file = nativeSheet && (await readDesign(files, nativeSheet.nativePath))
      return file ? { path, sha256, file, identity: nativeSheet.identity, name: nativeSheet.hierarchyPath } : []
    }),
  )
  return found.flat()
}

async function readDesign(files: InspectedFiles, path: string): Promise<Blob | null> {
  const file = await files.blob(path)
  if (file && file.size > LARGEST_FILE) throw new Error(TOO_LARGE)
  return file
}
