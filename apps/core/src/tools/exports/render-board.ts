import { enumerated } from '@orvenix/common/counted'
import { BoardPictureFiles } from '@orvenix/model/outputs'
import * as z from 'zod'
import { inWorker } from '../../heavy/in-worker.ts'
import { currentModel } from '../../design/project-status.ts'
import { expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { defineTool } from '../tool.ts'

export const renderBoard = defineTool({
  name: 'render_board',
  toolset: 'render',
  title: 'Picture the board',
  description: 'Makes a picture of the saved PCB with its parts on it, as it will look: renders/<view>.png.',
  args: z.object({
    expectedSourceSha256,
    view: z.enum(['top', 'bottom', 'perspective', 'side']).default('top'),
  }),
  answer: BoardPictureFiles.extend({ missing: z.array(z.string()) }),
  forAgents: ({ files, missing }) =>
    [
      `Wrote ${files.join(', ')}.`,
      ...(missing.length > 0
        ? [`Missing in the picture, not on the board, for want of their shapes: ${enumerated(missing)}.`]
        : []),
    ].join('\n'),
  shows: ({ files }) => files.map((path) => ({ path })),
  readOnly: true,
  savesFiles: true,
  job: true,
  async run({ expectedSourceSha256: expected, view }, { board, project, signal, progress }) {
    const pcb = await expectedPcb(board, expected)
    const model = await currentModel(board, pcb) // it has the parts' real shapes
    progress(0, `Picturing the board: ${view}`)
    const { png, missing } = await inWorker('pictureBoard', { ...pcb, glb: model?.data, view }, signal)
    const path = `renders/${view}.png`
    await project.change((writer) => {
      signal.throwIfAborted()
      return writer.replaceAll(board.output(path, png, 'pcb', [pcb]))
    })
    return { files: [board.prefix + path], missing, warnings: missing.map((ref) => `Could not show ${ref}.`) }
  },
})
