import { PCB_PATH } from '@orvenix/model/project-files'
import { WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { newBoard } from '../../board/pcb/new-board.ts'
import { defineTool } from '../tool.ts'

const millimetres = z.number().min(1).max(1000)

export const boardAdd = defineTool({
  name: 'board_add',
  toolset: 'pcb',
  title: 'Add a board',
  description: 'Begins an empty PCB of a size in millimetres, in a project that has none.',
  args: z.object({ width: millimetres, height: millimetres }),
  answer: WrittenFiles,
  run: ({ width, height }, { board, project }) =>
    project.change(async (writer) => {
      const path = board.prefix + PCB_PATH
      if (await project.find(path)) throw new Error('There is a board already.')
      await writer.write(path, newBoard(width, height))
      return { files: [path] }
    }),
})
