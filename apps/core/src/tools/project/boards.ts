/*
 * Shows the boards of a project at two depths: a list with the state of each one, and the parts or
 * the drawing of a single board. The list as data holds little more than paths and names; the
 * state is looked up afterwards, when the answer is put into words for agents. The view reads the
 * board through its revisions, where the present file goes by "worktree".
 */
import { messageOf } from '@orvenix/common/message-of'
import { BoardView, ProjectBoardList } from '@orvenix/model/board-workspace'
import { BOM_PATH } from '@orvenix/model/outputs'
import { PcbPath } from '@orvenix/model/paths'
import { PCB_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { isPartsListOld } from '../../design/bill-of-materials.ts'
import { boardState } from '../../design/board-state.ts'
import { projectBoards } from '../../design/project-boards.ts'
import { Board, boardsIn, readAssembly } from '../../projects/boards.ts'
import { drawingSince, partsToAskFor } from '../../revisions/compare.ts'
import { boardHistory, revisionNamed } from '../../revisions/revisions.ts'
import { defineTool } from '../tool.ts'

const NO_BOARD =
  'There is no board yet: circuit_build draws a circuit with its board. For the parts of a schematic that is there, begin one with board_add and name them in schematic_edit.'

export const boardList = defineTool({
  name: 'board_list',
  toolset: 'project',
  title: 'List the boards',
  description:
    'A first look at the project: each board with its size, its sheets, what its last checks say, and what is out of date.',
  args: z.object({}),
  answer: ProjectBoardList,
  forAgents: async ({ boards }, { project }) => {
    // The calls below want a signal, and this one is never aborted.
    const { signal } = new AbortController()
    // Even without a PCB the root may have something to tell, so its state follows the hint.
    if (boards.length === 0) return [NO_BOARD, ...(await boardState(new Board(project), signal))].join('\n')
    const known = await boardsIn(project)
    const about = boards.map(async ({ path, name }) => {
      // The list gives paths and boardsIn gives prefixes, so they are matched by the full path. A
      // board without a match is still listed, with its name and path alone.
      const board = known.find(({ prefix }) => path === prefix + PCB_PATH)
      // A damaged board doesn't hide the others.
      const state = board ? await boardState(board, signal).catch((error) => [messageOf(error)]) : []
      return [`${name}: ${path}`, ...state].join('\n')
    })
    const { assembly } = await readAssembly(project)
    // Sources that the assembly names but that aren't resolved are added here, so that nobody
    // takes the list for the whole product.
    const lacking = (assembly?.sources ?? []).flatMap(({ name, location }) =>
      location === 'unresolved' ? [`${name}: not imported into the project yet.`] : [],
    )
    const isOld = await isPartsListOld(project, signal)
    return [...(await Promise.all(about)), ...lacking, ...(isOld ? [`${BOM_PATH} is out of date.`] : [])].join('\n\n')
  },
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
  forScreens: true,
  readOnly: true,
  async run({ pcbPath, drawing: drawn }, { project }) {
    // Without a drawing, the parts of the present file are enough and no history is read.
    if (!drawn) return { parts: await partsToAskFor(await revisionNamed(project, pcbPath, 'worktree')) }
    const { revisions } = await boardHistory(project, pcbPath, 2)
    // With a single revision `at(-2)` is undefined, and the drawing has nothing earlier to be set
    // against. The last entry is taken for granted, so the history must never be empty here.
    return drawingSince(revisions.at(-2), revisions.at(-1)!)
  },
})
