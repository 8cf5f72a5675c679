import { BOARD_MODEL_PATH, PCB_PATH } from '@orvenix/model/project-files'
import type { BoardRef } from '../connection/board-ref.ts'
import { pictureFault } from '../inspections/board-revisions.ts'
import { inspectedBoard, modelReceipt } from '../inspections/inspected-board.ts'
import type { FileReader } from '../inspections/seen-project.ts'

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
  client: FileReader
  board: BoardRef
  /** The SHA-256 of the PCB that is meant. */
  pcbSha256: string
  /** Has the model made, with these further arguments. */
  render: (options: object) => Promise<unknown>
  /** Shows a model that still lacks part models. */
  showLocal: (model: LivePreviewModel) => void
  /** The saved model is wanted as it is, also of an earlier board. */
  isKept?: boolean | undefined
  isOnline: boolean
}

/** The saved model if it is the board's, else a new one: first with the part models found here, then with all of them. */
export async function loadProgressiveBoardModel(request: BoardModelRequest): Promise<LivePreviewModel> {
  const { render, showLocal, isKept, isOnline } = request
  let model = await readModel(request)
  if (!model && !isKept) {
    await render({ localModelsOnly: true })
    model = await readModel(request)
  }
  if (!model) throw new Error('Model does not match the saved board.')
  if (model.pendingModels === 0 || isKept || !isOnline) return model

  showLocal(model)
  await render({ completeLocalPreview: model.digest })
  const complete = await readModel(request)
  if (!complete) throw new Error('Board changed while loading component models.')
  return complete
}

/** The saved model, if it was made from this PCB or is wanted all the same. */
async function readModel({ client, board, pcbSha256, isKept }: BoardModelRequest): Promise<LivePreviewModel | null> {
  const { projectId, selection = null } = board
  const files = await inspectedBoard(client, projectId, selection, { gone: BOARD_CHANGED, changed: BOARD_CHANGED })
  if ((await files.digest(PCB_PATH)) !== pcbSha256) throw new Error(BOARD_CHANGED)
  const receipt = await modelReceipt(files, projectId, selection)
  if (!receipt || (!isKept && (await pictureFault(files, receipt)))) return null
  const blob = await files.blob(BOARD_MODEL_PATH)
  const { warnings = [], pendingModels = 0, artifactSha256: digest } = receipt
  return blob && { blob, warnings, pendingModels, digest }
}

const BOARD_CHANGED = 'Board changed while opening its model.'
