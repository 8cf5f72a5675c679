import { directoryPrefix } from '@orvenix/common/project-paths'
import { mapWithLimit } from '@orvenix/common/tasks'
import { AssemblySchematicInspection, BoardSourceSelection } from '@orvenix/model/assembly'
import { KICAD_PROJECT_PATH } from '@orvenix/model/project-files'
import {
  AssemblySchematicPreviewRevision,
  RootSchematicPreviewRevision,
  SCHEMATIC_PREVIEW_REVISION_PATH,
  type SchematicPreviewContent,
} from '@orvenix/model/receipts'
import { namesBoard, selectedSource } from './assembly.ts'
import { dependenciesMatch } from './board-revisions.ts'
import type { CoreClient } from '../connection/client.ts'
import { sha256Blob } from './digests.ts'
import { InspectedFiles, parseReceipt, readBoardSources } from './inspected-files.ts'
import { pcbToolJson } from './tool-reply.ts'

type Client = Pick<CoreClient, 'readFileBlob' | 'inspectBoardSources' | 'inspectOutputDependencies'>
type Sheet = SchematicPreviewContent['sheets'][number]

const MAX_RECEIPT_BYTES = 512 * 1024

/** The saved drawings of a board's schematic. */
export interface SchematicPreviewInspection {
  /** Null for the root board. */
  board: BoardSourceSelection | null
  sourceRevision: string | null
  sheets: Sheet[]
  sheet: Sheet | null
  /** The drawing of `sheet`, also when it isn't the recorded one. */
  svg: string | null
  state: 'missing-preview' | 'scope-unverified' | 'artifact-changed' | 'source-changed' | 'source-unchanged'
  dependencies: 'unverified'
}

export const inspectRootSchematicPreview = (client: Client, projectId: string, selectedPath?: string | null) =>
  inspectSchematicPreview(client, projectId, null, selectedPath)

export const inspectAssemblySchematicPreview = async (
  client: Client,
  projectId: string,
  board: BoardSourceSelection,
  selectedPath?: string | null,
) => inspectSchematicPreview(client, projectId, BoardSourceSelection.parse(board), selectedPath)

/**
 * Reads one sheet of the saved drawings, the first unless a path is given, and judges all of them. It looks at the board and
 * the receipt before and after, and fails when they have changed, so that no answer mixes two states of the project.
 */
export async function inspectSchematicPreview(
  client: Client,
  projectId: string,
  board: BoardSourceSelection | null,
  selectedPath?: string | null,
): Promise<SchematicPreviewInspection> {
  const before = await schematicSource(client, projectId, board)
  const prefix = directoryPrefix(before.directory)
  const files = new InspectedFiles(client, projectId, prefix)
  const saved = await files.text(SCHEMATIC_PREVIEW_REVISION_PATH, MAX_RECEIPT_BYTES)
  const receipt = schematicReceiptOf(saved, projectId, board)

  const sheets = receipt?.sheets ?? []
  const sheet = (selectedPath ? sheets.find(({ path }) => path === selectedPath) : sheets[0]) ?? null
  if (receipt && !sheet) throw new Error('The saved schematic pages changed. Select a page again.')
  const sourcesMatch = async () => !receipt || receiptMatchesSources(client, projectId, prefix, receipt)
  const matchedBefore = await sourcesMatch()
  const drawing = sheet && (await files.blob(sheet.path))
  const drawingMatches = drawing && (await sha256Blob(drawing)) === sheet.sha256
  const matches = matchedBefore && (await sourcesMatch())

  const after = await schematicSource(client, projectId, board)
  if (JSON.stringify(after) !== JSON.stringify(before)) {
    throw new Error('Schematic source directory or provenance changed during inspection.')
  }
  const latest = new InspectedFiles(client, projectId, prefix)
  if ((await latest.text(SCHEMATIC_PREVIEW_REVISION_PATH, MAX_RECEIPT_BYTES)) !== saved) {
    throw new Error('Schematic previews changed during inspection. Recheck this source.')
  }

  function state(): SchematicPreviewInspection['state'] {
    if (saved === null) return 'missing-preview'
    if (!receipt) return 'scope-unverified'
    if (!drawingMatches) return 'artifact-changed'
    return matches ? 'source-unchanged' : 'source-changed'
  }
  return {
    board,
    sourceRevision: receipt?.sourceRevision ?? null,
    sheets,
    sheet,
    svg: drawing ? await drawing.text() : null,
    state: state(),
    dependencies: 'unverified',
  }
}

/** Where the schematic lies, and where it came from. */
async function schematicSource(client: Client, projectId: string, board: BoardSourceSelection | null) {
  const boards = await readBoardSources(client, projectId)
  if (board) {
    const selected = selectedSource(boards, projectId, board)
    if (!selected) throw new Error('Schematic source changed or is unavailable. Select this board again.')
    return selected.source
  }
  if (boards.projectId !== projectId || boards.mode !== 'single') {
    throw new Error('The root schematic source changed. Reopen the selected board.')
  }
  return { directory: '.' }
}

/** What the receipt's text says of this board's drawings; null when they belong to another one. */
export function schematicReceiptOf(text: string | null, projectId: string, board: BoardSourceSelection | null) {
  if (board) {
    const receipt = parseReceipt(AssemblySchematicPreviewRevision, text)
    return namesBoard(receipt?.boardSource, projectId, board) ? receipt : null
  }
  const receipt = parseReceipt(RootSchematicPreviewRevision, text)
  return receipt?.projectId === projectId ? receipt : null
}

async function receiptMatchesSources(
  client: Client,
  projectId: string,
  prefix: string,
  { sourceFiles, dependencySnapshot }: SchematicPreviewContent,
): Promise<boolean> {
  if (!(await dependenciesMatch(client, projectId, dependencySnapshot, prefix))) return false
  const files = new InspectedFiles(client, projectId, prefix)
  const matches = await mapWithLimit(sourceFiles, 4, async ({ path, sha256 }) => (await files.digest(path)) === sha256)
  if (matches.includes(false)) return false
  // A project file that has appeared since would change the drawings, too.
  return (
    sourceFiles.some(({ path }) => path === KICAD_PROJECT_PATH) || (await files.digest(KICAD_PROJECT_PATH)) === null
  )
}

/** What the tool "schematic_inspect" has answered for this board. */
export function captureAssemblySchematicInspection(
  result: unknown,
  projectId: string,
  board: BoardSourceSelection,
): AssemblySchematicInspection {
  const inspection = AssemblySchematicInspection.parse(pcbToolJson(result))
  if (!namesBoard(inspection._board, projectId, board)) {
    throw new Error('The schematic inspection belongs to a different board source. Inspect this source again.')
  }
  return inspection
}
