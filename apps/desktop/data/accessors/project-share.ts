import { useQuery } from '@tanstack/react-query'
import { useAccountKey } from './account-scope.ts'
import { useCoreClient } from '../connection/provider.tsx'

/** Whether and with whom the project is shared. It can be changed in a browser meanwhile, so it is asked for all the time. */
export function useProjectShareSettings(projectId: string, enabled = true) {
  const client = useCoreClient()
  const queryKey = useAccountKey('project-share', client.baseUrl, projectId)
  const query = useQuery({
    queryKey,
    queryFn: () => client.getProjectShare(projectId),
    enabled,
    staleTime: 0,
    refetchInterval: 5000,
    refetchIntervalInBackground: true,
    refetchOnWindowFocus: true,
    retry: false,
  })
  return { ...query, queryKey }
}
