import { compareReferences } from '@orvenix/common/collate'
import { directoryPrefix } from '@orvenix/common/project-paths'
import type { ProjectBoard } from '@orvenix/model/board-workspace'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { ProjectManifest } from '@orvenix/model/projects'
import { readAssembly } from '../projects/boards.ts'
import type { ReadableProject } from '../projects/project.ts'

/** Copies of boards that are kept or made elsewhere, what was exported from placement drafts, and files of libraries. */
const NOT_OF_THE_PROJECT = /^placement\/|(?:^|\/)(?:(?:exports|backups|node_modules|vendor)\/|_autosave-)/i

/**
 * All boards of the project: its own first, then the members of its assembly, then others by their paths. The original
 * and the copy of an imported board count as one.
 */
export async function projectBoards(project: ReadableProject, manifest: ProjectManifest): Promise<ProjectBoard[]> {
  // What is wrong with the manifest is told where members are chosen. The files are there all the same.
  const { assembly } = await readAssembly(project).catch(() => ({ assembly: null }))
  const members = new Map(
    assembly?.sources.flatMap((source) =>
      source.location === 'project' ? [[memberBoardPath(source.directory), source.name]] : [],
    ),
  )
  const order = [PCB_PATH, ...members.keys()]
  const rank = (path: string) => (order.includes(path) ? order.indexOf(path) : order.length)
  const paths = (await project.files()).map(({ path }) => path)
  const twin = paths.includes(PCB_PATH) ? twinOf(manifest.importedBoard?.path, members) : undefined
  return paths
    .filter((path) => /\.kicad_pcb$/i.test(path) && !NOT_OF_THE_PROJECT.test(path) && path !== twin)
    .toSorted((a, b) => rank(a) - rank(b) || compareReferences(a, b))
    .map((path) => ({ path, name: members.get(path) ?? (path === PCB_PATH ? manifest.name : nameOf(path)) }))
}

/** Which one isn't listed: the original, unless that is a member, which is worked on where it lies. */
function twinOf(original: string | undefined, members: Map<string, string>): string | undefined {
  if (original === undefined || original === PCB_PATH) return undefined
  if (!members.has(original)) return original
  return members.has(PCB_PATH) ? undefined : PCB_PATH
}

/** The file's own name says nothing where every board is called the same. */
function nameOf(path: string): string {
  const [file = path, folder] = path.split('/').toReversed()
  return file === PCB_PATH && folder ? folder : file.replace(/\.kicad_pcb$/i, '')
}

export const memberBoardPath = (directory: string): string => directoryPrefix(directory) + PCB_PATH
