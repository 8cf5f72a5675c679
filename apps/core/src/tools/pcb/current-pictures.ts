import { PCB_SVG_PATH } from '@orvenix/model/project-files'
import { outdatedPictures } from '../../design/project-status.ts'
import { listTrash } from '../../projects/output-trash.ts'
import type { Project } from '../../projects/project.ts'
import { callTool, type Toolbox } from '../index.ts'

interface Shown {
  /** The one board that is meant, else all. */
  sourceId?: string
  /** The paths of outdated pictures that the user wants to go on with. */
  kept?: string[]
  signal: AbortSignal
}

/**
 * Before others get to see the boards: makes the pictures that are missing or show an earlier board. What lies in the trash stays
 * there, and what can't be made is no reason to show nothing.
 */
export async function renewPictures(
  toolbox: Toolbox,
  project: Project,
  { sourceId: only, kept = [], signal }: Shown,
): Promise<void> {
  const outdated = await outdatedPictures(project)
  const trashed = outdated.length > 0 ? (await listTrash(project)).map(({ path }) => path) : []
  for (const { picture, path, sourceId, selection } of outdated) {
    if ((only !== undefined && only !== sourceId) || kept.includes(path) || trashed.includes(path)) continue
    const name = picture === PCB_SVG_PATH ? 'render_pcb_svg' : 'render_glb'
    await callTool(toolbox, { name, args: selection ? { board: selection } : {}, projectId: project.id }, signal)
  }
}
