import type { FinishItSession } from '@orvenix/model/finish-it'
import type { ThreadAgentChoice } from '@orvenix/model/settings'
import { type QueryClient, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from './provider.tsx'
import { finishItKey, type Id, projectDataKey, refreshThread, writeAnswer } from './query-keys.ts'

/** The latest run in which an agent works the project's board through all milestones; null before the first. */
export function useFinishIt(projectId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: finishItKey(projectId),
    queryFn: projectId ? async () => (await client.getFinishIt(projectId)).session : skipToken,
  })
}

/** Whether there is anything left for such a run to do. */
export function useFinishItNeedsWork(projectId: Id, enabled: boolean) {
  const client = useCoreClient()
  return useQuery({
    queryKey: projectDataKey('finish-it-needs-work', projectId),
    queryFn: projectId ? async () => (await client.getFinishIt(projectId)).needsWork ?? true : skipToken,
    enabled,
  })
}

export function useStartFinishIt() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ projectId, threadId, agentId, model }: ThreadAgentChoice & { projectId: string }) =>
      client.startFinishIt(projectId, {
        // An empty text is no choice: the core service would look for a model of that name.
        threadId: threadId || undefined,
        agentId: agentId || undefined,
        model: model || undefined,
      }),
    onSuccess: ({ session }, { projectId }) => {
      showSession(cache, projectId, session)
      refreshThread(cache, session.threadId)
    },
  })
}

export function useStopFinishIt() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (projectId: string) => client.stopFinishIt(projectId),
    onSuccess: ({ session }, projectId) => showSession(cache, projectId, session),
  })
}

/** The event that tells of a run's end can overtake the answer to its start: what has ended stays ended. */
function showSession(cache: QueryClient, projectId: string, session: FinishItSession): void {
  const key = finishItKey(projectId)
  const known = cache.getQueryData<FinishItSession | null>(key)
  if (known?.id !== session.id || known.endedAt === null) writeAnswer(cache, key, session)
}
