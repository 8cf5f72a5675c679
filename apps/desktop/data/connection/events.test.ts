/*
 * Checks what events do to the query cache and the runs store, in two ways. The first tests hand
 * single events to `handleCoreEvent` with a fresh cache and look at its data or count the fetches
 * that follow, some under fake timers. The later ones start a core service on a local port with a
 * scripted agent, and the events reach the same kind of cache through a `CoreClient` subscription.
 * The runs store belongs to the module and not to a connection, unlike the cache, which each test
 * gets anew.
 */
import { once } from 'node:events'
import type { CoreEvent } from '@orvenix/model/events'
import type { MessageRecord } from '@orvenix/model/threads'
import { QueryClient, QueryObserver } from '@tanstack/react-query'
import { expect, test as plainTest, vi } from 'vitest'
import type { Agent, Turn } from '../../../core/src/agent/turn.ts'
import { createApp, listen } from '../../../core/src/server.ts'
import { testWith } from '../../../../tests/served-routes.ts'
import { openEventSource } from '../../../../tests/event-source.ts'
import { CoreClient } from './client.ts'
import { EVENT_TOPICS } from './event-bridge.ts'
import { handleCoreEvent } from './events.ts'
import { ProjectChanges } from './project-changes.ts'
import { messagesKey, projectDataKey, projectKey, projectTextKey, settingsKey } from './query-keys.ts'
import { useRunsStore } from './runs-store.ts'

const BASE_URL = 'http://core'

/**
 * Goes through the union member by member: `Omit` on the whole of it would keep only the
 * properties that all events share, and `runId` or `paths` would be lost.
 */
type WithoutTime<Event> = Event extends unknown ? Omit<Event, 'ts'> : never

/** A cache that follows events. `says` applies one, `shows` counts the fetches of an answer that is on screen. */
function connection() {
  const cache = new QueryClient()
  const projectChanges = new ProjectChanges(cache)
  const ts = Date.now()
  const context = { cache, baseUrl: BASE_URL, projectChanges }
  return {
    cache,
    context,
    says: (event: WithoutTime<CoreEvent>) => handleCoreEvent({ ts, ...event } as CoreEvent, context),
    shows: (queryKey: readonly unknown[], queryFn: () => unknown = () => null) => {
      const fetch = vi.fn<() => unknown>(queryFn)
      // The infinite `staleTime` keeps an answer that is in the cache from being fetched on
      // mounting, unless it has been marked as invalid. The subscription stays, so the query
      // counts as on screen and a refresh fetches it.
      new QueryObserver(cache, { queryKey, queryFn: fetch, staleTime: Infinity }).subscribe(() => {})
      return fetch
    },
    messages: (threadId = 't') => cache.getQueryData<MessageRecord[]>(messagesKey(threadId)),
  }
}

const started = { topic: 'agent.started', runId: 'r', threadId: 't', agentId: 'claude' } as const
const delta = (text: string, part: 'text' | 'thinking' = 'text') =>
  ({ topic: 'agent.delta', runId: 'r', messageId: 'm', part, delta: text }) as const

plainTest('text grows its own part, and one piece of it changes one message', () => {
  const { cache, says, messages } = connection()
  const said = Array.from({ length: 500 }, (_, index) => ({ id: `m${index}`, threadId: 't', parts: [], runId: null }))
  cache.setQueryData(messagesKey('t'), said)
  says(started)
  for (const event of [delta('A'), delta('B'), delta('Hm', 'thinking')]) says(event)
  const before = messages()
  says(delta('C'))
  const after = messages()
  // B joins the part of A, but C comes after a thought and opens a new part, while `contentMd`
  // takes the three letters and not the thought.
  expect(after?.at(-1)).toMatchObject({
    role: 'assistant',
    contentMd: 'ABC',
    parts: [
      { type: 'text', text: 'AB' },
      { type: 'thinking', text: 'Hm' },
      { type: 'text', text: 'C' },
    ],
  })
  // Compared by identity: the other 500 must be the same objects as before, or whatever compares
  // messages by reference would take them for changed.
  expect(after?.filter((message, index) => message !== before?.[index])).toHaveLength(1)
})

