import { PCB_PREVIEW_REVISION_PATH, PcbPreviewRevision } from '@orvenix/model/receipts'
import * as z from 'zod'
import { boardSvg } from '../board/board-svg.ts'
import { PCB, sha256 } from '../boards.ts'
import { timestamp } from '../clock.ts'
import { expectedSourceSha256, savedPcb } from './saved-pcb.ts'
import { defineTool } from './tool.ts'

export const renderPcbSvg = defineTool({
  name: 'render_pcb_svg',
  toolset: 'render',
  title: 'Draw the board',
  description: 'Draws the saved PCB as an SVG in board millimetres: renders/pcb.svg.',
  args: z.object({ expectedSourceSha256 }),
  async run({ expectedSourceSha256: expected }, { board, project }) {
    const pcb = await savedPcb(board, expected)
    const drawing = boardSvg(pcb.scene)
    const artifact = 'renders/pcb.svg'
    const receipt: PcbPreviewRevision = {
      contract: 'tallvine.pcb-preview-revision.v1',
      source: PCB,
      artifact,
      sourceSha256: pcb.sha256,
      artifactSha256: sha256(drawing),
      generatedAt: timestamp(),
    }
    await project.change(async (draft) => {
      await draft.write(board.prefix + artifact, drawing)
      await draft.write(
        board.prefix + PCB_PREVIEW_REVISION_PATH,
        JSON.stringify({ ...receipt, boardSource: board.boardSource }, null, 2),
      )
    })
    return { files: [board.prefix + artifact] }
  },
})
