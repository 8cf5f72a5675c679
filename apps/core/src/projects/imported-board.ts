import { PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectManifest } from '@orvenix/model/projects'
import type { ReadableProject } from './project.ts'

/** Where the schematic lies that belongs to a board of this name. */
export const schematicBeside = (pcbPath: string): string => pcbPath.replace(/\.kicad_pcb$/i, '.kicad_sch')

/**
 * The imported board of which the project's own is a copy, or its schematic, if somebody has saved it since: so does who goes
 * on in KiCad with the files that he knows.
 */
export async function changedOriginal(
  project: ReadableProject,
  { importedBoard }: Pick<ProjectManifest, 'importedBoard'>,
): Promise<string | undefined> {
  if (!importedBoard || importedBoard.path === PCB_PATH) return undefined
  const { path, pcbSha256, schematicSha256 } = importedBoard
  const isChanged = async (file: string, before: string | undefined) => {
    const now = before && (await project.sha256(file))
    return now !== undefined && now !== before
  }
  if (await isChanged(path, pcbSha256)) return path
  return (await isChanged(schematicBeside(path), schematicSha256)) ? schematicBeside(path) : undefined
}

/** What to tell whoever relies on the project's board. */
export const aboutChangedOriginal = (path: string): string =>
  `${path} has been saved since it was imported. This project works on ${PCB_PATH}.`
