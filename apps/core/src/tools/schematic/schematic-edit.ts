/*
 * Lets an agent change parts that are already drawn, by reference, and have the board follow. The
 * arguments are filled with empty defaults, so each of the four lists can be left out, and go
 * unchanged to changeDesign as a job named editDesign. The summary is worked out from the same
 * arguments, and the answer lists the written files and notes.
 */
import * as z from 'zod'
import { strictArgs } from '../strict-args.ts'
import { defineTool } from '../tool.ts'
import { changeDesign, ChangedDesign } from './change-design.ts'

export const schematicEdit = defineTool({
  name: 'schematic_edit',
  toolset: 'circuit',
  title: 'Change parts of the schematic',
  description:
    'Changes parts where they are drawn, also those that people have drawn in KiCad, and has the board follow: values, footprints, fields, single pins, removal. A part that is only named takes over what the schematic says, and comes onto the board if it is missing there. All else stays. New parts come with circuit_build.',
  args: strictArgs({
    parts: z
      .array(
        strictArgs({
          ref: z.string().min(1),
          value: z.string().optional(),
          footprint: z.string().optional().describe('"Library:Name"'),
          symbol: z.string().optional().describe('Another one with the same pins in the same places.'),
          fields: z.record(z.string(), z.string()).optional().describe('Such as {"MPN": "RC0603FR-071KL"}.'),
          dnp: z.boolean().optional().describe('Whether it is left out when the board is populated.'),
          pins: z
            .record(z.string(), z.string().nullable())
            .optional()
            .describe('Other nets for single pins by their numbers: {"3": "SDA"}; null leaves one open.'),
        }),
      )
      .default([]),
    remove: z.array(z.string()).default([]).describe('References of parts that go.'),
    names: z
      .record(z.string(), z.string())
      .default({})
      .describe('Names for nets without one, by a pin: {"U1 3": "SENSE"}. So other parts can join them.'),
    feed: z
      .array(z.string())
      .default([])
      .describe(
        'Pins such as "U1 3" that are fed, though the ERC can\'t tell, as through a coil, a fuse or a plug: they get a power flag.',
      ),
  }),
  answer: ChangedDesign,
  forAgents: ({ files, notes }) =>
    [files.length > 0 ? `Wrote ${files.join(', ')}.` : 'All files stay as they are.', ...notes].join('\n'),
  // One line for each part, then one for all removals, one for each named net and one for all fed
  // pins. Fields are listed beside value, footprint, symbol and dnp, while pins are taken out
  // first because null needs its own wording. So {"ref": "R1", "value": "2k", "pins": {"2": null}}
  // reads "Change R1, value 2k, pin 2 open", and a part that is only named reads "Change R1".
  summary: ({ parts, remove, names, feed }) =>
    [
      ...parts.map(({ ref, pins = {}, fields, ...texts }) =>
        [
          `Change ${ref}`,
          ...Object.entries({ ...texts, ...fields }).map(([field, text]) => `${field} ${text}`),
          ...Object.entries(pins).map(([pin, net]) => (net === null ? `pin ${pin} open` : `pin ${pin} to ${net}`)),
        ].join(', '),
      ),
      ...(remove.length > 0 ? [`Remove ${remove.join(', ')}`] : []),
      ...Object.entries(names).map(([pin, name]) => `Name the net at ${pin} ${name}`),
      ...(feed.length > 0 ? [`Mark ${feed.join(', ')} as fed`] : []),
    ].join('\n'),
  job: true,
  run: (edit, at) => changeDesign(at, 'editDesign', { edit }),
})
