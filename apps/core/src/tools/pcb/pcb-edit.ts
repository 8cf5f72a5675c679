import * as z from 'zod'
import { changeDesign, ChangedDesign } from '../schematic/change-design.ts'
import { strictArgs } from '../strict-args.ts'
import { defineTool } from '../tool.ts'

const millimetres = z.number().min(0.05).max(1000)

export const pcbEdit = defineTool({
  name: 'pcb_edit',
  toolset: 'pcb',
  title: 'Change the board',
  description:
    'Changes tracks and the edge of the saved PCB, and fits the filled areas to them. To lay a net anew, take its tracks away and call route_run.',
  args: strictArgs({
    widths: z
      .array(strictArgs({ net: z.string(), width: millimetres.max(20) }))
      .default([])
      .describe(
        'How wide the tracks of a net become, in millimetres: where others are near, only as far as there is room. New tracks get this width, too.',
      ),
    unroute: z.array(z.string()).default([]).describe('Nets whose tracks and vias go.'),
    deadEnds: z.boolean().default(false).describe('Whether tracks and vias go that lead nowhere.'),
    size: strictArgs({ width: millimetres, height: millimetres })
      .optional()
      .describe('Of a rectangular board: its right and lower edge move.'),
    arrange: z
      .boolean()
      .optional()
      .describe('For a smaller "size": whether parts beyond the new edge move to where there is room. Route then.'),
  }),
  answer: ChangedDesign,
  forAgents: ({ notes }) => notes.join('\n') || 'Nothing has changed.',
  summary: ({ widths, unroute, deadEnds, size, arrange }) =>
    [
      unroute.length > 0 && `Take away all tracks and vias of ${unroute.join(', ')}`,
      deadEnds && 'Take away tracks and vias that lead nowhere',
      widths.length > 0 &&
        `Change widths of tracks: ${widths.map(({ net, width }) => `${net} ${width} mm`).join(', ')}`,
      size && `Make the board ${size.width} x ${size.height} mm: its right and lower edge move`,
      size && arrange && 'Move parts that are in the way, and take away the tracks that led to them',
    ]
      .filter(Boolean)
      .join('\n'),
  job: true,
  run: (edit, at) => changeDesign(at, 'editBoard', { edit: { ...edit, sides: [] } }),
})
