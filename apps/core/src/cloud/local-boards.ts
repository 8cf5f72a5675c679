import type { ProjectManifest } from '@orvenix/model/projects'
import type { ContributionReceipt } from '@orvenix/model/sharing'
import { sha256 } from '@orvenix/common/node/sha256'
import { Board, inspectBoardSources } from '../projects/boards.ts'
import type { ReadableProject } from '../projects/project.ts'
import { designFiles } from '../revisions/designs.ts'
import type { TeamBoard } from './team-project.ts'

/** A board of a project on this computer, as far as it matters for sharing its design files. */
export interface LocalBoard {
  sourceId: string
  name: string
  pcbPath?: string | undefined
  /** What else belongs to its design: the sheets of its schematic, and its rules. */
  besidePaths: string[]
  digests: TeamBoard['digests']
  /** The shared revision that was taken from the cloud or put there last. */
  receipt: ContributionReceipt | undefined
}

export async function localBoards(
  project: ReadableProject,
  { name, contributions }: Pick<ProjectManifest, 'name' | 'contributions'>,
): Promise<LocalBoard[]> {
  const { sources } = await inspectBoardSources(project, name)
  return Promise.all(
    sources.map(async ({ source, pcbPath, pcbSha256 }) => {
      const board = source.location === 'project' && pcbPath && new Board(project, source.directory)
      const files = board ? await designFiles(board, new AbortController().signal) : []
      const besidePaths = files.filter((path) => path !== pcbPath)
      const beside = await Promise.all(besidePaths.map((path) => project.sha256(path)))
      return {
        sourceId: source.id,
        name: source.name,
        pcbPath,
        besidePaths,
        digests: pcbSha256 ? { pcb: pcbSha256, schematic: digestOfAll(beside) } : undefined,
        receipt: contributions?.[source.id],
      }
    }),
  )
}

/** That of the only file, or one for those of all. */
export const digestOfAll = (digests: (string | undefined)[]): string | undefined =>
  digests.length > 1 ? sha256(digests.join()) : digests[0]

/**
 * The shared revision on which the local files are based. Those that are just the shared ones are as new as these, however they
 * have come here: a colleague may have sent them with the project's folder.
 */
export function baseRevision(
  { digests, receipt }: Pick<LocalBoard, 'receipt'> & Partial<LocalBoard>,
  shared: TeamBoard | undefined,
): string | null {
  const { pcb, schematic } = shared?.digests ?? {}
  const isSame = pcb !== undefined && pcb === digests?.pcb && schematic === digests.schematic
  return (isSame ? shared?.revision : receipt?.revision) ?? null
}
