/*
 * Inspects one member board of an assembly in three independent ways. The model and report
 * inspections read the project's files through the same guarded view of the board, which fails
 * when the selection no longer holds or the PCB changes midway. They then judge from a receipt or
 * report whether the saved output belongs to the board and fits its present PCB. The third
 * inspection reads no files: it asks the core service's PCB tool, checks that the reply names the
 * selected board, and takes parts and outline from it.
 */
import { record } from '@orvenix/common/record'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import { OUTLINE_LAYER_NUMBER } from '@orvenix/model/board-layers'
import { PcbOutlineEdge } from '@orvenix/model/pcb-inspection'
import { BOARD_MODEL_PATH, DRC_REPORT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { checkStanding, comparesSchematic } from '@orvenix/model/standing'
import * as z from 'zod'
import { namesBoard } from './assembly.ts'
import { pictureFault } from './board-revisions.ts'
import { type MemberCheckState, memberCheckState } from './check-state.ts'
import type { CoreClient } from '../connection/client.ts'
import { inspectedBoard, modelReceipt } from './inspected-board.ts'
import { parseJson } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'
import { callPcbInspect, inspectedRows, type PcbPartInspection, parsePcbPartInspection } from './pcb-inspection.ts'
import { boundsOf, type OutlineBounds } from './pcb-outline.ts'
import { pcbToolJson } from './tool-reply.ts'

// One member board of an assembly: its 3D model, its design-rule report, its parts and outline.

export interface AssemblyBoardModelInspection {
  projectId: string
  board: BoardSourceSelection
  /** The PCB as it is now. */
  sourceSha256: string
  /** Where the model lies in the project. */
  path: string
  /**
   * Null only when there is no file. A model whose receipt is in doubt is still handed over, so
   * the state has to be looked at before it is relied on.
   */
  model: Blob | null
  artifactSha256: string | null
  state: 'missing-model' | 'scope-unverified' | 'artifact-changed' | 'source-changed' | 'source-unchanged'
  warnings: string[]
  /** How many part models the file doesn't hold yet. */
  pendingModels: number
}

export interface AssemblyPcbCheck {
  projectId: string
  board: BoardSourceSelection
  /** The PCB as it is now. */
  sourceSha256: string
  state: MemberCheckState
  /** The whole report, once it is known to be this board's. */
  report: unknown
  /** The board was compared with its schematic. */
  comparesSchematic: boolean
}

const GONE = 'Board source changed or is unavailable. Select it again.'

export async function inspectAssemblyBoardModel(
  client: FileReader,
  projectId: string,
  board: BoardSourceSelection,
): Promise<AssemblyBoardModelInspection> {
  const changed = 'PCB changed while checking its model. Recheck this source.'
  const files = await inspectedBoard(client, projectId, board, { gone: GONE, changed })
  const receipt = await modelReceipt(files, projectId, board)
  const model = await files.blob(BOARD_MODEL_PATH)
  // Empty in two cases: the receipt has no fault, or there is no receipt to judge. The state must
  // therefore rule out a missing receipt before it reads this as good news.
  const fault = receipt && (await pictureFault(files, receipt))

  // The order decides which problem is told when several apply. With the model gone and its
  // receipt still there, the answer is missing-model, while the receipt's warnings are reported
  // all the same.
  function state(): AssemblyBoardModelInspection['state'] {
    if (!model) return 'missing-model'
    if (!receipt) return 'scope-unverified'
    if (!fault) return 'source-unchanged'
    // Faults other than a changed model file are told as a changed source. That includes a receipt
    // without a lens version for a board with LEDs, even if the PCB is the same.
    return fault === 'artifact-changed' ? fault : 'source-changed'
  }
  return {
    projectId,
    board,
    sourceSha256: await files.requiredDigest(PCB_PATH),
    path: files.prefix + BOARD_MODEL_PATH,
    model,
    artifactSha256: await files.digest(BOARD_MODEL_PATH),
    state: state(),
    warnings: receipt?.warnings ?? [],
    pendingModels: receipt?.pendingModels ?? 0,
  }
}

export async function inspectAssemblyPcbCheck(
  client: FileReader,
  projectId: string,
  board: BoardSourceSelection,
): Promise<AssemblyPcbCheck> {
  const changed = 'PCB changed while checking the report. Recheck sources before running DRC.'
  const files = await inspectedBoard(client, projectId, board, { gone: GONE, changed })
  // The owner is the project together with the selection, manifest digest included, so a report
  // made under an earlier manifest does not count as this board's.
  const standing = await checkStanding(files, 'drc', { projectId, ...board })
  const state = memberCheckState(standing)
  // Ownership is a separate question from being current: a report on an older PCB passes here and
  // is shown with the state source-changed.
  const isOwn = state !== 'missing-report' && state !== 'scope-unverified'
  const report = isOwn ? parseJson(await files.text(DRC_REPORT_PATH)) : null
  return {
    projectId,
    board,
    sourceSha256: await files.requiredDigest(PCB_PATH),
    state,
    report,
    comparesSchematic: comparesSchematic(standing.proof),
  }
}

export interface AssemblyBoardInspection extends PcbPartInspection {
  /** Of all parts on the board, which may be more than the listed ones. */
  partCount: number
  /** None where the board has no outline, or one that wasn't told as a whole. */
  outlineBounds: OutlineBounds | null
}

export async function inspectAssemblyBoard(
  client: Pick<CoreClient, 'callTool'>,
  projectId: string,
  selection: BoardSourceSelection,
): Promise<AssemblyBoardInspection> {
  // A malformed selection throws here, before the service is asked anything.
  const board = BoardSourceSelection.parse(selection)
  const reply = await callPcbInspect(client, projectId, { kinds: ['components', 'board_geometry'] }, board)
  const inspection = pcbToolJson(reply)
  // Checked before any part or edge is read, so that the geometry of another board can't appear
  // under this selection.
  if (!namesBoard(inspection._board, projectId, board)) {
    throw new Error('This inspection does not belong to the selected board source. Select the board again.')
  }
  const found = parsePcbPartInspection(inspection)
  const geometry = inspectedRows(inspection, 'board_geometry')
  if (!geometry) throw new Error('The selected board has no usable native geometry inspection.')
  // Filtered before the edges are parsed, so rows of other layers need not have the shape of an
  // outline edge.
  const edges = geometry.rows.filter((row) => record(row)?.layer === OUTLINE_LAYER_NUMBER)
  // The flag must be exactly false: a reply that leaves it out counts as incomplete. One edge that
  // doesn't parse drops the whole outline, since a box around the remaining edges could be too
  // small.
  const outline = geometry.truncated === false ? z.array(PcbOutlineEdge).safeParse(edges).data : undefined
  // Used only when it is a whole number, and never below the number of listed parts: 700 with one
  // part listed gives 700, 0 gives 1, and a missing total gives 1.
  const total = inspectedRows(inspection, 'components')?.total
  return {
    ...found,
    partCount: Number.isSafeInteger(total) ? Math.max(Number(total), found.parts.length) : found.parts.length,
    outlineBounds: outline && outline.length > 0 ? boundsOf(outline) : null,
  }
}
