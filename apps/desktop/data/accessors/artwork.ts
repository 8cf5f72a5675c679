import { useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import type { CoreClient } from '../connection/client.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { projectsKey, refresh, refreshProjectData } from '../connection/query-keys.ts'

/** What artwork needs of the core service. There is one for each connection. */
export type ArtworkCore = Pick<
  CoreClient,
  'baseUrl' | 'readFileBlob' | 'writeFile' | 'createProject' | 'getProject' | 'uploadSketch'
>

export const useArtworkCore = (): ArtworkCore => useCoreClient()

/** Has the page read again what it shows of the project's files, and of the list of projects. */
export function useProjectRefresh(): (projectId: string) => void {
  const cache = useQueryClient()
  return useCallback(
    (projectId) => {
      refresh(cache, projectsKey)
      refreshProjectData(cache, projectId, 'project', 'file')
    },
    [cache],
  )
}
