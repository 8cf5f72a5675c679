import type { MessageRecord } from '@orvenix/model/threads'

// The events of a run and the fetched messages travel on two connections, and either may be ahead. The numbers of the changes
// tell what a message holds already, so that a growing answer neither repeats nor lacks a piece.

/** What an event changes in a message. */
export interface MessageChange {
  /** Absent when the core service doesn't count: the change is taken as it comes. */
  revision: number | undefined
  apply: (message: MessageRecord) => MessageRecord
}

/** By message: the changes that wait for earlier ones, which the page has missed and will fetch. */
const early = new Map<string, MessageChange[]>()

/** Returns the same message when it holds the change already, or when the change has to wait. */
export function applyChange(message: MessageRecord, change: MessageChange): MessageRecord {
  const { revision, apply } = change
  if (revision === undefined) return apply(message)
  const next = (message.revision ?? 0) + 1
  if (revision === next) return applyEarlyChanges({ ...apply(message), revision })
  if (revision > next) {
    const waiting = early.get(message.id)
    if (waiting) waiting.push(change)
    else early.set(message.id, [change])
  }
  return message
}

function applyEarlyChanges(message: MessageRecord): MessageRecord {
  const changes = early.get(message.id)
  early.delete(message.id)
  return changes?.reduce(applyChange, message) ?? message
}

/** For when no run is live any more: what has ended is fetched as it is. */
export const forgetEarlyChanges = (): void => early.clear()

/** The fetched messages, those of the live run as far as its events have told by now. */
export function keepStreamed(
  fetched: MessageRecord[],
  cached: MessageRecord[] | undefined,
  liveRunId: string | undefined,
): MessageRecord[] {
  if (!liveRunId) return fetched
  const streamed = new Map(cached?.filter(({ runId }) => runId === liveRunId).map((message) => [message.id, message]))
  const joined = fetched.map((message) => {
    const copy = streamed.get(message.id)
    streamed.delete(message.id)
    const latest = copy && isLater(copy, message) ? { ...copy, createdAt: message.createdAt } : message
    return applyEarlyChanges(latest)
  })
  return [...joined, ...streamed.values()]
}

const isLater = (copy: MessageRecord, fetched: MessageRecord): boolean =>
  fetched.revision === undefined
    ? copy.contentMd.startsWith(fetched.contentMd)
    : (copy.revision ?? 0) > fetched.revision
