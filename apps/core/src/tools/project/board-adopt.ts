/*
 * Puts another board of the project in the place of the one it works on, which also serves to take
 * back a change from a kept copy. The work is done by adoptBoard; the tool adds notes about the
 * files concerned and words the answer by whether anything was taken back.
 */
import { someText } from '@orvenix/model/fields'
import { ReplacedBoard } from '@orvenix/model/tools'
import * as z from 'zod'
import { notesBesideKicad } from '../../design/beside-kicad.ts'
import { adoptBoard } from '../../projects/adopt-board.ts'
import { defineTool } from '../tool.ts'

export const boardAdopt = defineTool({
  name: 'board_adopt',
  toolset: 'project',
  title: 'Choose the board',
  description:
    'Makes one of the boards that came with the project the one that it works on, or takes back what a tool has changed: for that, name the board that it has kept in backups/. The imported files stay as they are, and the present board is kept.',
  args: z.object({ path: someText.describe('Where the board lies in the project.') }),
  answer: ReplacedBoard.extend({
    files: z.array(z.string()),
    later: z.array(z.string()).optional(),
    notes: z.array(z.string()),
  }),
  // The presence of `later` tells a change taken back from a board newly chosen. An empty list
  // still counts as taken back, but leaves out the line that names what went with it.
  forAgents: ({ files, later, notes }) =>
    [
      later
        ? `As they were before that change, without what came after it: ${files.join(', ')}.`
        : 'The project works on this board now.',
      ...(later?.length ? [`Taken back with it: ${later.join(', ')}.`] : []),
      ...notes,
    ].join('\n'),
  summary: ({ path }) => `Replace the board and its schematic with ${path}`,
  async run({ path }, { project, projects }) {
    const { files, kept, later } = await adoptBoard(projects, project, path)
    // The notes are gathered for the files that adoptBoard reports, so they can only be asked for
    // once it is done.
    return { kept, files, later, notes: await notesBesideKicad(project, files) }
  },
})
