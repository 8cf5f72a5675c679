import { randomUUID } from 'node:crypto'
import { posix } from 'node:path'
import { isPortablePath } from '@orvenix/common/project-paths'
import { KICAD_PROJECT_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { ProjectManifest } from '@orvenix/model/projects'
import { sha256 } from '../boards.ts'
import { timestamp } from '../clock.ts'
import type { Project, ProjectWriter } from './project.ts'
import type { Projects } from './projects.ts'

export interface AdoptedFolder {
  project: Project
  /** Every board that came with the folder. */
  boards: string[]
  /** The one that the project works on. */
  adoptedBoard?: string
}

/**
 * Makes a project of a folder with KiCad files, which works on its only board. With several the user chooses; without any
 * there may be a schematic.
 */
export async function adoptFolder(projects: Projects, folder: string, name: string): Promise<AdoptedFolder> {
  let boards: string[] = []
  let adoptedBoard: string | undefined
  const project = await projects.adopt(randomUUID(), folder, { name }, async (found, writer) => {
    const paths = (await found.files()).map(({ path }) => path)
    const designs = paths.filter((path) => /\.kicad_pro$/i.test(path))
    boards = paths.filter((path) => /\.kicad_pcb$/i.test(path))
    if (boards.length === 1) adoptedBoard = boards[0]
    if (adoptedBoard) return { importedBoard: await copyBoard(found, writer, adoptedBoard) }
    if (boards.length === 0 && designs[0] && designs.length === 1) await copyDesign(found, writer, designs[0])
    return {}
  })
  return { project, boards, adoptedBoard }
}

/** Makes an imported board the one that the project works on, with its schematic. The imported files stay as they are. */
export async function adoptBoard(projects: Projects, project: Project, path: string): Promise<void> {
  const importedBoard = await project.change((writer) => copyBoard(project, writer, path))
  await projects.update(project, { importedBoard })
}

async function copyBoard(
  project: Project,
  writer: ProjectWriter,
  path: string,
): Promise<NonNullable<ProjectManifest['importedBoard']>> {
  const pcb = await project.read(path)
  if (path !== PCB_PATH) {
    await writer.write(PCB_PATH, pcb)
    await copyDesign(project, writer, path)
  }
  return { path, adoptedAt: timestamp(), pcbSha256: sha256(pcb) }
}

/** Copies what belongs to a board or a project file by its name: the settings and the schematic. */
async function copyDesign(project: Project, writer: ProjectWriter, path: string): Promise<void> {
  const stem = path.replace(/\.kicad_\w+$/i, '')
  if (await project.find(`${stem}.kicad_pro`))
    await writer.write(KICAD_PROJECT_PATH, await project.read(`${stem}.kicad_pro`))
  if (await project.find(`${stem}.kicad_sch`)) await copySheets(project, writer, `${stem}.kicad_sch`)
}

/** Copies a root sheet and every sheet below it, which name each other by their place beside the root sheet. */
async function copySheets(project: Project, writer: ProjectWriter, root: string): Promise<void> {
  const folder = posix.dirname(root)
  const copied = new Set<string>()
  async function copy(from: string, to: string): Promise<void> {
    if (copied.has(to) || !isPortablePath(to) || !(await project.find(from)) || (await project.isInternal(to))) return
    copied.add(to)
    const text = (await project.read(from)).toString()
    if (from !== to) await writer.write(to, text)
    for (const [, file = ''] of text.matchAll(/\(property\s+"Sheet ?file"\s+"([^"]+)"/g)) {
      await copy(posix.join(folder, file), posix.normalize(file))
    }
  }
  await copy(root, SCHEMATIC_PATH)
}
