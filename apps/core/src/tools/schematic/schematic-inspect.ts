/*
 * Sums up the saved schematic without changing it: the sheets and their hashes are loaded together
 * and inspectSchematic makes the inspection from both.
 */
import { SchematicInspection } from '@orvenix/model/assembly'
import * as z from 'zod'
import { inspectSchematic } from '../../board/schematic/schematic-inspection.ts'
import { savedSchematic } from '../../design/saved-schematic.ts'
import { defineTool } from '../tool.ts'

export const schematicInspect = defineTool({
  name: 'schematic_inspect',
  toolset: 'schematic',
  title: 'Inspect the schematic',
  description: 'Sums up the saved schematic: its sheets, how many parts and nets it has, and what is missing.',
  args: z.object({ detail: z.literal('summary').default('summary') }),
  answer: SchematicInspection,
  // The text opens with the counts, then has one line for each sheet and one for each issue.
  // Without issues it simply ends after the sheets.
  forAgents: ({ hierarchy: { counts, sheets, issues } }) =>
    [
      `${counts.components} parts, ${counts.nets} nets, ${counts.sheets} sheets:`,
      ...sheets.map(({ hierarchyPath, nativePath }) => `${hierarchyPath} ${nativePath}`),
      ...issues.map(({ detail }) => detail),
    ].join('\n'),
  readOnly: true,
  async run(_args, { board }) {
    const { schematic, hashes } = await savedSchematic(board)
    return inspectSchematic(schematic, hashes)
  },
})
