import { compareNames } from '@orvenix/common/collate'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import { KICAD_PROJECT_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import {
  AssemblyBoardModelRevision,
  BOARD_MODEL_REVISION_PATH,
  BoardModelRevision,
  PCB_PREVIEW_REVISION_PATH,
  PcbPreviewRevision,
  SCHEMATIC_PREVIEW_REVISION_PATH,
} from '@orvenix/model/receipts'
import type { CoreClient } from '../connection/client.ts'
import { namesBoard, selectedSource } from './assembly.ts'
import { type DesignFiles, type DesignParts, readDesignParts } from './design-parts.ts'
import { sha256Blob } from './digests.ts'
import { boardPrefix, InspectedFiles, parseReceipt, readBoardSources } from './inspected-files.ts'
import { schematicReceiptOf } from './schematic-inspection.ts'
import type { SelectionPart } from './selection-parts.ts'
import { lastingWorker } from './worker-requests.ts'

type Client = Pick<CoreClient, 'readFileBlob' | 'inspectBoardSources'>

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
const LARGEST_RECEIPT = 512 * 1024

/** Reads everything twice: when something has changed meanwhile, it fails instead of mixing two states of the project. */
export async function inspectSelectionIndex(
  client: Client,
  projectId: string,
  selection?: BoardSourceSelection | null,
): Promise<PartSelectionIndex> {
  const board = selection ? BoardSourceSelection.parse(selection) : null
  const prefix = await prefixOf(client, projectId, board)
  const files = new KeptFiles(client, projectId, prefix)
  const [pcb, pcbReceipt, modelReceipt, schematicReceipt] = await Promise.all([
    files.read(PCB_PATH),
    files.receipt(PCB_PREVIEW_REVISION_PATH),
    files.receipt(BOARD_MODEL_REVISION_PATH),
    files.receipt(SCHEMATIC_PREVIEW_REVISION_PATH),
  ])
  const drawing = parseReceipt(PcbPreviewRevision, pcbReceipt)
  const model = parseReceipt(BoardModelRevision, modelReceipt)
  const modelOwner = parseReceipt(AssemblyBoardModelRevision, modelReceipt)?.boardSource
  const sheets = await nativeSheets(files, schematicReceiptOf(schematicReceipt, projectId, board))

  const root = sheets.length > 0 ? await files.read(SCHEMATIC_PATH) : null
  // Apart from each other: mostly only one of them has changed since the last time.
  const [{ pcb: pcbParts }, { sheets: sheetParts }] = await Promise.all([
    designParts({ pcb, root: null, sheets: [] }),
    designParts({ pcb: null, root, sheets }),
  ])
  const pcbSha256 = pcb && (await sha256Blob(pcb))
  const pcbReferences = pcbParts.map(({ ref }) => ref)
  const isModelOfBoard = !board || namesBoard(modelOwner, projectId, board)

  if (await files.haveChanged()) {
    throw new Error('Design changed while loading component selection. Try again.')
  }
  if ((await prefixOf(client, projectId, board)) !== prefix) throw new Error('Board source moved during inspection.')
  return {
    references: [...new Set([...pcbReferences, ...sheetParts.flat().map(({ ref }) => ref)])].sort(compareNames),
    pcb:
      drawing && drawing.sourceSha256 === pcbSha256
        ? { parts: pcbParts, sha256: drawing.artifactSha256, sourceSha256: pcbSha256 }
        : null,
    model:
      model && model.sourceSha256 === pcbSha256 && isModelOfBoard
        ? { references: pcbReferences, sha256: model.artifactSha256 }
        : null,
    sheets: root
      ? sheets.map(({ path, identity, name, sha256 }, index) => {
          return { path, identity, name, sha256, parts: sheetParts[index]! }
        })
      : [],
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

async function prefixOf(client: Client, projectId: string, board: BoardSourceSelection | null): Promise<string> {
  const boards = await readBoardSources(client, projectId)
  if (boards.projectId !== projectId) throw new Error('Project changed during component inspection.')
  if (!board) {
    if (boards.mode !== 'single') throw new Error('Select a board source first.')
    return ''
  }
  const selected = selectedSource(boards, projectId, board)
  if (!selected) throw new Error('Board source changed. Select it again.')
  return boardPrefix(selected.source.directory)
}

/** The sheets that are drawn as they are now, with their files; none when any source has changed since. */
async function nativeSheets(files: KeptFiles, receipt: ReturnType<typeof schematicReceiptOf>) {
  if (!receipt) return []
  for (const { path, sha256 } of receipt.sourceFiles) {
    const source = await files.read(path)
    if (!source || (await sha256Blob(source)) !== sha256) return []
  }
  // A project file that has appeared since would change the drawings, too.
  const knowsProjectFile = receipt.sourceFiles.some(({ path }) => path === KICAD_PROJECT_PATH)
  if (!knowsProjectFile && (await files.read(KICAD_PROJECT_PATH))) return []

  const sheets = await Promise.all(
    receipt.sheets.map(async ({ path, sha256, nativeSheet }) => {
      const file = nativeSheet && (await files.read(nativeSheet.nativePath))
      return file ? { path, sha256, file, identity: nativeSheet.identity, name: nativeSheet.hierarchyPath } : []
    }),
  )
  return sheets.flat()
}

/** Files as they were when they were first read, missing ones included. */
class KeptFiles {
  readonly #inspect: () => InspectedFiles
  readonly #files: InspectedFiles
  readonly #kept = new Map<string, Promise<Blob | null>>()

  constructor(client: Client, projectId: string, prefix: string) {
    this.#inspect = () => new InspectedFiles(client, projectId, prefix)
    this.#files = this.#inspect()
  }

  read(path: string): Promise<Blob | null> {
    const kept = this.#kept.get(path) ?? this.#files.blob(path)
    this.#kept.set(path, kept)
    return kept.then((file) => {
      if (file && file.size > LARGEST_FILE) throw new Error('Design exceeds component selection limits.')
      return file
    })
  }

  /** Nothing when it is larger than any receipt. */
  async receipt(path: string): Promise<string | null> {
    const file = await this.read(path)
    return file && file.size <= LARGEST_RECEIPT ? file.text() : null
  }

  async haveChanged(): Promise<boolean> {
    const latest = this.#inspect()
    const changed = await Promise.all(
      [...this.#kept].map(async ([path, kept]) => {
        const file = await kept
        return (await latest.digest(path)) !== (file && (await sha256Blob(file)))
      }),
    )
    return changed.includes(true)
  }
}
