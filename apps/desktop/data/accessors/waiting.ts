import { partWaits } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'
import { useQueries } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useCoreClient } from '../connection/provider.tsx'
import { useRunsStore } from '../connection/runs-store.ts'
import { messagesQuery, useMessages } from './threads.ts'

// What can't go on without the user. Chat list, header and window title all ask here, so that they tell the same.

/** How many approvals and answers the thread's live run waits for. */
export function useWaitingCount(threadId: string | null): number {
  const runId = useRunsStore((runs) => (threadId ? runs.runsByThread[threadId]?.runId : undefined))
  const count = useCallback((messages: MessageRecord[]) => openRequests(messages, runId), [runId])
  return useMessages(runId && threadId, count).data ?? 0
}

/** All threads that wait, with the number of their open requests. */
export function useWaitingThreads(): { threadId: string; count: number }[] {
  const client = useCoreClient()
  const runs = useRunsStore(
    useShallow(({ runsByThread }) =>
      Object.fromEntries(Object.values(runsByThread).map(({ threadId, runId }) => [threadId, runId])),
    ),
  )
  return useQueries({
    queries: Object.entries(runs).map(([threadId, runId]) => ({
      ...messagesQuery(client, threadId),
      select: (messages: MessageRecord[]) => ({ threadId, count: openRequests(messages, runId) }),
    })),
    combine: (results) => results.flatMap(({ data }) => (data && data.count > 0 ? [data] : [])),
  })
}

/** Requests of earlier runs, which nobody has answered, wait no longer. */
const openRequests = (messages: MessageRecord[], runId: string | undefined): number =>
  messages.reduce((sum, message) => sum + (message.runId === runId ? message.parts.filter(partWaits).length : 0), 0)
