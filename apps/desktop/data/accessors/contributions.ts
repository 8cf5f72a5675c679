import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'
import { projectKey } from '../connection/query-keys.ts'
import { useAccountKey, useAccountPolling } from './account-scope.ts'

/** How the project's boards stand to the design files that its contributors share. */
export function useContributions(projectId: string) {
  const client = useCoreClient()
  return useQuery({
    ...useAccountPolling(() => client.localContributions(projectId)),
    queryKey: useAccountKey('contributions', client.baseUrl, projectId),
  })
}

/**
 * Shares a board's design files as they are now. The project keeps on which shared revision they are based. Outdated pictures are
 * made anew, but for those in `kept`.
 */
export function usePublishContribution(projectId: string, kept: string[]) {
  const client = useCoreClient()
  const cache = useQueryClient()
  return async (sourceId: string) => {
    await client.publishContribution(projectId, sourceId, kept)
    await cache.invalidateQueries({ queryKey: projectKey(projectId) })
  }
}
