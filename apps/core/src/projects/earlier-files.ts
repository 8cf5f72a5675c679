import { earlierFolder } from '@orvenix/model/project-files'
import { timestamp } from '../base/clock.ts'
import type { Project, ProjectWriter } from './project.ts'

/** How many changes can be taken back. */
const MOST = 20

/**
 * Keeps files as they are before a tool puts others in their place, until "Work on this board" takes them back. Gives the folder,
 * which is named after what follows.
 */
export async function keepEarlier(
  project: Project,
  writer: ProjectWriter,
  next: string,
  paths: string[],
): Promise<string> {
  const folder = `backups/${timestamp().replaceAll(/[:.]/g, '-')}-before-${next}`
  for (const path of paths) await writer.write(`${folder}/${path}`, await project.read(path))
  const kept = (await project.files()).map(({ path }) => path)
  const folders = new Set(kept.flatMap((path) => earlierFolder(path) ?? []))
  const tooOld = [...folders].toSorted().slice(0, -MOST)
  for (const path of kept) if (tooOld.includes(earlierFolder(path) ?? '')) await writer.remove(path)
  return folder
}

/** Puts files that were kept back where they lay. Those that lie there now are kept in their turn. */
export const takeBack = (project: Project, folder: string): Promise<void> =>
  project.change(async (writer) => {
    const kept = (await project.files()).filter(({ path }) => path.startsWith(`${folder}/`))
    const files = await Promise.all(
      kept.map(async ({ path }) => ({ path: path.slice(folder.length + 1), data: await project.read(path) })),
    )
    const present = await Promise.all(files.map(({ path }) => project.find(path)))
    const replaced = files.filter((_file, index) => present[index]).map(({ path }) => path)
    await keepEarlier(project, writer, 'taking-back', replaced)
    for (const { path, data } of files) await writer.write(path, data)
  })
