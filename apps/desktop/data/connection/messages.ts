import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord, ThreadRecord } from '@orvenix/model/threads'
import type { QueryClient } from '@tanstack/react-query'
import { applyChange, type MessageChange } from './message-changes.ts'
import { messagesKey, threadKey, threadsKey, refresh } from './query-keys.ts'

type RequestPart = Extract<MessagePart, { type: 'approval' | 'question' }>
type TextKind = 'text' | 'thinking'

// An agent's answer grows in the cached list piece by piece. Only the message that changed becomes a new object, so that
// a long conversation doesn't draw itself again with every word.

export function ensureMessage(messages: MessageRecord[], id: string, threadId: string, runId: string): MessageRecord[] {
  if (messages.some((message) => message.id === id)) return messages
  const createdAt = new Date().toISOString()
  return [...messages, { id, threadId, role: 'assistant', contentMd: '', parts: [], runId, createdAt }]
}

export const updateMessage = (
  messages: MessageRecord[],
  id: string,
  change: (message: MessageRecord) => MessageRecord,
): MessageRecord[] => messages.map((message) => (message.id === id ? change(message) : message))

export function appendDelta(message: MessageRecord, type: TextKind, delta: string): MessageRecord {
  const last = message.parts.at(-1)
  const parts =
    last?.type === type
      ? [...message.parts.slice(0, -1), { type, text: last.text + delta }]
      : [...message.parts, { type, text: delta }]
  return { ...message, parts, contentMd: type === 'text' ? message.contentMd + delta : message.contentMd }
}

/** Appends the part. A tool's later result takes the place of its earlier one. */
export const appendPart = (message: MessageRecord, part: MessagePart): MessageRecord =>
  putPart(message, part, (old) => part.type === 'tool_result' && old.type === 'tool_result' && old.id === part.id)

/** Puts the approval or question in the place of the same request, or at the end. */
export const upsertRequestPart = (message: MessageRecord, part: RequestPart): MessageRecord =>
  putPart(message, part, (old) => isRequest(old, part.requestId))

/** Changes the approval or question of this request. */
export const patchRequestPart = (
  message: MessageRecord,
  requestId: string,
  change: (part: RequestPart) => RequestPart,
): MessageRecord => ({
  ...message,
  parts: message.parts.map((part) => (isRequest(part, requestId) ? change(part) : part)),
})

function putPart(message: MessageRecord, part: MessagePart, isReplaced: (old: MessagePart) => boolean): MessageRecord {
  const index = message.parts.findIndex(isReplaced)
  return { ...message, parts: index < 0 ? [...message.parts, part] : message.parts.with(index, part) }
}

const isRequest = (part: MessagePart, requestId: string): part is RequestPart =>
  (part.type === 'approval' || part.type === 'question') && part.requestId === requestId

/** Changes the cached messages of a thread. A list that wasn't there yet only stands in until all of it is fetched. */
export function patchMessages(
  cache: QueryClient,
  threadId: string,
  change: (messages: MessageRecord[]) => MessageRecord[],
): void {
  const key = messagesKey(threadId)
  const { data: messages, isInvalidated } = cache.getQueryState<MessageRecord[]>(key) ?? {}
  const known = messages ?? []
  const changed = change(known)
  if (changed.length === known.length && changed.every((message, index) => message === known[index])) return
  cache.setQueryData(key, changed)
  if (!messages) refresh(cache, key)
  // What was missing still is: a chat that isn't on show is read again when it is opened.
  else if (isInvalidated) void cache.invalidateQueries({ queryKey: key, exact: true, refetchType: 'none' })
}

/** Changes the message that a run writes. It begins with its first change. */
export function patchMessage(
  cache: QueryClient,
  { threadId, runId, messageId }: { threadId: string; runId: string; messageId: string },
  change: MessageChange,
): void {
  patchMessages(cache, threadId, (messages) => {
    const begun = ensureMessage(messages, messageId, threadId, runId)
    const message = begun.find(({ id }) => id === messageId)
    const changed = message && applyChange(message, change)
    return !changed || changed === message ? messages : updateMessage(begun, messageId, () => changed)
  })
}

/** Changes what the run has written. When the page doesn't have it yet, the whole list is fetched. */
export function patchRunMessage(
  cache: QueryClient,
  threadId: string,
  runId: string,
  change: (message: MessageRecord) => MessageRecord,
): void {
  let found = false
  patchMessages(cache, threadId, (messages) =>
    messages.map((message) => {
      if (message.runId !== runId || message.role !== 'assistant') return message
      found = true
      return change(message)
    }),
  )
  // Else the agent would wait for an answer to a question that nobody sees.
  if (!found) refresh(cache, messagesKey(threadId))
}

/** Changes a thread wherever it is cached. Without a result it leaves the lists. */
export function patchThreadCaches(
  cache: QueryClient,
  threadId: string,
  change: <T extends ThreadRecord>(thread: T) => T | null,
): void {
  const patch = (thread: ThreadRecord) => (thread.id === threadId ? change(thread) : thread)
  cache.setQueriesData<ThreadRecord[] | ThreadRecord>({ queryKey: threadsKey }, (cached) =>
    // One of these keys holds a single thread.
    Array.isArray(cached) ? cached.flatMap((thread) => patch(thread) ?? []) : cached && (patch(cached) ?? cached),
  )
  cache.setQueryData<ThreadRecord>(threadKey(threadId), (thread) => thread && (change(thread) ?? thread))
}
