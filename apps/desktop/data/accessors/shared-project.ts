import type { SharedProject } from '@orvenix/model/sharing'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'

/** A published project. It is asked for its revision all the time, and fetched again only when that has changed. */
export function useSharedProject(shareId: string) {
  const client = useCoreClient()
  const cache = useQueryClient()
  const queryKey = ['shared-project', client.baseUrl, shareId]
  return useQuery({
    queryKey,
    queryFn: async () => {
      const shown = cache.getQueryData<SharedProject>(queryKey)
      if (shown && (await client.getSharedProjectStatus(shareId)).revision === shown.revision) return shown
      return client.getSharedProject(shareId)
    },
    retry: false,
    gcTime: 0, // it may hold 28 MB
    staleTime: 0,
    refetchInterval: 5000,
    refetchIntervalInBackground: true,
    refetchOnWindowFocus: true,
    structuralSharing: false,
  })
}
