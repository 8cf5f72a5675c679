/*
 * Tells whether saved schematic drawings still match the design they were made from. Root and
 * assembly boards both go through `inspectSchematicPreview`, which opens the board's files, reads
 * the receipt, picks a sheet and compares the recorded digests with the files as they are now.
 * `schematicReceiptOf` first decides whether the receipt belongs to the board; until then nothing
 * in it is used. Answers of the inspection tool pass a similar test of their board.
 */
import { AssemblySchematicInspection, type BoardSourceSelection } from '@orvenix/model/assembly'
import {
  AssemblySchematicPreviewRevision,
  RootSchematicPreviewRevision,
  SCHEMATIC_PREVIEW_REVISION_PATH,
  type SchematicPreviewContent,
} from '@orvenix/model/receipts'
import { proofOfSheets } from '@orvenix/model/standing'
import { namesBoard } from './assembly.ts'
import { parseReceipt } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'
import { inspectedBoard } from './inspected-board.ts'
import { pcbToolJson } from './tool-reply.ts'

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
  /**
   * In order of precedence: no receipt, one that can't be read or is of another board, a drawing
   * that differs from its record, a source that differs, no difference.
   */
  state: 'missing-preview' | 'scope-unverified' | 'artifact-changed' | 'source-changed' | 'source-unchanged'
  dependencies: 'unverified'
}

export const inspectRootSchematicPreview = (client: FileReader, projectId: string, selectedPath?: string | null) =>
  inspectSchematicPreview(client, projectId, null, selectedPath)

export const inspectAssemblySchematicPreview = (
  client: FileReader,
  projectId: string,
  board: BoardSourceSelection,
  selectedPath?: string | null,
) => inspectSchematicPreview(client, projectId, board, selectedPath)

/** Reads one sheet of the saved drawings, the first unless a path is given, and judges it. */
export async function inspectSchematicPreview(
  client: FileReader,
  projectId: string,
  board: BoardSourceSelection | null,
  selectedPath?: string | null,
): Promise<SchematicPreviewInspection> {
  const files = await inspectedBoard(client, projectId, board, {
    gone: board
      ? 'Schematic source changed or is unavailable. Select this board again.'
      : 'The root schematic source changed. Reopen the selected board.',
    changed: 'Schematic previews changed during inspection. Recheck this source.',
  })
  const text = await files.text(SCHEMATIC_PREVIEW_REVISION_PATH, MAX_RECEIPT_BYTES)
  const receipt = schematicReceiptOf(text, projectId, board)
  const { sheets = [], sourceRevision = null } = receipt ?? {}
  // An unknown path gives null instead of the first sheet, while an empty one counts as no choice.
  const sheet = (selectedPath ? sheets.find(({ path }) => path === selectedPath) : sheets[0]) ?? null
  const found = { board, sourceRevision, sheets, sheet, dependencies: 'unverified' } as const
  // Has to come before the check of `sheet`: without a receipt there are no sheets, and a missing
  // preview would be reported as a lost page.
  if (!receipt) return { ...found, svg: null, state: text === null ? 'missing-preview' : 'scope-unverified' }
  if (!sheet) throw new Error('The saved schematic pages changed. Select a page again.')
  // The proof is cut down to the sheet shown, so that a changed drawing of page 2 doesn't put page
  // 1 in doubt. The sources still count beyond that sheet: a change of power.kicad_sch makes page
  // 1 'source-changed', too.
  const doubts = await files.doubtsAbout(proofOfSheets({ ...receipt, sheets: [sheet] }))
  const isAsDrawn = !doubts.some(({ path }) => path === sheet.path)
  return {
    ...found,
    svg: await files.text(sheet.path),
    state: !isAsDrawn ? 'artifact-changed' : doubts.length > 0 ? 'source-changed' : 'source-unchanged',
  }
}

/** What the receipt's text says of this board's drawings; null when they belong to another one. */
export function schematicReceiptOf(text: string | null, projectId: string, board: BoardSourceSelection | null) {
  if (board) {
    const receipt = parseReceipt(AssemblySchematicPreviewRevision, text)
    return namesBoard(receipt?.boardSource, projectId, board) ? receipt : null
  }
  const receipt = parseReceipt(RootSchematicPreviewRevision, text)
  // Without a valid receipt undefined is compared with the id, which gives null as well.
  return receipt?.projectId === projectId ? receipt : null
}

/** What the tool "schematic_inspect" has answered for this board. */
export function captureAssemblySchematicInspection(
  result: unknown,
  projectId: string,
  board: BoardSourceSelection,
): AssemblySchematicInspection {
  const inspection = AssemblySchematicInspection.parse(pcbToolJson(result))
  // An answer of the right shape can still be about another board, or about this one under an
  // older manifest.
  if (!namesBoard(inspection._board, projectId, board)) {
    throw new Error('The schematic inspection belongs to a different board source. Inspect this source again.')
  }
  return inspection
}
