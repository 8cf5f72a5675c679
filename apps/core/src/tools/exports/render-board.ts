import { BoardPictureFiles } from '@orvenix/model/outputs'
import * as z from 'zod'
import { inWorker } from '../../heavy/in-worker.ts'
import { currentModel } from '../../design/project-status.ts'
import type { Source } from '../../projects/boards.ts'
import { expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { defineTool, type ToolContext } from '../tool.ts'

const View = z.enum(['top', 'bottom', 'perspective', 'side'])

export const renderBoard = defineTool({
  name: 'render_board',
  toolset: 'render',
  title: 'Picture the board',
  description: 'Makes a picture of the saved PCB with its parts on it, as it will look: renders/<view>.png.',
  args: z.object({
    expectedSourceSha256,
    view: View.default('top'),
  }),
  answer: BoardPictureFiles,
  shows: ({ files }) => files.map((path) => ({ path })),
  readOnly: true,
  savesFiles: true,
  job: true,
  run: async ({ expectedSourceSha256: expected, view }, at) =>
    savePicture(at, await expectedPcb(at.board, expected), view),
})

export async function savePicture(
  { board, project, signal, progress }: ToolContext,
  pcb: Source,
  view: z.infer<typeof View>,
): Promise<z.infer<typeof BoardPictureFiles>> {
  const model = await currentModel(board, pcb) // it has the parts' real shapes
  progress(0, `Picturing the board: ${view}`)
  const { png, missing } = await inWorker('pictureBoard', { ...pcb, glb: model?.data, view }, signal)
  const path = `renders/${view}.png`
  await project.change((writer) => {
    signal.throwIfAborted()
    return board.output(writer, path, png, 'pcb', [pcb])
  })
  return { files: [board.prefix + path], warnings: missing.map((ref) => `Could not show ${ref}.`) }
}
