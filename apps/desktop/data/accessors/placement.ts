import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { CoreClient } from '../connection/client.ts'
import { existing } from '../connection/http-error.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { type Id, projectDataKey, projectKey, projectsKey, refresh } from '../connection/query-keys.ts'
import { sha256Blob } from '../inspections/digests.ts'

/** What drafts of a board's placement need of the core service. */
export interface PlacementCore extends Pick<
  CoreClient,
  | 'baseUrl'
  | 'getProject'
  | 'inspectBoardSources'
  | 'createProject'
  | 'updateProject'
  | 'readFile'
  | 'readFileBlob'
  | 'writeFile'
> {
  /** What the page shows of the project's files, and of the list of projects, is read again. */
  refreshProject: (projectId: string) => void
}

export function placementCore(client: CoreClient, refreshProject: PlacementCore['refreshProject']): PlacementCore {
  const { baseUrl, getProject, inspectBoardSources, createProject, updateProject } = client
  return {
    baseUrl,
    getProject,
    inspectBoardSources,
    createProject,
    updateProject,
    readFile: client.readFile.bind(client),
    readFileBlob: client.readFileBlob.bind(client),
    writeFile: client.writeFile.bind(client),
    refreshProject,
  }
}

export function usePlacementCore(): PlacementCore {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMemo(
    () => placementCore(client, (projectId) => refresh(cache, projectKey(projectId), projectsKey)),
    [client, cache],
  )
}

/** The saved board at its present revision; null when there is none. `path` is null until it is known which board that is. */
export function usePlacementBaseline(projectId: Id, path: Id, sourceId?: string) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('placement-baseline', projectId, client.baseUrl, path, sourceId ?? null),
    queryFn:
      projectId && path
        ? async () => {
            const blob = await existing(client.readFileBlob(projectId, path))
            return blob && { projectId, path, sha256: await sha256Blob(blob), ...(sourceId && { sourceId }) }
          }
        : skipToken,
  })
}

/** For the case that is made from a draft. */
export const useCaseCore = (): Pick<CoreClient, 'callTool' | 'readFile' | 'readFileBlob' | 'writeFile'> =>
  useCoreClient()
