/*
 * Runs the provider and its hooks in a browser and checks that a chat stays right when the
 * connection breaks, the core service restarts or the page joins late. `counting` has the agent
 * write a long answer in small steps, and `openChat` records the texts that the cache has held.
 * Where these are compared with the saved answer, each must be a beginning of it, which a gap or a
 * repetition would prevent. One test replaces the stream and the answers of the service to fix
 * their order.
 */
import type { MessageRecord } from '@orvenix/model/threads'
import { useQueryClient } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { expect, vi } from 'vitest'
import { commands } from 'vitest/browser'
import { render, renderHook } from 'vitest-browser-react'
import { test } from '../../../../tests/page-running-core.ts'
import { CoreClient } from './client.ts'
import { CoreProvider, useCore } from './provider.tsx'
import { messagesKey } from './query-keys.ts'
import { useRunsStore } from './runs-store.ts'
import { useMessages } from '../accessors/threads.ts'

/** A page that shows a chat, and everything that it has shown of the latest answer. */
async function openChat(client: CoreClient, threadId: string) {
  const shown: string[] = []
  const { result, unmount } = await renderHook(
    () => ({
      stream: useCore().sseStatus,
      cache: useQueryClient(),
      messages: useMessages(threadId).data,
      isLive: useRunsStore((runs) => threadId in runs.runsByThread),
    }),
    { wrapper: ({ children }: { children: ReactNode }) => <CoreProvider client={client}>{children}</CoreProvider> },
  )
  const { cache } = result.current
  // Listens to the cache and not to renders, which may skip texts that follow each other quickly.
  cache.getQueryCache().subscribe(() => {
    const text = cache
      .getQueryData<MessageRecord[]>(messagesKey(threadId))
      ?.findLast(({ role }) => role === 'assistant')?.contentMd
    if (text && text !== shown.at(-1)) shown.push(text)
  })
  return { page: result, shown, close: unmount }
}

/**
 * `counting(3, 30)` asks for the steps `0 `, `1 ` and `2 `, each with a wait of 30.
 */
const counting = (count: number, wait: number) =>
  `rehearse ${JSON.stringify(Array.from({ length: count }, (_, index) => ({ say: `${index} `, wait })))}`

test('an answer is followed without a gap across a break, and ends as it is saved', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createThread({ agentId: 'claude' })
  const { page, shown } = await openChat(client, id)
  await vi.waitFor(() => expect(page.current).toMatchObject({ stream: 'open', messages: [] }))
  await client.sendMessage(id, { content: counting(60, 30) })
  // `9 ` first comes with the tenth step, so the answer is under way but need not be near its 60
  // steps.
  await vi.waitFor(() => expect(shown.at(-1)).toContain('9 '))
  await commands.cutConnections(core.url)
  // Without this wait the next one could be met by a stream whose break hasn't been noticed yet.
  await vi.waitFor(() => expect(page.current.stream).toBe('reconnecting'))
  await vi.waitFor(() => expect(page.current).toMatchObject({ stream: 'open', isLive: false }))
  const saved = await client.listMessages(id)
  await vi.waitFor(() => expect(page.current.messages).toEqual(saved))
  expect(shown.filter((text) => !saved[1]?.contentMd.startsWith(text))).toEqual([])
})

test('a run that the core service took with it no longer shows as live', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createThread({ agentId: 'claude' })
  const { page, shown } = await openChat(client, id)
  await vi.waitFor(() => expect(page.current).toMatchObject({ stream: 'open', messages: [] }))
  // A thousand steps are far from done when the tenth has arrived, so the restart falls into the
  // run.
  await client.sendMessage(id, { content: counting(1000, 30) })
  await vi.waitFor(() => expect(shown.at(-1)).toContain('9 '))
  await commands.restartCore(core.url)
  await vi.waitFor(() => expect(page.current).toMatchObject({ stream: 'open', isLive: false }))
  const saved = await client.listMessages(id)
  await vi.waitFor(() => expect(page.current.messages).toEqual(saved))
})

test('a run that ends while the page asks for the live ones has ended', async ({ core }) => {
  const run = { runId: 'r', threadId: 't', agentId: 'claude', startedAt: '2027-01-01T00:00:00Z' }
  // The first answer still names the run, the second no longer does. The page has to ask twice and
  // end up without it.
  const answers = [[run], []]
  const client = new CoreClient({
    baseUrl: core.url,
    token: core.token,
    fetch: async () => Response.json(answers.shift()),
  })
  // Reports an open stream and never sends an event, so no `agent.done` can take the run away.
  const subscribe = (_topics: unknown, _onEvent: unknown, onStatus: (status: 'open') => void) => {
    onStatus('open')
    return { close() {} }
  }
  await render(<CoreProvider client={client} subscribe={subscribe} />)
  await vi.waitFor(() => expect(answers).toEqual([]))
  await vi.waitFor(() => expect(useRunsStore.getState().runsByThread).toEqual({}))
})

test('a page that joins a run halfway shows every answer whole', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createThread({ agentId: 'claude' })
  await client.sendMessage(id, { content: counting(5000, 5) })
  const visits: string[][] = []
  for (let visit = 0; visit < 5; visit++) {
    useRunsStore.setState({ runsByThread: {}, threadByRun: {} }) // as in a page that has just been opened
    const { shown, close } = await openChat(client, id)
    await vi.waitFor(() => expect(shown.length).toBeGreaterThan(20))
    await close()
    visits.push(shown)
  }
  // Ends the run early, so that there is a final answer to compare the visits with.
  await client.abort(id)
  const [, answer] = await client.listMessages(id)
  expect(visits.flat().filter((text) => !answer?.contentMd.startsWith(text))).toEqual([])
})
