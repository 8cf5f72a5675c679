import { join } from 'node:path'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { ReplacedBoard, WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { notesBesideKicad } from '../../design/beside-kicad.ts'
import { boardRules } from '../../design/saved-pcb.ts'
import { oldSchematic } from '../../design/saved-schematic.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import type { Tasks } from '../../heavy/tasks.ts'
import { findKicad } from '../../kicad/installed.ts'
import { replaceFiles } from '../../projects/earlier-files.ts'
import { refuseNoBoard, type Source } from '../../projects/boards.ts'
import type { NextFiles } from '../../projects/project.ts'
import type { ToolContext } from '../tool.ts'

/** The answer of tools that change sheets and board together. */
export const ChangedDesign = WrittenFiles.extend({ ...ReplacedBoard.shape, notes: z.array(z.string()) })

/** Where symbols and footprints lie beside the KiCad that is installed. */
const librariesOfKicad = async (kicad: ToolContext['kicad']) => ({
  kicad: (await findKicad(kicad.chosen()))?.path,
  keptIn: join(kicad.home, 'libraries'),
})

let isPrepared = false

/** Has KiCad's libraries listed while an agent still thinks: the first time, that takes longer than its search. */
export async function prepareSearch(kicad: ToolContext['kicad']): Promise<void> {
  if (isPrepared) return
  isPrepared = true
  const libraries = { files: [], ...(await librariesOfKicad(kicad)) }
  await inWorker('listLibraries', { libraries }, new AbortController().signal)
}

/** Where symbols and footprints may lie: in the board's folder, and beside KiCad. */
export async function librariesAt({ board, project, kicad }: Pick<ToolContext, 'board' | 'project' | 'kicad'>) {
  const files = (await project.files()).flatMap(({ path }) =>
    path.startsWith(board.prefix) ? [path.slice(board.prefix.length)] : [],
  )
  return { files, ...(await librariesOfKicad(kicad)) }
}

/** The tasks, and what the folders are called with the files before them. */
const TASKS = {
  buildCircuit: 'building-the-circuit',
  editDesign: 'changing-parts',
  editBoard: 'changing-the-board',
  exchangeParts: 'exchanging-parts',
}
type DesignTask = keyof typeof TASKS
type Changed<Name extends DesignTask> = Omit<Awaited<ReturnType<Tasks[Name]>>, 'files' | 'left'>

/**
 * Has a task write new files for a board, and saves them together: none of them if somebody else has saved one that it has
 * read. The old ones are kept.
 */
export async function changeDesign<Name extends DesignTask>(
  { board, project, signal, kicad, routeRuns }: ToolContext,
  name: Name,
  input: Omit<Parameters<Tasks[Name]>[0], 'libraries'>,
): Promise<Changed<Name> & z.infer<typeof ChangedDesign>> {
  await refuseNoBoard(board) // or a new board would come about beside those of the product
  const old = await oldSchematic(board)
  return project.change(async (writer) => {
    await boardRules(board) // which names the file if it is damaged
    const known = new Map<string, Source | undefined>()
    const read = async (path: string) => {
      if (old && path === SCHEMATIC_PATH) throw new Error(old)
      if (!known.has(path)) known.set(path, await board.find(path))
      return known.get(path)?.data.toString()
    }
    const work = { ...input, libraries: await librariesAt({ board, project, kicad }) } as Parameters<Tasks[Name]>[0]
    const { files, left, ...about } = await inWorker(name, work, signal, { read })
    const changed = Object.entries(files).filter(([path, text]) => text !== known.get(path)?.data.toString())
    for (const [path] of changed) {
      if ((await project.sha256(board.prefix + path)) !== known.get(path)?.sha256)
        throw new Error(`${path} has changed in the meantime. Look at it again.`)
    }
    const pcb = await board.find(PCB_PATH)
    const next: NextFiles = pcb ? { [board.prefix + PCB_PATH]: pcb.data } : {}
    for (const [path, text] of changed) next[board.prefix + path] = text
    const kept = await replaceFiles(project, writer, TASKS[name], next)
    routeRuns.leave(board, left)
    const saved = changed.map(([path]) => board.prefix + path)
    return {
      ...about,
      kept,
      files: saved,
      notes: [...about.notes, ...(await notesBesideKicad(project, saved))],
    } as never
  })
}
