import { BoardView, ProjectBoardList } from '@orvenix/model/board-workspace'
import { PcbPath } from '@orvenix/model/paths'
import * as z from 'zod'
import { projectBoards } from '../../design/project-boards.ts'
import { drawingSince, viewOf } from '../../revisions/compare.ts'
import { boardHistory, revisionNamed } from '../../revisions/revisions.ts'
import { defineTool } from '../tool.ts'

export const boardList = defineTool({
  name: 'board_list',
  toolset: 'project',
  title: 'List the boards',
  description: 'Lists all boards of the project.',
  args: z.object({}),
  answer: ProjectBoardList,
  readOnly: true,
  async run(_args, { project, projects }) {
    return { boards: await projectBoards(project, await projects.manifest(project)) }
  },
})

export const boardView = defineTool({
  name: 'board_view',
  toolset: 'project',
  title: 'Look at a board',
  description: 'Lists the parts of a board with their pins and nets, and where they lie in board millimetres.',
  args: z.object({
    pcbPath: PcbPath.describe('The board file, as "board_list" gives it.'),
    drawing: z.boolean().default(false).describe('Whether to answer a drawing as well.'),
  }),
  answer: BoardView,
  readOnly: true,
  async run({ pcbPath, drawing: drawn }, { project }) {
    if (!drawn) return { parts: (await viewOf(await revisionNamed(project, pcbPath, 'worktree'))).parts }
    const { revisions } = await boardHistory(project, pcbPath, 2)
    return drawingSince(revisions.at(-2), revisions.at(-1)!)
  },
})
