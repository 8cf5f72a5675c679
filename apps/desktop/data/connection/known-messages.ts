import type { MessageRecord } from '@orvenix/model/threads'

/** What was said before the latest run of the chat read last: nothing changes it any more, so it needn't be sent again. */
export class KnownMessages {
  #known: { threadId: string; messages: MessageRecord[] } | undefined

  /** `fetch` gives the messages from a known one on, or all where that is no longer there. */
  async read(
    threadId: string,
    fetch: (from: string | undefined) => Promise<MessageRecord[]>,
  ): Promise<MessageRecord[]> {
    const known = this.#known?.threadId === threadId ? this.#known.messages : []
    const last = known.at(-1)
    const answer = await fetch(last?.id)
    const messages = last && answer[0]?.id === last.id ? [...known.slice(0, -1), ...answer] : answer
    const latestRun = messages.findLast(({ runId }) => runId)?.runId
    const end = messages.findIndex(({ runId, status }) => runId === latestRun || status === 'queued')
    this.#known = { threadId, messages: messages.slice(0, Math.max(end, 0)) }
    return messages
  }
}
