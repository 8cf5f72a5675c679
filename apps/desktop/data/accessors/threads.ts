import type { RuntimeMode } from '@orvenix/model/agents'
import type { ApprovalDecision } from '@orvenix/model/message-parts'
import type { CreateThreadInput, MessageRecord, ThreadRecord, UpdateThreadInput } from '@orvenix/model/threads'
import {
  type QueryClient,
  queryOptions,
  skipToken,
  useInfiniteQuery,
  useMutation,
  useQuery,
  useQueryClient,
} from '@tanstack/react-query'
import { useCallback } from 'react'
import type { CoreClient, SendMessage } from '../connection/client.ts'
import { existing } from '../connection/http-error.ts'
import { keepStreamed } from '../connection/message-changes.ts'
import { useCoreClient } from '../connection/provider.tsx'
import {
  type Id,
  messagesKey,
  threadKey,
  threadRecordsKey,
  threadsKey,
  refresh,
  writeAnswer,
} from '../connection/query-keys.ts'
import { useRunsStore } from '../connection/runs-store.ts'
import { useSettledValue } from './settled-value.ts'

/**
 * The threads that match. While new ones load, the last ones stay: typing a search doesn't flash an empty list. Those of
 * another project don't.
 */
export function useThreads({ q, projectId }: { q?: string | null; projectId?: Id } = {}) {
  const client = useCoreClient()
  const queryKey = [...threadsKey, q || '', projectId || '']
  return useQuery({
    queryKey,
    queryFn: () => client.listThreads({ q, projectId }),
    placeholderData: (threads: ThreadRecord[] | undefined, query) =>
      query?.queryKey.at(-1) === queryKey.at(-1) ? threads : undefined,
  })
}

/** The thread with its runs. */
export function useThread(threadId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: threadKey(threadId),
    queryFn: threadId ? () => client.getThread(threadId) : skipToken,
  })
}

/** The thread as the list of threads has it, null when it has been deleted. */
export function useListedThread(threadId: Id) {
  const client = useCoreClient()
  return useQuery({
    queryKey: [...threadsKey, 'one', threadId],
    queryFn: threadId
      ? async () => (await client.listThreads()).find((thread) => thread.id === threadId) ?? null
      : skipToken,
  })
}

/**
 * The thread's messages. What an agent writes appears in them piece by piece. Whoever needs only some of it selects that, and
 * draws itself again only when that changes.
 */
export function useMessages<T = MessageRecord[]>(threadId: Id, select?: (messages: MessageRecord[]) => T) {
  const client = useCoreClient()
  return useQuery({ ...messagesQuery(client, threadId), select })
}

export const messagesQuery = (client: CoreClient, threadId: Id) =>
  queryOptions({
    queryKey: messagesKey(threadId),
    queryFn: threadId ? ({ client: cache }) => readMessages(client, cache, threadId) : skipToken,
  })

async function readMessages(client: CoreClient, cache: QueryClient, threadId: string): Promise<MessageRecord[]> {
  const fetched = await client.listMessages(threadId)
  const cached = cache.getQueryData<MessageRecord[]>(messagesKey(threadId))
  return keepStreamed(fetched, cached, useRunsStore.getState().runsByThread[threadId]?.runId)
}

/** Searches titles and messages of all chats, from two characters on and once the typing rests. */
export function useChatSearch(text: string) {
  const client = useCoreClient()
  const q = text.trim()
  const isSettled = useSettledValue(q, 250) === q
  return useInfiniteQuery({
    queryKey: ['chat-search', q],
    queryFn: isSettled && q.length >= 2 ? ({ pageParam }) => client.searchChats(q, pageParam) : skipToken,
    initialPageParam: 0,
    getNextPageParam: (page) => page.nextOffset,
  })
}

const BRANCH_TITLE_LENGTH = 50

