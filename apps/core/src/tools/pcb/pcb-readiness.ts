import { PcbReadiness } from '@orvenix/model/pcb-display'
import * as z from 'zod'
import { kicadReadiness, savedBy } from '../../kicad/installed.ts'
import { defineTool } from '../tool.ts'

export const renderPcbReadiness = defineTool({
  name: 'render_pcb_readiness',
  toolset: 'render',
  title: 'Look for KiCad',
  description: 'Tells which KiCad gives parts their real shapes, and whether it can read these boards.',
  args: z.object({ boardPaths: z.array(z.string()).default([]) }),
  answer: PcbReadiness,
  forScreens: true,
  readOnly: true,
  savesFiles: true,
  async run({ boardPaths }, { project, kicad }) {
    const boards = await Promise.all(
      boardPaths.map(async (path) => {
        const text = (await project.find(path)) && (await project.read(path)).toString('utf8', 0, 1000)
        return { path, savedBy: text ? savedBy(text) : undefined }
      }),
    )
    const versions = boards.flatMap((board) => board.savedBy ?? [])
    return { ...(await kicadReadiness(kicad.chosen(), versions)), boards }
  },
})
