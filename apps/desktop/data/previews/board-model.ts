import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { BOARD_MODEL_REVISION_PATH, BoardModelRevision } from '@orvenix/model/receipts'
import type { BoardRef } from '../connection/board-ref.ts'
import type { CoreClient } from '../connection/client.ts'
import { inspectAssemblyBoardModel } from '../inspections/assembly-boards.ts'
import { dependenciesMatch, needsLedLensExport } from '../inspections/board-revisions.ts'
import { sha256Blob } from '../inspections/digests.ts'
import { InspectedFiles, parseReceipt } from '../inspections/inspected-files.ts'

/** The 3D model of a saved board. */
export interface LivePreviewModel {
  /** The same object for as long as the bytes are the same: a 3D view loads them once. */
  blob: Blob
  warnings: string[]
  /** How many part models it doesn't hold yet. */
  pendingModels: number
  digest: string
}

interface BoardModelRequest {
  client: Pick<CoreClient, 'readFileBlob' | 'inspectBoardSources' | 'inspectOutputDependencies'>
  board: BoardRef
  /** The SHA-256 of the PCB that is meant. */
  pcbSha256: string
  /** Has the model made, with these further arguments. */
  render: (options: object) => Promise<unknown>
  /** Shows a model that still lacks part models. */
  showLocal: (model: LivePreviewModel) => void
  isOnline: boolean
}

/** The saved model if it is the board's, else a new one: first with the part models found here, then with all of them. */
export async function loadProgressiveBoardModel(request: BoardModelRequest): Promise<LivePreviewModel> {
  const { render, showLocal, isOnline } = request
  let model = await readModel(request, true)
  if (!model) {
    await render({ localModelsOnly: true })
    model = await readModel(request, false)
  }
  if (!model) throw new Error('Model does not match the saved board.')
  if (model.pendingModels === 0 || !isOnline) return model

  showLocal(model)
  await render({ completeLocalPreview: model.digest })
  const complete = await readModel(request, false)
  if (!complete) throw new Error('Board changed while loading component models.')
  return complete
}

/** The saved model, if it was made from this PCB. */
const readModel = (request: BoardModelRequest, comparesDependencies: boolean): Promise<LivePreviewModel | null> =>
  request.board.selection
    ? readMemberModel(request, request.board.selection)
    : readRootModel(request, comparesDependencies)

async function readMemberModel({ client, board, pcbSha256 }: BoardModelRequest, selection: BoardSourceSelection) {
  const found = await inspectAssemblyBoardModel(client, board.projectId, selection)
  if (found.sourceSha256 !== pcbSha256) throw new Error(BOARD_CHANGED)
  const { state, model, artifactSha256, warnings, pendingModels } = found
  if (state !== 'source-unchanged' || !model || !artifactSha256) return null
  return { blob: model, warnings, pendingModels, digest: artifactSha256 }
}

async function readRootModel({ client, board, pcbSha256 }: BoardModelRequest, comparesDependencies: boolean) {
  const { projectId } = board
  const files = new InspectedFiles(client, projectId)
  const receipt = parseReceipt(BoardModelRevision, await files.text(BOARD_MODEL_REVISION_PATH))
  if (receipt?.sourceSha256 !== pcbSha256) return null
  if (comparesDependencies && !(await dependenciesMatch(client, projectId, receipt.dependencySnapshot))) return null
  const [blob, pcb] = await Promise.all([files.blob(BOARD_MODEL_PATH), files.blob(PCB_PATH)])
  if (!blob || !pcb) return null
  if ((await sha256Blob(pcb)) !== pcbSha256) throw new Error(BOARD_CHANGED)
  if (await needsLedLensExport(receipt.ledLensVersion, async () => pcb)) return null
  const digest = await sha256Blob(blob)
  if (digest !== receipt.artifactSha256) return null
  return { blob, warnings: receipt.warnings ?? [], pendingModels: receipt.pendingModels ?? 0, digest }
}

const BOARD_CHANGED = 'Board changed while opening its model.'
