/*
 * Defines three tools around a circuit: one builds or changes schematic and board from a list of
 * parts, and two look things up among symbols and footprints. The building tool adds the day to
 * its checked arguments and hands them to changeDesign as a job. The two lookups first await
 * librariesAt, then run in a worker that gets board files through the callback from readOf, with
 * the caller's signal passed along. These objects keep nothing between calls.
 */
import * as z from 'zod'
import { AskedPart } from '../../board/circuit/asked.ts'
import { timestamp } from '../../base/clock.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { defineTool, type ToolContext } from '../tool.ts'
import { changeDesign, ChangedDesign, librariesAt } from './change-design.ts'

const toolset = 'circuit'
/**
 * Both sides of the board share this range, and both ends count: 5 and 1000 pass, 4.9 does not.
 */
const millimetres = z.number().min(5).max(1000)

export const circuitBuild = defineTool({
  name: 'circuit_build',
  toolset,
  title: 'Build the circuit',
  description: `Draws the schematic from parts and nets and puts the same parts on the board, placed but not routed. Call it again with what changes: parts by their references, only the fields and pins that are new. All else keeps its place, its texts and its tracks. Then verify_erc, route_run, route_apply and verify_drc.
Example: {"parts":[{"ref":"J1","value":"5 V","block":"Input","footprint":"Connector_PinHeader_2.54mm:PinHeader_1x02_P2.54mm_Vertical","pins":["+5V","GND"]},{"ref":"R1","value":"1k","block":"Lamp","pins":["+5V","LED"]},{"ref":"D1","value":"red LED","pins":["GND","LED"]}]}. Pin 1 of a diode is its cathode. Nets such as +5V, VBUS and GND become power symbols.`,
  args: z.strictObject({
    title: z.string().min(1).optional(),
    parts: z.array(AskedPart).max(400).default([]),
    amps: z
      .record(z.string(), z.number().positive().max(100))
      .optional()
      .describe(
        'What nets carry, such as {"+12V": 3, "MOTOR_A": 3}: their tracks become as wide as that asks for. Name each from half an ampere on; without it, supplies are ready for 1 A.',
      ),
    remove: z.array(z.string()).default([]).describe('References of parts drawn with this tool that go.'),
    sheet: z
      .string()
      .optional()
      .describe('Where new parts are drawn, if there are several sheets. Without it, where their nets are.'),
    arrange: z
      .boolean()
      .optional()
      .describe(
        'Gives the parts that were drawn with this tool new places, such as for another "size", and takes away the tracks that led to them. Locked parts, those on the back and those of others stay.',
      ),
    size: z
      .strictObject({ width: millimetres, height: millimetres })
      .optional()
      .describe(
        'Of the board, in millimetres. Without it, a new one gets what its parts need. That of others changes at the right and at the bottom; their parts stay.',
      ),
  }),
  answer: ChangedDesign.extend({ parts: z.int(), nets: z.int() }),
  // An empty file list means that nothing had to be written: with 3 parts and 2 nets the answer is
  // then "All files stay as they are: 3 parts, 2 nets.", and each note follows on its own line.
  forAgents: ({ files, parts, nets, notes }) =>
    [
      `${files.length > 0 ? `Wrote ${files.join(', ')}` : 'All files stay as they are'}: ${parts} parts, ${nets} nets.`,
      ...notes,
    ].join('\n'),
  // Made from the arguments alone, so it tells what is asked for, not what came of it. Steps that
  // aren't asked for yield false or undefined, which the filter drops; an order with none of the
  // four gives an empty text.
  summary: ({ parts, remove, arrange, size }) =>
    [
      arrange && 'Arrange the parts of the board anew, and take away the tracks of all that move',
      size && `Make the board ${size.width} x ${size.height} mm`,
      parts.length > 0 && `Build or change ${parts.map(({ ref }) => ref).join(', ')}`,
      remove.length > 0 && `Remove ${remove.join(', ')}`,
    ]
      .filter(Boolean)
      .join('\n'),
  job: true,
  // The date is the first ten characters of the timestamp, which is the day without the time if
  // that is in ISO form.
  run: (order, at) => changeDesign(at, 'buildCircuit', { order: { ...order, date: timestamp().slice(0, 10) } }),
})

export const circuitSearchParts = defineTool({
  name: 'circuit_search_parts',
  toolset,
  title: 'Search symbols and footprints',
  description:
    'Finds symbols and footprints of the project, of KiCad and of this application by plain words, such as "usb c connector 16 pin". Of symbols, also the footprint that belongs to them.',
  args: z.strictObject({ query: z.string().min(1) }),
  answer: z.object({ symbols: z.array(z.string()), footprints: z.array(z.string()), note: z.string().optional() }),
  // The empty entries part the three groups by a blank line. With symbols and a note but no
  // footprints, three line breaks would meet, so runs are cut to two. If all groups are empty,
  // trimming leaves nothing and the fallback sentence is used.
  forAgents: ({ symbols, footprints, note }) =>
    [...symbols, '', ...footprints, '', note ?? '']
      .join('\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim() || 'Nothing is like it.',
  readOnly: true,
  run: async ({ query }, at) =>
    inWorker('searchParts', { query, libraries: await librariesAt(at) }, at.signal, { read: readOf(at) }),
})

export const circuitDescribePart = defineTool({
  name: 'circuit_describe_part',
  toolset,
  title: 'Describe a symbol or footprint',
  description: 'Says what a symbol or footprint is, with the pins by number and name, or the pads and size.',
  args: z.strictObject({ id: z.string().regex(/:/).describe('"Library:Name"') }),
  answer: z.object({ about: z.string() }),
  forAgents: ({ about }) => about,
  readOnly: true,
  // The pattern only asks for a colon somewhere in the id, so whether such a part exists is not
  // settled before the worker runs.
  run: async ({ id }, at) => ({
    about: await inWorker('describePart', { id, libraries: await librariesAt(at) }, at.signal, { read: readOf(at) }),
  }),
})

/**
 * Gives undefined for a path the board doesn't find, rather than throwing. The tools above may use
 * this constant though it is declared after them, because they only reach it when run is called.
 */
const readOf =
  ({ board }: Pick<ToolContext, 'board'>) =>
  async (path: string) =>
    (await board.find(path))?.data.toString()
