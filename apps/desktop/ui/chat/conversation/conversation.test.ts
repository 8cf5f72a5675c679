/*
 * Checks the functions that turn stored messages into what a conversation shows: the split of a
 * finished run into steps and answer, the removal of repeated notices, the rows, and the groups of
 * tool calls. Each test builds its messages in memory, calls the function and compares the result,
 * without a page or a core service. Identity counts as well as content in places, since a message
 * or row that has not changed must be recognised as the same.
 */
import { SHARED_SETTINGS_NOTICE } from '@orvenix/common/agent-notices'
import type { MessageRecord, RunRecord } from '@orvenix/model/threads'
import { describe, expect, test } from 'vitest'
import { call, message, result, said } from '../../../../../tests/messages.ts'
import { deduplicateChatNotices } from './chat-notices.ts'
import { splitCompletedActivity } from './completed-activity.ts'
import { conversationRows, isSameRow } from './conversation-rows.ts'
import { messageSections } from '../tools/message-sections.ts'

/**
 * An answer may be null, and then its text is undefined.
 */
const texts = (messages: readonly (MessageRecord | null)[]) => messages.map((one) => one?.contentMd)

describe('what a finished run has written', () => {
  const step = call('1', 'route_run')
  const image = { type: 'image', path: 'renders/top.png', mime: 'image/png' } as const
  // In an interrupted run this text still becomes the answer, whereas an unfinished `And then`
  // stays in the history.
  const failure = 'Selected model is at capacity.'
  // Each case gives a name, the messages, whether the run was interrupted, and the outcome. In the
  // first one the last call splits the second message: `First.` and the call stay in the history,
  // and all that follows the call is the answer.
  test.each<[string, MessageRecord[], boolean, { history: unknown[]; answer: unknown }]>([
    [
      'ends with its answer',
      [message(['Look.']), message(['First.', step, 'Done.', image, 'Bye.'])],
      false,
      { history: [['Look.'], ['First.', 'route_run']], answer: ['Done.', 'renders/top.png', 'Bye.'] },
    ],
    ['ends with a tool', [message(['First.', step])], false, { history: [['First.', 'route_run']], answer: null }],
    ['was interrupted', [message([step, 'And then'])], true, { history: [['route_run', 'And then']], answer: null }],
    ['was interrupted by a failure', [message([step, failure])], true, { history: [['route_run']], answer: [failure] }],
    ['has no parts', [message([], { contentMd: 'Done.' })], false, { history: [], answer: [] }],
    ['says nothing', [message([], { contentMd: ' ' })], false, { history: [[]], answer: null }],
  ])('%s', (_case, messages, interrupted, expected) => {
    // Shortens each part to its text, its tool name or its path, so that the expected values stay
    // readable.
    const names = (one: MessageRecord) =>
      one.parts.map((part) => ('text' in part ? part.text : 'name' in part ? part.name : 'path' in part && part.path))
    const { history, answer } = splitCompletedActivity(messages, interrupted)
    // `answer &&` keeps null, which means no answer, apart from an empty list, which means an
    // answer that has only contentMd and no parts.
    expect({ history: history.map(names), answer: answer && names(answer) }).toEqual(expected)
  })

  test('its text goes with its answer', () => {
    const { history, answer } = splitCompletedActivity([message(['First.', step, 'Done.', image, 'Bye.'])])
    // The history's contentMd is empty although its parts still hold `First.`. The answer's is
    // joined from its text parts with a blank line between them, and the image adds nothing.
    expect(texts([...history, answer])).toEqual(['', 'Done.\n\nBye.'])
  })
})

describe('a notice that every run repeats', () => {
  const notice = `⚠ ${SHARED_SETTINGS_NOTICE} See the log.`
  test('is told once in a thread', () => {
    // The notice stands twice in one message, once followed by Windows line ends. The first is
    // kept, the second goes, and the line ends become plain ones.
    const twice = message(`${notice}\r\n\r\nOne.\n\n${notice}`)
    const plain = message('Two.\n\nLines.')
    const again = message(`${notice}\n\nThree.`)
    // Another thread tells the notice anew.
    const elsewhere = message(notice, { threadId: 'other' })
    // What the user has written is left as it is, even if it repeats the notice.
    const quoted = said(notice)
    const shown = deduplicateChatNotices([twice, plain, again, elsewhere, quoted])
    expect(texts(shown)).toEqual([`${notice}\n\nOne.`, plain.contentMd, 'Three.', notice, notice])
    // The parts are shortened along with contentMd, so the two don't contradict each other.
    expect(shown[2]?.parts).toEqual([{ type: 'text', text: 'Three.' }])
  })

  test('doesn’t make the same message a new one each time', () => {
    const messages = [message(notice), message(`${notice}\n\nThree.`)]
    const [first, second] = deduplicateChatNotices(messages)
    expect(first).toBe(messages[0])
    // The array is new but the messages in it are not, and the shortened message is the very same
    // object as before. A fresh one on each call would look like a change to whoever compares by
    // identity.
    expect(deduplicateChatNotices([...messages])[1]).toBe(second)
  })
})

