/*
 * Reads the parts list through the core's bom_read tool and lets it into the query cache only once
 * its outer shape has been checked. The reading stands apart from the hook, so it can run without
 * React.
 */
import type { ProjectBomSnapshot } from '@orvenix/model/core-answers'
import { skipToken, useQuery } from '@tanstack/react-query'
import type { CoreClient } from '../connection/client.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectDataKey } from '../connection/query-keys.ts'
import { runTool } from '../connection/run-tool.ts'
import { pcbToolJson } from '../inspections/tool-reply.ts'

/** The parts of all the project's boards. */
export function useProjectBom(projectId: Id, enabled = true) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('project-bom', projectId),
    queryFn: projectId ? () => readProjectBom(client, projectId) : skipToken,
    enabled,
    staleTime: 30_000,
    retry: false,
  })
}

export async function readProjectBom(
  client: Pick<CoreClient, 'callTool' | 'waitJob'>,
  projectId: string,
): Promise<ProjectBomSnapshot> {
  const bom = pcbToolJson(await runTool(client, 'bom_read', { projectId }, 'Could not read project BOM'))
  // A well-formed list that belongs to another project is refused as well, since it would
  // otherwise be cached under this project's key.
  const isCaptured =
    bom.contract === 'tallvine.project-bom.v1' &&
    bom.projectId === projectId &&
    Array.isArray(bom.lines) &&
    Array.isArray(bom.coverage)
  if (!isCaptured) throw new Error('The parts list did not return a captured project BOM.')
  return bom as unknown as ProjectBomSnapshot
}