plainTest('a part of a run that the page has not seen start waits for the next fetch', () => {
  const { says, messages } = connection()
  says({ ...delta('Lost'), runId: 'unknown' })
  expect(messages()).toBeUndefined()
})

plainTest('a chat that has to be read again is, also when its agent has written on meanwhile', () => {
  const { cache, says, shows } = connection()
  cache.setQueryData(messagesKey('t'), [])
  says(started)
  says({ topic: 'thread.updated', threadId: 't' }) // another window has sent a message
  says(delta('Yes'))
  // Writing data into a query normally clears its invalid mark. The delta must leave it in place,
  // or the infinite `staleTime` would let this mount go by without a fetch.
  expect(shows(messagesKey('t'))).toHaveBeenCalledOnce()
})

plainTest('a question that belongs to no known message is fetched, and its answer shows at once', () => {
  const { cache, says, shows, messages } = connection()
  const fetch = shows(messagesKey('t'), () => [])
  // Drops the fetch that mounting has caused, so that only the one for the question counts.
  fetch.mockClear()
  cache.setQueryData(messagesKey('t'), [])
  const request = { runId: 'r', threadId: 't', requestId: 'q' }
  says({ topic: 'agent.input_requested', ...request, question: 'Which one?' })
  expect(fetch).toHaveBeenCalledOnce()

  const part = { type: 'question', requestId: 'q', question: 'Which one?', answer: null }
  cache.setQueryData(messagesKey('t'), [{ id: 'm', runId: 'r', role: 'assistant', parts: [part] }])
  says({ topic: 'agent.input_resolved', ...request, answer: 'U1' })
  expect(messages()).toMatchObject([{ parts: [{ ...part, answer: 'U1' }] }])
})

plainTest('a thread takes its new name everywhere, and leaves every list when it is deleted', () => {
  const { cache, says } = connection()
  const thread = { id: 't', title: 'New chat' }
  const keys = [
    ['threads', '', ''],
    ['threads', 'chat', 'p'],
    ['threads', 'one', 't'],
    ['thread', 't'],
  ]
  for (const key of keys) cache.setQueryData(key, key[1] === 'one' || key[0] === 'thread' ? thread : [thread])
  const cached = () => keys.map((key) => cache.getQueryData(key))
  says({ topic: 'thread.updated', threadId: 't', title: 'Timer' })
  const renamed = { id: 't', title: 'Timer' }
  expect(cached()).toEqual([[renamed], [renamed], renamed, renamed])
  says({ topic: 'thread.deleted', threadId: 't' })
  // Deleting empties the lists and resets the thread's own query, which then has no data. The
  // answer under `one` stays as it was.
  expect(cached()).toEqual([[], [], renamed, undefined])
})

plainTest('200 changes of a project in a row cost one round of refreshes', async () => {
  vi.useFakeTimers()
  const { says, shows } = connection()
  const project = shows(projectKey('p'))
  const file = shows(projectTextKey('p', 'notes/7.md'))
  const parts = shows(projectDataKey('project-bom', 'p'))
  const drawing = shows(['live-preview', 'p', BASE_URL, '.', 'root', '', 'pcb', 'r1'])
  const otherDrawing = shows(['live-preview', 'p', BASE_URL, 'boards/b', 'root', '', 'pcb', 'r1'])
  const otherProject = shows(projectKey('other'))
  const all = [project, file, parts, drawing, otherDrawing, otherProject]
  await vi.runAllTimersAsync()
  for (const fetch of all) fetch.mockClear()
  for (let index = 0; index < 200; index++) {
    says({ topic: 'project.changed', projectId: 'p', paths: [`notes/${index}.md`, 'renders/pcb.svg.revision.json'] })
  }
  await vi.runAllTimersAsync()
  // One each for the project, the changed `notes/7.md` and the drawing of the board in `.`, whose
  // revision file is among the paths. The parts list, the board in `boards/b` and the other
  // project have no path that concerns them.
  expect(all.map((fetch) => fetch.mock.calls.length)).toEqual([1, 1, 0, 1, 0, 0])
})