describe('the rows of a conversation', () => {
  // A completed run of one minute, from 10:00 to 10:01, unless a test says otherwise.
  const run = (id: string, more: Partial<RunRecord> = {}): RunRecord => ({
    id,
    threadId: 't',
    agentId: 'codex',
    agentSessionId: null,
    status: 'completed',
    startedAt: '2027-01-01T10:00:00.000Z',
    endedAt: '2027-01-01T10:01:00.000Z',
    exitCode: 0,
    ...more,
  })

  test('gather finished runs, and leave live ones as they grow', () => {
    const [ask, one, two, more, next, live] = [
      said('Route it.'),
      message('One.', { runId: 'a' }),
      message('Two.', { runId: 'a' }),
      message('Other run.', { runId: 'b' }),
      said('Go on.', { createdAt: '2027-01-03T10:00:00.000Z' }),
      message('Now', { runId: 'live', createdAt: '2027-01-03T10:00:00.000Z' }),
    ]
    // Run b has a record that says it is running, though the thread reports no run. Its row counts
    // as finished but carries no run.
    const thread = { runs: [run('a'), run('b', { status: 'running' })], run: null, running: false }
    const messages = [ask, one, two, more, next, live] as MessageRecord[]
    // The third argument names the live run. Its row takes the agent from here, as the thread has
    // no record of that run.
    const rows = conversationRows(messages, thread, { runId: 'live', agentId: 'claude' })
    expect(rows).toMatchObject([
      { messages: [ask], startsDay: true, isFinishedRun: false },
      { messages: [one, two], isFinishedRun: true, run: { id: 'a' }, agentId: 'codex' },
      { messages: [more], isFinishedRun: true, run: null },
      { messages: [next], startsDay: true },
      {
        messages: [live],
        streaming: true,
        startsLiveRun: true,
        agentId: 'claude',
        hasLatestReply: true,
        prompt: next,
      },
    ])

    // Only the live message is copied, as if it had grown. All rows are built anew, yet just the
    // last may count as different.
    const grown = conversationRows([...messages.slice(0, -1), { ...live! }], thread, {
      runId: 'live',
      agentId: 'claude',
    })
    expect(grown.map((row, index) => isSameRow(row, rows[index]!))).toEqual([true, true, true, true, false])
  })

  test('don’t fold a run that the core service still reports', () => {
    const messages = [message('Now', { runId: 'a' })]
    // The thread itself reports the run, but no live run is passed. So the row is neither finished
    // nor streaming.
    const running = { runs: [], run: run('a', { status: 'running' }), running: true }
    expect(conversationRows(messages, running)).toMatchObject([{ isFinishedRun: false, streaming: false }])
  })

  test('show a run that failed without a word after its prompt', () => {
    // Written at 10:05, after the silent run has ended, so the row of that run belongs between the
    // two prompts.
    const later = said('Hello?', { createdAt: '2027-01-01T10:05:00.000Z' })
    const silent = run('silent', { status: 'failed' })
    const rows = conversationRows([said('Route it.'), later], { runs: [silent], run: silent, running: false })
    expect(rows.map((row) => row.run?.id)).toEqual([undefined, 'silent', undefined])
  })
})

// A result between two calls doesn't part them, but text does. `at` is the index of a group's
// first part, so results that are added at the end can't shift it.
test('calls in a row are one group, whose place stays when results follow', () => {
  const [a, b, c] = [call('a', 'bash'), call('b', 'bash'), call('c', 'bash')]
  const stray = result('x', 'lost')
  const parts = [a, result('a', 1), b, 'Text', c, stray].map((part) =>
    typeof part === 'string' ? { type: 'text' as const, text: part } : part,
  )
  // The second result of a replaces the first. A result whose call is nowhere to be found stays a
  // part of its own, here at 5.
  expect(messageSections([...parts, result('a', 2)])).toEqual([
    {
      at: 0,
      calls: [
        { use: a, result: result('a', 2) },
        { use: b, result: undefined },
      ],
    },
    { at: 3, part: { type: 'text', text: 'Text' } },
    { at: 4, calls: [{ use: c, result: undefined }] },
    { at: 5, part: stray },
  ])
})
