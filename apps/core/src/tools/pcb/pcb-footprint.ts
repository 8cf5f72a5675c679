import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { changeDesign, ChangedDesign } from '../schematic/change-design.ts'
import { strictArgs } from '../strict-args.ts'
import { defineTool } from '../tool.ts'

export const pcbFootprint = defineTool({
  name: 'pcb_footprint',
  toolset: 'pcb',
  title: 'Change a footprint',
  description:
    'Gives parts of the saved PCB another footprint, also on the schematic, or puts them on the other side of the board. They keep their places; look afterwards whether they cover others.',
  args: strictArgs({
    parts: z
      .array(
        strictArgs({
          reference: z.string().min(1),
          footprint: z.string().optional().describe('"Library:Name"'),
          side: z.enum(['front', 'back']).optional(),
        }),
      )
      .min(1),
  }),
  answer: ChangedDesign,
  forAgents: ({ notes }) => notes.join('\n') || 'Done.',
  summary: ({ parts }) =>
    parts
      .map(({ reference, footprint, side }) =>
        [reference, footprint && `gets ${footprint}`, side && `goes to the ${side}`].filter(Boolean).join(' '),
      )
      .join(', '),
  job: true,
  async run({ parts }, at) {
    const footprints = parts.flatMap(({ reference, footprint }) => (footprint ? [{ ref: reference, footprint }] : []))
    const sides = parts.flatMap(({ reference, side }) => (side ? [{ reference, side }] : []))
    if (footprints.length > 0 && !(await at.board.has(SCHEMATIC_PATH)))
      throw new Error('A footprint belongs to the schematic, and this board has none. Change it in KiCad.')
    const { kept, files, notes } = await changeDesign(at, 'exchangeParts', { footprints, sides })
    return { kept, files, notes: [...footprints.map(({ ref, footprint }) => `${ref} has ${footprint}.`), ...notes] }
  },
})
