import type { CoreEvent } from '@orvenix/model/events'
import type { MessageRecord } from '@orvenix/model/threads'
import { notifyManager, QueryClient } from '@tanstack/react-query'
import { memo } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { CoreClient } from '../../apps/desktop/core/client.ts'
import { CoreProvider } from '../../apps/desktop/core/provider.tsx'
import { messagesKey } from '../../apps/desktop/core/query-keys.ts'
import { useMessages } from '../../apps/desktop/core/threads.ts'
import { compare } from '../compare.ts'

const PIECE = 'then '
const LONGEST = 4000

/** A piece of an agent's answer arrives in a long conversation, whose messages are plain text here. */
export default async function answer() {
  // Else the screen would follow in a task of its own, which can't be measured together with the event.
  notifyManager.setScheduler((callback) => callback())
  notifyManager.setBatchNotifyFunction((callback) => flushSync(callback))

  const said = Array.from({ length: 500 }, (_, index) => message(`m${index}`, 'Route the power nets first. '.repeat(9)))
  const cache = new QueryClient({ defaultOptions: { queries: { staleTime: Infinity } } })
  cache.setQueryData(messagesKey('t'), said)
  let send = (_event: CoreEvent) => {}
  const client = new CoreClient({ baseUrl: 'http://localhost', token: '', fetch: () => new Promise(() => {}) })
  const subscribe = (_topics: unknown, onEvent: typeof send) => {
    send = onEvent
    return { close() {} }
  }
  const page = document.body.appendChild(document.createElement('main'))
  flushSync(() =>
    createRoot(page).render(
      <CoreProvider client={client} queryClient={cache} subscribe={subscribe}>
        <Conversation />
      </CoreProvider>,
    ),
  )
  while (page.childElementCount < said.length) await new Promise((resolve) => setTimeout(resolve, 10))

  const text = document.body.appendChild(document.createElement('p')).appendChild(new Text())
  send({ topic: 'agent.started', runId: 'r', threadId: 't', agentId: 'claude', ts: 0 })

  await compare('A piece of an answer arrives among 500 messages', {
    floor: {
      'append to a text node and lay out': () => {
        if (text.length >= LONGEST) text.data = ''
        text.appendData(PIECE)
        return document.body.offsetHeight
      },
    },
    ours: {
      'core/events, cache and page': () => {
        const [last] = cache.getQueryData<MessageRecord[]>(messagesKey('t'))?.slice(-1) ?? []
        if (last && last.id === 'answer' && last.contentMd.length >= LONGEST) cache.setQueryData(messagesKey('t'), said)
        const start = performance.now()
        send({ topic: 'agent.delta', runId: 'r', messageId: 'answer', part: 'text', delta: PIECE, ts: 0 })
        const height = document.body.offsetHeight // lays out
        return { height, ms: performance.now() - start }
      },
    },
  })
}

const message = (id: string, contentMd: string): MessageRecord => ({
  id,
  threadId: 't',
  role: 'user',
  contentMd,
  parts: [{ type: 'text', text: contentMd }],
  runId: null,
  createdAt: '2027-01-01T00:00:00Z',
})

function Conversation() {
  return useMessages('t').data?.map((shown) => <Message key={shown.id} message={shown} />)
}

const Message = memo(function Message({ message: { contentMd } }: { message: MessageRecord }) {
  return <p>{contentMd}</p>
})
