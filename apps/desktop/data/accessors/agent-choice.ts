import type { AgentEffortPreference, AgentPreference } from '@orvenix/model/agents'
import type { Settings } from '@orvenix/model/settings'
import type { ThreadRecord } from '@orvenix/model/threads'
import { type QueryClient, useMutation, useQueryClient } from '@tanstack/react-query'
import type { CoreClient } from '../connection/client.ts'
import { useCoreClient } from '../connection/provider.tsx'
import { settingsKey, threadKey, threadsKey, refresh, writeAnswer } from '../connection/query-keys.ts'
import { settingsScope } from './service.ts'

export type AgentSelection = AgentPreference & { threadId?: string | null }

interface SavedSelection {
  thread: ThreadRecord | null
  settings: Settings | null
  /** The thread has its agent, but it didn't become that of new chats. */
  preferenceError: unknown
}

/** Gives the agent to the thread and makes it that of new chats. */
export async function saveAgentSelection(
  client: Pick<CoreClient, 'patchThread' | 'saveAgentPreference'>,
  { threadId, ...preference }: AgentSelection,
): Promise<SavedSelection> {
  const thread = threadId ? await client.patchThread(threadId, preference) : null
  try {
    return { thread, settings: await client.saveAgentPreference(preference), preferenceError: null }
  } catch (preferenceError) {
    return { thread, settings: null, preferenceError }
  }
}

export function useSaveAgentPreference() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    scope: settingsScope,
    mutationFn: (choice: AgentSelection) => saveAgentSelection(client, choice),
    onSuccess: ({ thread, settings }) => {
      if (thread) writeThread(cache, thread)
      if (settings) writeAnswer(cache, settingsKey, settings)
    },
  })
}

export function useSaveAgentEffort() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    scope: settingsScope,
    mutationFn: (preference: AgentEffortPreference) => client.saveAgentEffort(preference),
    onSuccess: (settings) => writeAnswer(cache, settingsKey, settings),
  })
}

function writeThread(cache: QueryClient, thread: ThreadRecord): void {
  const queryKey = threadKey(thread.id)
  const cached = cache.getQueryData<ThreadRecord>(queryKey)
  if (cached) writeAnswer(cache, queryKey, { ...cached, ...thread })
  // The answer lacks the thread's runs, so it can't stand in for a record that is still being fetched.
  else refresh(cache, queryKey)
  refresh(cache, threadsKey)
}
