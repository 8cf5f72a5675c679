import type { CreateThreadInput, MessageRecord } from '@orvenix/model/threads'
import type { MessagePart } from '@orvenix/model/message-parts'
import { QueryClient } from '@tanstack/react-query'
import { vi } from 'vitest'
import { CoreClient } from '../apps/desktop/core/client.ts'
import { EVENT_TOPICS } from '../apps/desktop/core/event-bridge.ts'
import { handleCoreEvent } from '../apps/desktop/core/events.ts'
import { messagesKey } from '../apps/desktop/core/query-keys.ts'
import { test as base } from './core.ts'
import { openEventSource } from './event-source.ts'

type Request = 'approval' | 'question'

/** A chat with an agent of a running core service, followed by its events as the page follows it. */
export interface Chat {
  client: CoreClient
  threadId: string
  send: (content: string) => Promise<unknown>
  /** The messages of the agent as its events have built them. */
  streamed: () => MessageRecord[]
  saved: () => Promise<MessageRecord[]>
  /** Waits until the agent asks for a decision or an answer. */
  request: <Type extends Request>(type: Type) => Promise<Extract<MessagePart, { type: Type }>>
  /** Waits until the agent has nothing more to answer, and gives the last message as it is saved. */
  answer: () => Promise<MessageRecord>
}

/** `chat` opens a chat in the file's `core`. */
export const test = base.extend<{ chat: (input?: Partial<CreateThreadInput>) => Promise<Chat> }>({
  chat: async ({ core }, provide) => {
    const streams: { close: () => void }[] = []
    await provide(async (input) => {
      const client = new CoreClient({ baseUrl: core.url, token: core.token, eventSourceFactory: openEventSource })
      const cache = new QueryClient()
      const context = { cache, baseUrl: core.url, projectChanges: { add: () => {} } }
      const opened = vi.fn<(status: string) => void>()
      streams.push(client.subscribe(EVENT_TOPICS, (event) => handleCoreEvent(event, context), opened))
      await vi.waitFor(() => {
        if (!opened.mock.calls.some(([status]) => status === 'open')) throw new Error('No events arrive.')
      })
      const { id: threadId } = await client.createThread({ agentId: 'claude', ...input })
      const streamed = () => cache.getQueryData<MessageRecord[]>(messagesKey(threadId)) ?? []
      const saved = () => client.listMessages(threadId)
      return {
        client,
        threadId,
        send: (content) => client.queueMessage(threadId, { content }),
        streamed,
        saved,
        request: (type) =>
          vi.waitFor(async () => {
            for (const part of (await saved()).flatMap(({ parts }) => parts)) {
              const open =
                part.type === 'approval'
                  ? part.decision === 'pending'
                  : part.type === 'question' && part.answer === null
              if (open && part.type === type) return part as never
            }
            throw new Error(`The agent waits for no ${type}.`)
          }, 5000),
        answer: () =>
          vi.waitFor(async () => {
            const waits = (await saved()).some(({ status }) => status)
            const live = (await client.liveRuns()).some((run) => run.threadId === threadId)
            if (waits || live) throw new Error('The agent still answers.')
            return (await saved()).at(-1) as MessageRecord
          }, 10_000),
      }
    })
    for (const stream of streams) stream.close()
  },
})
