import type { ProjectShareState } from '@orvenix/model/sharing'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'
import { writeAnswer } from '../connection/query-keys.ts'
import { useAccountKey, useAccountPolling } from './account-scope.ts'

/** Whether and with whom the project is shared. It can be changed in a browser meanwhile, so it is asked for all the time. */
export function useProjectShareSettings(projectId: string, enabled = true) {
  const client = useCoreClient()
  const cache = useQueryClient()
  const queryKey = useAccountKey('project-share', client.baseUrl, projectId)
  const query = useQuery({
    ...useAccountPolling(() => client.getProjectShare(projectId)),
    queryKey,
    enabled,
    staleTime: 0,
    refetchIntervalInBackground: true,
    refetchOnWindowFocus: true,
    retry: false,
  })
  return {
    ...query,
    /** Shows everywhere what a change has answered. */
    accept: (state: ProjectShareState) => writeAnswer(cache, queryKey, state),
  }
}

/**
 * What is published of a project, and for whom. Each change answers how the project is shared from then on. Outdated pictures are
 * made anew, but for those in `kept`.
 */
export function useProjectPublishing(projectId: string, kept: string[]) {
  const client = useCoreClient()
  return {
    publish: (visibility: 'restricted' | 'unlisted') => client.publishProjectShare(projectId, visibility, { kept }),
    /** Shows the project as it is now to the same people. */
    update: (replacesNewer: boolean) =>
      client.publishProjectShare(projectId, undefined, { updateOnly: true, replacesNewer, kept }),
    withdraw: (replacesNewer: boolean) => client.disableProjectShare(projectId, replacesNewer),
    /** What would be published. Nothing leaves this computer. */
    preview: () => client.previewProjectShare(projectId, kept),
  }
}
