import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { expectedPcb, projectSettings } from '../../design/saved-pcb.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { strictArgs } from '../strict-args.ts'
import { defineTool } from '../tool.ts'

export const designInspect = defineTool({
  name: 'design_inspect',
  toolset: 'project',
  title: 'Look at parts and nets',
  description:
    'Says of parts their value, footprint, side, place, room and what each pin is joined to; of nets their pins and tracks. Without arguments, lists all parts in short. In board millimetres, y downwards.',
  args: strictArgs({
    references: z.array(z.string()).min(1).optional().describe('Such as ["U1", "R4"].'),
    nets: z.array(z.string()).min(1).optional().describe('Such as ["SDA"].'),
    near: strictArgs({ x: z.number(), y: z.number(), radius: z.number().positive() })
      .optional()
      .describe('Parts that reach into this circle, the nearest first.'),
  }),
  answer: z.object({ lines: z.string() }),
  forAgents: ({ lines }) => lines,
  readOnly: true,
  async run(question, { board, signal }) {
    const pcb = await board.find(PCB_PATH)
    if (!pcb && !(await board.has(SCHEMATIC_PATH))) await expectedPcb(board)
    const read = async (path: string) => (await board.find(path))?.data.toString()
    const task = { data: pcb?.data, settings: await projectSettings(board), question }
    return { lines: await inWorker('describeDesign', task, signal, { read }) }
  },
})
