import { storedEntry } from '@orvenix/common/zip'
import { KICAD_PROJECT_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { isBoard, refuseNoBoard } from '../../projects/boards.ts'
import type { Project } from '../../projects/project.ts'
import { soundRecord } from '../../projects/record-file.ts'
import { defineTool } from '../tool.ts'

/** Where the screen for artwork saves its export. */
const PACKAGE = 'board-art/artwork.zip'
/** Twelve thousand marks on all layers take a quarter of it. */
const MAX_PACKAGE_BYTES = 64 * 1024 * 1024
const SAVE_IT = 'In the Artwork view, choose "Save export in project"'

export const silkArt = defineTool({
  name: 'silk_art',
  toolset: 'pcb',
  title: 'Make a board of the artwork',
  description:
    'Makes the artwork that the user has exported from the Artwork view the board of a project that has none yet.',
  args: z.object({}), // the screen sends the picture and all settings, too: the export was made from them
  answer: WrittenFiles,
  summary: () => 'Make the exported artwork the board of this project',
  job: true,
  async run(_args, { board, project }) {
    await refuseNoBoard(board)
    const { pcb, settings } = await readPackage(project)
    return project.change(async (writer) => {
      const present = await board.find(PCB_PATH)
      if (present && !present.data.equals(pcb)) {
        throw new Error('There is a board already, which stays as it is. Make a project of its own for the artwork.')
      }
      const files = [board.prefix + PCB_PATH]
      await writer.write(board.prefix + PCB_PATH, pcb)
      // Settings that are there belong to a schematic.
      if (!(await board.find(KICAD_PROJECT_PATH))) {
        files.push(board.prefix + KICAD_PROJECT_PATH)
        await writer.write(board.prefix + KICAD_PROJECT_PATH, settings)
      }
      return { files }
    })
  },
})

/** It may have come with a project from elsewhere. Nothing is taken out of it but the two files that are asked for. */
async function readPackage(project: Project): Promise<{ pcb: Uint8Array; settings: Uint8Array }> {
  const found = await project.find(PACKAGE)
  if (!found) throw new Error(`There is no artwork yet. ${SAVE_IT} first.`)
  const isSmall = found.stats.size <= MAX_PACKAGE_BYTES
  const archive = isSmall ? await project.read(PACKAGE) : Buffer.alloc(0)
  const entry = (name: string) => {
    try {
      return storedEntry(archive, name)
    } catch {
      return undefined
    }
  }
  if (entry('color-artwork-reference.svg')) {
    throw new Error(
      'This artwork is in colors, which no board file can hold. Choose "Monotone" for it and save it again.',
    )
  }
  const [pcb, settings] = [entry(PCB_PATH), entry(KICAD_PROJECT_PATH)]
  if (!pcb || !settings || !isBoard(Buffer.from(pcb.subarray(0, 64))) || !soundRecord(settings, z.looseObject({}))) {
    throw new Error(`${PACKAGE} is damaged, or no artwork. ${SAVE_IT} again.`)
  }
  return { pcb, settings }
}
