import { directoryPrefix } from '@orvenix/common/project-paths'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import { ProjectDependencySnapshot, SCHEMATIC_PREVIEW_REVISION_PATH } from '@orvenix/model/receipts'
import * as z from 'zod'
import { sha256 } from './boards.ts'
import type { ReadableProject } from './projects/project.ts'
import { soundRecord } from './record-file.ts'

/** The files as they are now. A receipt keeps this of files that its output would have shown, had they been there. */
export async function dependencySnapshot(
  project: Pick<ReadableProject, 'sha256'>,
  paths: readonly string[],
): Promise<ProjectDependencySnapshot> {
  const known = paths.filter((path) => AssemblyRelativePath.safeParse(path).success).slice(0, 4096)
  const files = await Promise.all(known.map(async (path) => ({ path, sha256: (await project.sha256(path)) ?? null })))
  return { revision: sha256(JSON.stringify(files)), files, unresolved: [] }
}

const Dependent = z.object({ dependencySnapshot: ProjectDependencySnapshot })

/**
 * The revision of what a board's outputs depend on beyond the files that their receipts name. Only schematics do, on sheets
 * whose file was missing: they are drawn once it has come.
 */
export async function dependencyRevision(project: ReadableProject, directory: string): Promise<string> {
  const path = directoryPrefix(directory) + SCHEMATIC_PREVIEW_REVISION_PATH
  const receipt = (await project.find(path)) && soundRecord(await project.read(path), Dependent)
  const files = receipt?.dependencySnapshot.files ?? []
  return (
    await dependencySnapshot(
      project,
      files.map((file) => file.path),
    )
  ).revision
}
