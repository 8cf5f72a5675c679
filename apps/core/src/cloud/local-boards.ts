import type { ProjectManifest } from '@orvenix/model/projects'
import type { ContributionReceipt } from '@orvenix/model/sharing'
import { inspectBoardSources } from '../projects/boards.ts'
import type { ReadableProject } from '../projects/project.ts'
import type { TeamBoard } from './team-project.ts'

/** A board of a project on this computer, as far as it matters for sharing its design files. */
export interface LocalBoard {
  sourceId: string
  name: string
  pcbPath?: string | undefined
  schematicPath?: string | undefined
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
    sources.map(async ({ source, pcbPath, pcbSha256, schematicPath }) => {
      const schematic = schematicPath && (await project.sha256(schematicPath))
      return {
        sourceId: source.id,
        name: source.name,
        pcbPath,
        schematicPath,
        digests: pcbSha256 ? { pcb: pcbSha256, schematic: schematic || undefined } : undefined,
        receipt: contributions?.[source.id],
      }
    }),
  )
}

/**
 * The shared revision on which the local files are based. Those that are just the shared ones are as new as these, however they
 * have come here: a colleague may have sent them with the project's folder.
 */
export function baseRevision({ digests, receipt }: LocalBoard, shared: TeamBoard | undefined): string | null {
  const { pcb, schematic } = shared?.digests ?? {}
  const isSame = pcb !== undefined && pcb === digests?.pcb && schematic === digests.schematic
  return (isSame ? shared?.revision : receipt?.revision) ?? null
}
