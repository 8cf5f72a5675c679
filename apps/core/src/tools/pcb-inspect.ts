import * as z from 'zod'
import { inspectBoard } from '../board/pcb/inspection.ts'
import { savedPcb } from './saved-pcb.ts'
import { defineTool } from './tool.ts'

const MOST_ROWS = 1000

export const pcbInspect = defineTool({
  name: 'pcb_inspect',
  toolset: 'pcb',
  title: 'Inspect the PCB',
  description:
    'Lists the parts of the saved PCB with their places, and the lines of its outline, in board millimetres.',
  args: z.object({
    kinds: z.array(z.enum(['components', 'board_geometry'])).default(['components']),
    layers: z.array(z.int()).optional().describe('Only geometry on these layers; 47 is the outline.'),
    limitPerKind: z.int().min(1).max(MOST_ROWS).default(200),
    near: z
      .object({ x: z.number(), y: z.number(), radius: z.number().nonnegative() })
      .optional()
      .describe('Only parts that reach into this circle, the nearest first.'),
    references: z.array(z.string()).optional().describe('Only these parts, such as ["R4"].'),
  }),
  readOnly: true,
  async run(query, { board }) {
    const { scene, sha256 } = await savedPcb(board)
    return { ...inspectBoard(scene, sha256, query) }
  },
})