plainTest('a new drawing of one board has nothing fetched again of the others', async () => {
  vi.useFakeTimers()
  const { says, shows } = connection()
  const ofBoard = (folder: string) => [
    shows(projectTextKey('p', `${folder}/renders/pcb.svg`)),
    shows(projectDataKey('pcb-preview-revision', 'p', folder, 'hash')),
  ]
  const fetches = [
    ...ofBoard('boards/a'),
    ...ofBoard('boards/b'),
    shows(projectDataKey('assembly-check-summaries', 'p')),
  ]
  const fetched = async (...paths: string[]) => {
    await vi.runAllTimersAsync()
    for (const fetch of fetches) fetch.mockClear()
    says({ topic: 'project.changed', projectId: 'p', paths })
    await vi.runAllTimersAsync()
    return fetches.map((fetch) => fetch.mock.calls.length)
  }
  expect(await fetched('boards/a/renders/pcb.svg', 'boards/a/renders/pcb.svg.revision.json')).toEqual([1, 1, 0, 0, 0])
  expect(await fetched('boards/a/reports/drc.json')).toEqual([0, 0, 0, 0, 1])
  expect(await fetched('boards/a/notes.md')).toEqual([0, 0, 0, 0, 1])
  // A saved board reaches further than a picture: to the revisions of both boards and the
  // summaries, but to neither picture.
  expect(await fetched('boards/a/board.kicad_pcb')).toEqual([0, 1, 0, 1, 1])
})

plainTest('pictures of many boards, made in a row, are looked at ever more seldom; a saved board at once', async () => {
  vi.useFakeTimers()
  const { says, shows } = connection()
  const project = shows(projectKey('p'))
  await vi.runAllTimersAsync()
  project.mockClear()
  const change = async (path: string, wait: number) => {
    says({ topic: 'project.changed', projectId: 'p', paths: [path] })
    await vi.advanceTimersByTimeAsync(wait)
  }
  await change('boards/a/renders/pcb.svg', 60)
  expect(project).toHaveBeenCalledTimes(1)
  // 100 pictures at 200 ms take 20 s. Fewer than 20 fetches means that they come more than a
  // second apart on average.
  for (let index = 0; index < 100; index++) await change(`boards/${index}/renders/pcb.svg`, 200)
  expect(project.mock.calls.length).toBeLessThan(20)
  const before = project.mock.calls.length
  // 60 ms are enough here, although the pictures before have stretched the wait.
  await change('boards/a/board.kicad_pcb', 60)
  expect(project).toHaveBeenCalledTimes(before + 1)
  await change('boards/a/renders/pcb.svg', 60)
  expect(project).toHaveBeenCalledTimes(before + 2)
})

plainTest('a change lets a fetch end that it has overtaken, and repeats it once', async () => {
  vi.useFakeTimers()
  const { says, shows } = connection()
  let answered = 0
  const file = shows(projectTextKey('p', 'a.txt'), async () => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return `state ${++answered}`
  })
  for (let index = 0; index < 9; index++) {
    says({ topic: 'project.changed', projectId: 'p', paths: ['a.txt'] })
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(100)
  // The first fetch takes 1000 ms and all nine changes fall into it. Now it has answered, and
  // exactly one more has begun for them together.
  expect([answered, file.mock.calls.length]).toEqual([1, 2])
  await vi.runAllTimersAsync()
  expect([answered, file.mock.calls.length]).toEqual([2, 2])
})

// With a core service that runs for real

const agent: Agent = {
  info: { id: 'claude', displayName: 'Script', installed: true, installHint: '', models: [], supportsSupervised: true },
  // Looks `answer` up on each call, so a test can set its script after the core service has got
  // the agent.
  run: (turn) => answer(turn),
}
let answer: (turn: Turn) => Promise<void>
const test = testWith({ agents: [agent] }).extend<{ page: Page }>({
  page: async ({ app }, provide) => {
    const { server, port } = await listen(createApp(app.core), 0)
    const options = { baseUrl: `http://127.0.0.1:${port}`, token: app.core.token, eventSourceFactory: openEventSource }
    const client = new CoreClient(options)
    const connected = connection()
    const status = vi.fn<(status: string) => void>()
    const stream = client.subscribe(EVENT_TOPICS, (event) => handleCoreEvent(event, connected.context), status)
    // Without this wait the first events of a test could be sent before the stream is open.
    await vi.waitFor(() => expect(status).toHaveBeenLastCalledWith('open', 0))
    await provide({ ...connected, client, cutConnections: () => server.closeAllConnections() })
    stream.close()
    server.close()
    // `close` alone waits for connections that are still open, and the event below might then not
    // come.
    server.closeAllConnections()
    await once(server, 'close')
  },
})

