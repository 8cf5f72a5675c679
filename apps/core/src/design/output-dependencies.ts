import { sha256 } from '@orvenix/common/node/sha256'
import { AssemblyRelativePath } from '@orvenix/model/paths'
import { ProjectDependencySnapshot, SCHEMATIC_PREVIEW_REVISION_PATH } from '@orvenix/model/receipts'
import * as z from 'zod'
import { Board } from '../projects/boards.ts'
import type { ReadableProject } from '../projects/project.ts'

type Files = ProjectDependencySnapshot['files']

const revisionOf = (files: Files) => sha256(JSON.stringify(files))

/** What a receipt keeps of files that its output would have shown, had they been there. */
export function missingFiles(paths: readonly string[]): ProjectDependencySnapshot {
  const known = paths.filter((path) => AssemblyRelativePath.safeParse(path).success).slice(0, 4096)
  const files = known.map((path) => ({ path, sha256: null }))
  return { revision: revisionOf(files), files, unresolved: [] }
}

const Dependent = z.object({ dependencySnapshot: ProjectDependencySnapshot })

/**
 * The revision of what a board's outputs depend on beyond the files that their receipts name. Only schematics do, on sheets
 * whose file was missing: they are drawn once it has come.
 */
export async function dependencyRevision(project: ReadableProject, directory: string): Promise<string> {
  const board = new Board(project, directory)
  const receipt = await board.findRecord(SCHEMATIC_PREVIEW_REVISION_PATH, Dependent)
  const files = receipt?.dependencySnapshot.files ?? []
  const now = files.map(async ({ path }) => ({ path, sha256: await board.digest(path) }))
  return revisionOf(await Promise.all(now))
}
