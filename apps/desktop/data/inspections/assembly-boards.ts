import { record } from '@orvenix/common/record'
import { directoryPrefix } from '@orvenix/common/project-paths'
import { BoardSourceSelection } from '@orvenix/model/assembly'
import { OUTLINE_LAYER_NUMBER } from '@orvenix/model/board-layers'
import { PcbOutlineEdge } from '@orvenix/model/pcb-inspection'
import { BOARD_MODEL_PATH, DRC_REPORT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { AssemblyBoardModelRevision, AssemblyPcbCheckReceipt, BOARD_MODEL_REVISION_PATH } from '@orvenix/model/receipts'
import * as z from 'zod'
import { namesBoard, selectedSource } from './assembly.ts'
import { dependenciesMatch, needsLedLensExport } from './board-revisions.ts'
import type { CoreClient } from '../connection/client.ts'
import { sha256Blob } from './digests.ts'
import { InspectedFiles, parseJson, parseReceipt, readBoardSources } from './inspected-files.ts'
import { callPcbInspect, inspectedRows, type PcbPartInspection, parsePcbPartInspection } from './pcb-inspection.ts'
import { boundsOf, type OutlineBounds } from './pcb-outline.ts'
import { pcbToolJson } from './tool-reply.ts'

// One member board of an assembly: its 3D model, its design-rule report, its parts and outline.

type Client = Pick<CoreClient, 'readFileBlob' | 'inspectBoardSources' | 'inspectOutputDependencies'>

export interface AssemblyBoardModelInspection {
  projectId: string
  board: BoardSourceSelection
  /** The PCB as it is now. */
  sourceSha256: string
  /** Where the model lies in the project. */
  path: string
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
  state: 'missing-report' | 'scope-unverified' | 'source-changed' | 'source-unchanged'
  /** The whole report, once it is known to be this board's. */
  report: unknown
}

export async function inspectAssemblyBoardModel(
  client: Client,
  projectId: string,
  selection: BoardSourceSelection,
): Promise<AssemblyBoardModelInspection> {
  const board = BoardSourceSelection.parse(selection)
  const changed = 'PCB changed while checking its model. Recheck this source.'
  const { prefix, files, sourceSha256, model, artifactSha256, text } = await readUnchanged(
    client,
    projectId,
    board,
    changed,
    async (files) => {
      const [model, text, sourceSha256] = await Promise.all([
        files.blob(BOARD_MODEL_PATH),
        files.text(BOARD_MODEL_REVISION_PATH),
        files.requiredDigest(PCB_PATH),
      ])
      return { files, sourceSha256, model, artifactSha256: model && (await sha256Blob(model)), text }
    },
  )
  const saved = parseReceipt(AssemblyBoardModelRevision, text)
  const receipt = namesBoard(saved?.boardSource, projectId, board) ? saved : null

  async function state(): Promise<AssemblyBoardModelInspection['state']> {
    if (!model) return 'missing-model'
    if (!receipt) return 'scope-unverified'
    if (artifactSha256 !== receipt.artifactSha256) return 'artifact-changed'
    const isCurrent =
      sourceSha256 === receipt.sourceSha256 &&
      !(await needsLedLensExport(receipt.ledLensVersion, () => files.requiredBlob(PCB_PATH))) &&
      (await dependenciesMatch(client, projectId, receipt.dependencySnapshot, prefix))
    return isCurrent ? 'source-unchanged' : 'source-changed'
  }
  return {
    projectId,
    board,
    sourceSha256,
    path: prefix + BOARD_MODEL_PATH,
    model,
    artifactSha256,
    state: await state(),
    warnings: receipt?.warnings ?? [],
    pendingModels: receipt?.pendingModels ?? 0,
  }
}

export async function inspectAssemblyPcbCheck(
  client: Client,
  projectId: string,
  selection: BoardSourceSelection,
): Promise<AssemblyPcbCheck> {
  const board = BoardSourceSelection.parse(selection)
  const changed = 'PCB changed while checking the report. Recheck sources before running DRC.'
  const { text, sourceSha256 } = await readUnchanged(client, projectId, board, changed, async (files) => ({
    text: await files.text(DRC_REPORT_PATH),
    sourceSha256: await files.requiredDigest(PCB_PATH),
  }))
  const found = { projectId, board, sourceSha256 }
  if (text === null) return { ...found, state: 'missing-report', report: null }
  const receipt = parseReceipt(AssemblyPcbCheckReceipt, text)
  if (!receipt || !namesBoard(receipt.boardSource, projectId, board)) {
    return { ...found, state: 'scope-unverified', report: null }
  }
  const isCurrent = receipt.pcbRevision.sha256 === sourceSha256
  return { ...found, state: isCurrent ? 'source-unchanged' : 'source-changed', report: parseJson(text) }
}

/** Reads files of a member board, and fails with `changed` unless its PCB is the same before, meanwhile and afterwards. */
async function readUnchanged<Found extends { sourceSha256: string }>(
  client: Client,
  projectId: string,
  board: BoardSourceSelection,
  changed: string,
  read: (files: InspectedFiles) => Promise<Found>,
): Promise<Found & { prefix: string }> {
  async function look() {
    const selected = selectedSource(await readBoardSources(client, projectId), projectId, board)
    if (!selected?.pcbSha256) throw new Error('Board source changed or is unavailable. Select it again.')
    return { prefix: directoryPrefix(selected.source.directory), pcbSha256: selected.pcbSha256 }
  }
  const { prefix, pcbSha256 } = await look()
  const found = await read(new InspectedFiles(client, projectId, prefix))
  const after = await look()
  if (prefix !== after.prefix || found.sourceSha256 !== pcbSha256 || found.sourceSha256 !== after.pcbSha256) {
    throw new Error(changed)
  }
  return { ...found, prefix }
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
  const board = BoardSourceSelection.parse(selection)
  const reply = await callPcbInspect(client, projectId, { kinds: ['components', 'board_geometry'] }, board)
  const inspection = pcbToolJson(reply)
  if (!namesBoard(inspection._board, projectId, board)) {
    throw new Error('This inspection does not belong to the selected board source. Select the board again.')
  }
  const found = parsePcbPartInspection(inspection)
  const geometry = inspectedRows(inspection, 'board_geometry')
  if (!geometry) throw new Error('The selected board has no usable native geometry inspection.')
  const edges = geometry.rows.filter((row) => record(row)?.layer === OUTLINE_LAYER_NUMBER)
  const outline = geometry.truncated === false ? z.array(PcbOutlineEdge).safeParse(edges).data : undefined
  const total = inspectedRows(inspection, 'components')?.total
  return {
    ...found,
    partCount: Number.isSafeInteger(total) ? Math.max(Number(total), found.parts.length) : found.parts.length,
    outlineBounds: outline && outline.length > 0 ? boundsOf(outline) : null,
  }
}
