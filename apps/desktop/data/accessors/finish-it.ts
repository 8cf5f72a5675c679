import type { FinishItSession } from '@orvenix/model/finish-it'
import type { ThreadAgentChoice } from '@orvenix/model/settings'
import { type QueryClient, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCoreClient } from '../connection/provider.tsx'
import { finishItKey, type Id, projectDataKey, refreshThread, writeAnswer } from '../connection/query-keys.ts'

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
      // The events of the run can overtake the answer to its start: they know more of it.
      if (knownSession(cache, projectId)?.id !== session.id) writeAnswer(cache, finishItKey(projectId), session)
      refreshThread(cache, session.threadId)
    },
  })
}

export function useStopFinishIt() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: (projectId: string) => client.stopFinishIt(projectId),
    onSuccess: ({ session }, projectId) => {
      if (!knownSession(cache, projectId)?.endedAt) writeAnswer(cache, finishItKey(projectId), session)
    },
  })
}

const knownSession = (cache: QueryClient, projectId: string) =>
  cache.getQueryData<FinishItSession | null>(finishItKey(projectId))