interface Page extends ReturnType<typeof connection> {
  client: CoreClient
  cutConnections: () => void
}

test('what an agent does appears in the conversation as it is saved, also across a break', async ({ page }) => {
  vi.spyOn(Math, 'random').mockReturnValue(1) // the shortest wait before reconnecting
  const { client, messages } = page
  const { id } = await client.createThread({ agentId: 'claude' })
  answer = async ({ say, think, show, ask }) => {
    think('A board.')
    say('The board ')
    show('pcb_inspect', { limit: 1 })({ parts: 20 })
    // Thought, text, tool use and tool result make four parts. The break comes only when all have
    // arrived, so what the agent says next has to be made up for after it.
    await vi.waitFor(() => expect(messages(id)?.[0]?.parts).toHaveLength(4))
    page.cutConnections()
    say('has 20 parts')
    say(`, and you chose ${await ask('Which one?', ['U1', 'U2'])}.`)
  }
  await client.sendMessage(id, { content: 'Hello' })
  const question = await vi.waitFor(() => {
    const part = messages(id)?.[0]?.parts.find(({ type }) => type === 'question')
    if (part?.type !== 'question') throw new Error('The agent has not asked yet.')
    return part
  })
  await client.answerQuestion(id, question.requestId, 'U1')
  await vi.waitFor(() => expect(useRunsStore.getState().runsByThread[id]).toBeUndefined())

  // The saved chat begins with the user's message, the cache with the answer, since nothing here
  // has fetched the chat into it. `createdAt` is taken over because the two times may differ.
  const [, saved] = await client.listMessages(id)
  const [streamed] = messages(id) ?? []
  expect(streamed).toEqual({ ...saved, createdAt: streamed?.createdAt })
  expect(saved?.contentMd).toBe('The board has 20 parts, and you chose U1.')
})

test('of a chat only the latest run and what follows it is sent again, and all of it is there', async ({ page }) => {
  const { client } = page
  const { id } = await client.createThread({ agentId: 'claude' })
  const sent = vi.spyOn(client, 'request')
  const seen: unknown[] = []
  for (const question of ['One?', 'Two?', 'Three?']) {
    answer = async ({ say }) => {
      say('The answer ')
      await client.listMessages(id) // while it is still growing
      say(`to ${question}`)
    }
    await client.sendMessage(id, { content: question })
    await vi.waitFor(async () => expect(await client.liveRuns()).toEqual([]))
    // From here on the first recorded request is that of the next `listMessages`.
    sent.mockClear()
    const messages = await client.listMessages(id)
    expect(messages.map(({ contentMd }) => contentMd).slice(-2)).toEqual([question, `The answer to ${question}`])
    // A new client has kept nothing from before and reads the whole chat, which must equal what
    // the old one has put together.
    expect(messages).toEqual(await new CoreClient(client).listMessages(id))
    seen.push(((await sent.mock.results[0]!.value) as unknown[]).length)
  }
  // Each time two messages came over the line, the question and its answer, though the chat grew
  // to six.
  expect(seen).toEqual([2, 2, 2])
})

test('what two windows set at the same time holds, and a third shows it', async ({
  page: { client, cache, shows },
}) => {
  shows(settingsKey, () => client.getSettings())
  // The first answer has to be there, so that the values below can only come from a fetch that
  // `settings.changed` has caused.
  await vi.waitFor(() => expect(cache.getQueryData(settingsKey)).toBeDefined())
  // Both change the same two groups, each a different member: a write that replaced a whole group
  // would wipe out the other's.
  await Promise.all([
    client.patchSettings({ agents: { codex: { model: 'fast' } }, voice: { language: 'de' } }),
    client.patchSettings({ agents: { codex: { effort: 'high' } }, voice: { pushToTalkMode: 'toggle' } }),
  ])
  const both = {
    agents: { codex: { model: 'fast', effort: 'high' } },
    voice: { language: 'de', pushToTalkMode: 'toggle' },
  }
  await vi.waitFor(() => expect(cache.getQueryData(settingsKey)).toMatchObject(both))
})
