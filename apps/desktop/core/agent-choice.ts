import type { AgentEffortPreference, AgentPreference } from '@orvenix/model/agents'
import type { Settings } from '@orvenix/model/settings'
import type { ThreadRecord } from '@orvenix/model/threads'
import { type QueryClient, useMutation, useQueryClient } from '@tanstack/react-query'
import type { CoreClient } from './client.ts'
import { useCoreClient } from './provider.tsx'
import { settingsKey, threadKey, threadsKey, refresh } from './query-keys.ts'

/** Saved one after another, in the order of the choices: else an older answer could overwrite the newer settings. */
const scope = { id: 'agent-preference' }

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
    scope,
    mutationFn: (choice: AgentSelection) => saveAgentSelection(client, choice),
    onSuccess: async ({ thread, settings }) => {
      if (thread) await writeThread(cache, thread)
      if (settings) await writeSettings(cache, settings)
    },
  })
}

export function useSaveAgentEffort() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    scope,
    mutationFn: (preference: AgentEffortPreference) => client.saveAgentEffort(preference),
    onSuccess: (settings) => writeSettings(cache, settings),
  })
}

/** Caches the settings that a change has answered. A fetch under way may still bring the old ones: it is dropped. */
export async function writeSettings(cache: QueryClient, settings: Settings): Promise<void> {
  await cache.cancelQueries({ queryKey: settingsKey })
  cache.setQueryData(settingsKey, settings)
}

async function writeThread(cache: QueryClient, thread: ThreadRecord): Promise<void> {
  const queryKey = threadKey(thread.id)
  await cache.cancelQueries({ queryKey })
  const cached = cache.getQueryData<ThreadRecord>(queryKey)
  if (cached) cache.setQueryData(queryKey, { ...cached, ...thread })
  // The answer lacks the thread's runs, so it can't stand in for a record that was still being fetched.
  else refresh(cache, queryKey)
  refresh(cache, threadsKey)
}
