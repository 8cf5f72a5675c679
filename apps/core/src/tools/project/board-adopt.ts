import { someText } from '@orvenix/model/fields'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { notesBesideKicad } from '../../design/beside-kicad.ts'
import { adoptBoard } from '../../projects/adopt-board.ts'
import { defineTool } from '../tool.ts'

export const boardAdopt = defineTool({
  name: 'board_adopt',
  toolset: 'project',
  title: 'Choose the board',
  description:
    'Makes one of the boards that came with the project the one that it works on. The imported files stay as they are, and of a changed working board a copy is kept in backups/.',
  args: z.object({ path: someText.describe('Where the board lies in the project.') }),
  answer: z.object({ notes: z.array(z.string()) }),
  summary: ({ path }) => `Work on the board ${path}`,
  async run({ path }, { project, projects }) {
    await adoptBoard(projects, project, path)
    return { notes: await notesBesideKicad(project, [PCB_PATH, SCHEMATIC_PATH]) }
  },
})
