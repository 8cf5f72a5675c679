import type { CoreEvent } from '@orvenix/model/events'
import type { MessageRecord } from '@orvenix/model/threads'
import { notifyManager, QueryClient } from '@tanstack/react-query'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { CoreClient } from '../../apps/desktop/data/connection/client.ts'
import {
  useBoardModelRevision,
  useEnclosureSourceRevision,
  usePcbCheckRevision,
  usePcbPreviewRevision,
  useRootSchematicPreview,
} from '../../apps/desktop/data/inspections/inspections.ts'
import { CoreProvider } from '../../apps/desktop/data/connection/provider.tsx'
import { messagesKey, threadKey } from '../../apps/desktop/data/connection/query-keys.ts'
import { ThreadView } from '../../apps/desktop/ui/chat/embed/thread-view.tsx'
import '../../apps/desktop/ui/kit/styles/app.css'
import { useUiStore } from '../../apps/desktop/ui/state/ui-store.ts'
import { compare, type Contenders, type Peers } from '../compare.ts'

const PIECE = 'then '
/** How far the answer grows before it starts again. */
const GROWTH = 400

const CHAPTER = `## Power stage

The **buck converter** (U3) runs at 2.1 MHz, so the inductor L1 can stay at 2.2 µH. Keep the loop of \`C12\`, U3 and L1 short; see [the data sheet](https://example.com/sheet.pdf).

1. Move C12 next to pin 4 of U3.
2. Pour copper on *B.Cu* below the stage, with at least six vias.

| Part | Value | Net |
|---|---|---|
| C12 | 10 µF | +3V3 |

\`\`\`
VIN -> U3 -> L1 -> +3V3
\`\`\`

`

/** A piece of an agent's answer arrives in a long conversation. A long conversation opens. */
export default async function answer(peers: Peers) {
  // Else the screen would follow in a task of its own, which can't be measured together with the event.
  notifyManager.setScheduler((callback) => callback())
  notifyManager.setBatchNotifyFunction((callback) => flushSync(callback))

  for (const length of [4000, 48_000]) {
    const said = conversation(500)
    const written = CHAPTER.repeat(length / CHAPTER.length + 1).slice(0, length) + '\n\nNow '
    const texts = [...said.map(({ contentMd }) => contentMd), written]
    const growing = growingText(texts)
    const page = await openChat(said, written)
    await compare(`A piece of an answer arrives: 500 messages, ${length} characters so far`, {
      floor: { 'append to the last text node and lay out': betweenFrames(growing) },
      ours: { 'ui/chat, from the event on': betweenFrames(page.grow) },
      peers: inPeers(peers['conversation']?.(texts, PIECE, GROWTH, box)),
    })
    document.body.replaceChildren()
  }

  const said = conversation(1500)
  await compare('A chat of 1500 messages opens', {
    floor: { 'the same texts without any form': () => void growingText(said.map(({ contentMd }) => contentMd)) },
    ours: {
      'ui/chat': async () => {
        const page = await openChat(said)
        page.close()
        return page
      },
    },
  })
}

/** Pieces arrive one by one, and the page is painted in between: that makes the next one dearer, but isn't its cost. */
const betweenFrames = (work: () => unknown) => async () => {
  const pieces = 20
  let ms = 0
  for (let piece = 0; piece < pieces; piece++) {
    const start = performance.now()
    await work()
    ms += performance.now() - start
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  }
  return { ms: ms / pieces }
}

const inPeers = (peers: Contenders = {}): Contenders =>
  Object.fromEntries(Object.entries(peers).map(([name, work]) => [name, betweenFrames(work)]))

function box(): HTMLElement {
  const element = document.body.appendChild(document.createElement('div'))
  element.style.cssText =
    'position: absolute; width: 420px; height: 700px; display: flex; flex-direction: column; contain: strict'
  return element
}

/** Questions and answers by turns. */
const conversation = (count: number): MessageRecord[] =>
  Array.from({ length: count }, (_, index) =>
    index % 2
      ? message(`m${index}`, 'assistant', CHAPTER.slice(0, 200 + (index % 300)), `run ${index}`)
      : message(`m${index}`, 'user', 'Route the power nets first, and keep them short. '.repeat(1 + (index % 5)), null),
  )

const message = (id: string, role: 'user' | 'assistant', contentMd: string, runId: string | null): MessageRecord => ({
  id,
  threadId: 't',
  role,
  contentMd,
  parts: [{ type: 'text', text: contentMd }],
  runId,
  createdAt: '2027-01-01T00:00:00.000Z',
})

/** The paragraphs as they are, the last of which grows with each call. */
function growingText(texts: string[]) {
  const list = box()
  list.style.display = 'block'
  list.style.overflow = 'auto'
  let last = new Text()
  for (const text of texts.flatMap((text) => text.split('\n\n'))) {
    const paragraph = list.appendChild(document.createElement('div'))
    paragraph.style.whiteSpace = 'pre-wrap'
    last = paragraph.appendChild(new Text(text))
  }
  const { length } = last
  list.scrollTop = list.scrollHeight
  return () => {
    if (last.length > length + GROWTH) last.data = last.data.slice(0, length)
    last.appendData(PIECE)
    return list.scrollHeight
  }
}

/** What a page asks of a board beside its chat. */
function BoardStates() {
  const states = [
    usePcbPreviewRevision('p'),
    useBoardModelRevision('p'),
    usePcbCheckRevision('p'),
    useEnclosureSourceRevision('p'),
    useRootSchematicPreview('p'),
  ]
  return states.map(({ status }) => status).join(' ')
}

async function openChat(said: MessageRecord[], written?: string) {
  const cache = new QueryClient({ defaultOptions: { queries: { staleTime: Infinity } } })
  const key = messagesKey('t')
  const answered = written === undefined ? said : [...said, message('answer', 'assistant', written, 'r')]
  cache.setQueryData(key, answered)
  cache.setQueryData(threadKey('t'), {
    id: 't',
    projectId: null,
    title: 'Power',
    agentId: 'claude',
    parentThreadId: null,
  })
  useUiStore.setState({ activeThreadId: 't' })
  let send = (_event: CoreEvent) => {}
  const client = new CoreClient({ baseUrl: 'http://localhost', token: '', fetch: () => new Promise(() => {}) })
  const subscribe = (_topics: unknown, onEvent: typeof send) => {
    send = onEvent
    return { close() {} }
  }
  const root = createRoot(box())
  const start = performance.now()
  flushSync(() =>
    root.render(
      <CoreProvider client={client} queryClient={cache} subscribe={subscribe}>
        <ThreadView />
        <BoardStates />
      </CoreProvider>,
    ),
  )
  const list = () => document.querySelector('[aria-label=Conversation]')
  while (!list()) await new Promise((resolve) => setTimeout(resolve))
  const height = list()!.scrollHeight
  const ms = performance.now() - start
  if (written !== undefined) {
    send({ topic: 'agent.started', runId: 'r', threadId: 't', agentId: 'claude', ts: Date.parse('2027-01-01') })
    await new Promise((resolve) => setTimeout(resolve, 100)) // the rows near those on show follow
  }
  return {
    ms,
    height,
    close: () => root.unmount(),
    grow: () => {
      const grown = cache.getQueryData<MessageRecord[]>(key)?.at(-1)
      if (grown && written !== undefined && grown.contentMd.length > written.length + GROWTH)
        cache.setQueryData(key, answered)
      send({ topic: 'agent.delta', runId: 'r', messageId: 'answer', part: 'text', delta: PIECE, ts: 0 })
      return list()!.scrollHeight // lays out
    },
  }
}
