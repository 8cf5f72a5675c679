import { sha256 } from '@orvenix/common/node/sha256'
import { BOARD_LAYERS_PATH } from '@orvenix/model/board-layers'
import { BoardModelFiles } from '@orvenix/model/outputs'
import { BOARD_MODEL_PATH, PCB_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import { type BoardModelRevision, type PcbPreviewRevision, receiptPath } from '@orvenix/model/receipts'
import { WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { type Board, type Source } from '../../projects/boards.ts'
import { timestamp } from '../../base/clock.ts'
import { findKicad } from '../../kicad/installed.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { boardModel, shapeNotes } from './board-model.ts'
import { expectedPcb, expectedSourceSha256, whileSaved } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

export const renderPcbSvg = defineTool({
  name: 'render_pcb_svg',
  toolset: 'render',
  title: 'Draw the board',
  description: `Draws the saved PCB as an SVG in board millimetres: ${PCB_SVG_PATH}.`,
  args: z.object({ expectedSourceSha256 }),
  answer: WrittenFiles,
  shows: ({ files }) => files.map((path) => ({ path })),
  readOnly: true,
  savesFiles: true,
  async run({ expectedSourceSha256: expected }, { board, signal }) {
    const pcb = await expectedPcb(board, expected)
    return saveRender<PcbPreviewRevision>(board, signal, pcb, await inWorker('drawBoard', pcb, signal), {
      contract: 'tallvine.pcb-preview-revision.v1',
      artifact: PCB_SVG_PATH,
    })
  },
})

export const renderBoardLayers = defineTool({
  name: 'render_board_layers',
  toolset: 'render',
  title: 'Draw the layers',
  description: `Draws each layer of the saved PCB by itself: ${BOARD_LAYERS_PATH}.`,
  args: z.object({ expectedSourceSha256 }),
  answer: WrittenFiles,
  forScreens: true,
  readOnly: true,
  savesFiles: true,
  async run({ expectedSourceSha256: expected }, { board, project, signal }) {
    const pcb = await expectedPcb(board, expected)
    const path = board.prefix + BOARD_LAYERS_PATH
    const layers = await inWorker('drawLayers', pcb, signal)
    await project.change((writer) => writer.write(path, layers))
    return { files: [path] }
  },
})

export const renderGlb = defineTool({
  name: 'render_glb',
  toolset: 'render',
  title: 'Make the 3D model',
  description: `Makes a 3D model of the saved PCB with a body for each part: ${BOARD_MODEL_PATH}.`,
  args: z.object({
    expectedSourceSha256,
    localModelsOnly: z.boolean().optional().describe('Whether a quick model with plain bodies will do for now.'),
    // The digest of the quick model. The complete one is the same for everybody.
    completeLocalPreview: z.string().optional(),
  }),
  answer: BoardModelFiles,
  forScreens: true,
  readOnly: true,
  savesFiles: true,
  job: true,
  // Each window that shows the board asks for it once the board is saved.
  isShared: ({ expectedSourceSha256: expected }) => expected !== undefined,
  async run({ expectedSourceSha256: expected, localModelsOnly }, at) {
    const { board, signal, kicad: choice } = at
    const pcb = await expectedPcb(board, expected)
    const model = await whileSaved(board, pcb, signal, (until) =>
      boardModel({ ...at, signal: until }, pcb, localModelsOnly),
    )
    const warnings = [
      ...(model.hasOutline ? [] : ['The board has no closed outline. The box around its parts is shown instead.']),
      ...shapeNotes(model),
    ]
    const total = model.models.length
    const models = model.models.filter(({ shown }) => shown > 0).length
    const isPending = localModelsOnly && models > 0 && (await findKicad(choice.chosen())) !== undefined
    const { files } = await saveRender<BoardModelRevision>(board, signal, pcb, model.glb, {
      contract: 'tallvine.board-model-revision.v1',
      artifact: BOARD_MODEL_PATH,
      dependencies: 'unverified',
      ledLensVersion: 1,
      ...(isPending && { pendingModels: models }),
      warnings,
    })
    return {
      files,
      warnings,
      parts: { total, shown: total - model.undrawn.length },
      engine: model.engine,
      note: model.note,
    }
  },
})

/** Saves what was made from the PCB, and then its receipt. */
async function saveRender<Receipt extends PcbPreviewRevision | BoardModelRevision>(
  { project, prefix, boardSource }: Board,
  signal: AbortSignal,
  pcb: Source,
  data: string | Uint8Array,
  about: Omit<Receipt, 'source' | 'sourceSha256' | 'artifactSha256' | 'generatedAt'>,
): Promise<WrittenFiles> {
  const receipt = {
    ...about,
    source: PCB_PATH,
    sourceSha256: pcb.sha256,
    artifactSha256: sha256(data),
    generatedAt: timestamp(),
    boardSource,
  }
  const path = prefix + about.artifact
  await project.change(async (writer) => {
    signal.throwIfAborted()
    await writer.replaceAll({ [path]: data, [receiptPath(path)]: JSON.stringify(receipt, null, 2) })
  })
  return { files: [path] }
}