export function useThreadMutations() {
  const client = useCoreClient()
  const cache = useQueryClient()
  const onSuccess = () => {
    refresh(cache, threadsKey, threadRecordsKey)
  }
  return {
    create: useMutation({ mutationFn: (input: CreateThreadInput) => client.createThread(input), onSuccess }),
    /** Continues a chat in a new one, from its last message on. */
    branch: useMutation({
      async mutationFn({ id, projectId, title, agentId, model }: ThreadRecord) {
        const messages = await client.listMessages(id).catch(() => []) // without one, all that was said is taken over
        const start = title.slice(0, BRANCH_TITLE_LENGTH).replace(/[\uD800-\uDBFF]$/, '') // never half an emoji
        return client.createThread({
          projectId,
          title: `${start} (branch)`,
          agentId,
          ...(model && { model }),
          parentThreadId: id,
          branchFromMessageId: messages.at(-1)?.id,
        })
      },
      onSuccess,
    }),
    patch: useMutation({
      mutationFn: ({ id, patch }: { id: string; patch: UpdateThreadInput }) => client.patchThread(id, patch),
      onSuccess,
    }),
    remove: useMutation({ mutationFn: (id: string) => client.deleteThread(id), onSuccess }),
  }
}

export function useSetRuntimeMode() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ threadId, runtimeMode }: { threadId: string; runtimeMode: RuntimeMode }) =>
      client.patchThread(threadId, { runtimeMode }),
    onSettled: (_data, _error, { threadId }) => {
      refresh(cache, threadKey(threadId), threadsKey)
    },
  })
}

export function useQueueMessage() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ threadId, input }: { threadId: string; input: SendMessage }) => client.queueMessage(threadId, input),
    onSettled: (_data, _error, { threadId }) => refresh(cache, messagesKey(threadId), threadsKey),
  })
}

/** Sends a message at once, without the message field and what that adds. */
export function useSendMessage() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ threadId, content }: { threadId: string; content: string }) =>
      client.sendMessage(threadId, { content, attachments: [] }),
    onSuccess: (_data, { threadId }) => refresh(cache, messagesKey(threadId)),
  })
}

/**
 * Gives the function that looks whether a message has reached its thread, after an answer that got lost. The message is
 * known by the moment at which its workspace context was captured.
 */
export function useMessageLookup() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useCallback(
    async (threadId: string, capturedAt: string): Promise<boolean> => {
      const messages = await existing(client.listMessages(threadId))
      const hasArrived = messages?.some(({ parts }) =>
        parts.some((part) => part.type === 'workspace_context' && part.context.capturedAt === capturedAt),
      )
      if (hasArrived) refresh(cache, messagesKey(threadId), threadsKey)
      return hasArrived === true
    },
    [client, cache],
  )
}

/** Withdraws a message that waits. It leaves the list at once, and comes back if the core service has sent it already. */
export function useUnqueueMessage() {
  const client = useCoreClient()
  const cache = useQueryClient()
  return useMutation({
    mutationFn: ({ threadId, messageId }: { threadId: string; messageId: string }) =>
      client.unqueueMessage(threadId, messageId),
    onMutate: ({ threadId, messageId }) => {
      const messages = cache.getQueryData<MessageRecord[]>(messagesKey(threadId))
      const others = messages?.filter((message) => message.id !== messageId)
      if (others) writeAnswer(cache, messagesKey(threadId), others)
    },
    onSettled: (_data, _error, { threadId }) => refresh(cache, messagesKey(threadId)),
  })
}

// What the user decides while an agent runs. Its events tell what follows.

/** Stops the thread's agent. */
export function useStopRun() {
  const client = useCoreClient()
  return useMutation({ mutationFn: (threadId: string) => client.abort(threadId) })
}

export function useAnswerApproval() {
  const client = useCoreClient()
  return useMutation({
    mutationFn: ({ threadId, requestId, decision }: RequestOfAgent & { decision: ApprovalDecision }) =>
      client.answerApproval(threadId, requestId, decision),
  })
}

export function useAnswerQuestion() {
  const client = useCoreClient()
  return useMutation({
    mutationFn: ({ threadId, requestId, answer }: RequestOfAgent & { answer: string }) =>
      client.answerQuestion(threadId, requestId, answer),
  })
}

interface RequestOfAgent {
  threadId: string
  requestId: string
}
