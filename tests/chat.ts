import type { CreateThreadInput, MessageRecord } from '@orvenix/model/threads'
import type { MessagePart } from '@orvenix/model/message-parts'
import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import { QueryClient } from '@tanstack/react-query'
import { onTestFinished, vi } from 'vitest'
import { CoreClient } from '../apps/desktop/data/connection/client.ts'
import { EVENT_TOPICS } from '../apps/desktop/data/connection/event-bridge.ts'
import { handleCoreEvent } from '../apps/desktop/data/connection/events.ts'
import { messagesKey } from '../apps/desktop/data/connection/query-keys.ts'
import { test as base } from './running-core.ts'
import { openEventSource } from './event-source.ts'
import type { TestCore } from './core-process.ts'

type Request = 'approval' | 'question'

/** A chat with an agent of a running core service, followed by its events as the page follows it. */
export interface Chat {
  client: CoreClient
  threadId: string
  send: (content: string) => Promise<unknown>
  /** The messages of the agent as its events have built them. */
  streamed: () => MessageRecord[]
  saved: () => Promise<MessageRecord[]>
  /** The parts that the agent has shown on their schematic sheets. */
  shown: SchematicFocus[]
  /** Waits until the agent asks for a decision or an answer. */
  request: <Type extends Request>(type: Type) => Promise<Extract<MessagePart, { type: Type }>>
  /** Waits until the agent has nothing more to answer, and gives the last message as it is saved. */
  answer: () => Promise<MessageRecord>
}

/** `chat` opens a chat in the file's `core`. */
export const test = base.extend<{ chat: (input?: Partial<CreateThreadInput>) => Promise<Chat> }>({
  chat: ({ core }, provide) => provide((input) => openChat(core, input)),
})

/** Follows the chat until the test ends. */
export async function openChat(core: TestCore, input?: Partial<CreateThreadInput>): Promise<Chat> {
  const client = new CoreClient({ baseUrl: core.url, token: core.token, eventSourceFactory: openEventSource })
  const cache = new QueryClient()
  const shown: SchematicFocus[] = []
  const context = {
    cache,
    baseUrl: core.url,
    projectChanges: { add: () => {} },
    onSchematicFocus: (focus: SchematicFocus) => void shown.push(focus),
  }
  await new Promise<void>((resolve) => {
    const stream = client.subscribe(
      EVENT_TOPICS,
      (event) => handleCoreEvent(event, context),
      (status) => status === 'open' && resolve(),
    )
    // One that goes on trying to reach a core service that has ended would run into the tests of other files.
    onTestFinished(() => stream.close())
  })
  const { id: threadId } = await client.createThread({ agentId: 'claude', ...input })
  const saved = () => client.listMessages(threadId)
  return {
    client,
    threadId,
    send: (content) => client.queueMessage(threadId, { content }),
    streamed: () => cache.getQueryData<MessageRecord[]>(messagesKey(threadId)) ?? [],
    saved,
    shown,
    request: (type) =>
      vi.waitFor(async () => {
        const parts = (await saved()).flatMap((message) => message.parts)
        const waiting = parts.find((part) => part.type === type && isOpen(part))
        if (!waiting) throw new Error(`The agent waits for no ${type}.`)
        return waiting as never
      }),
    answer: () =>
      vi.waitFor(async () => {
        const waits = (await saved()).some(({ status }) => status)
        const live = (await client.liveRuns()).some((run) => run.threadId === threadId)
        if (waits || live) throw new Error('The agent still answers.')
        return (await saved()).at(-1) as MessageRecord
      }),
  }
}

const isOpen = (part: MessagePart) =>
  (part.type === 'approval' && part.decision === 'pending') || (part.type === 'question' && part.answer === null)
