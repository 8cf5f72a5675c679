/*
 * Tests how chats run an agent, from the posted message to the stored answer, through the routes
 * of a served app. The agent is a script: the text of a message picks the function that plays the
 * program, so a test steers the run by what it sends. Most tests make a thread, send, wait until
 * no run is live and then read the messages back. `patient`, `saving` and `unheard` are shared by
 * the scripts, the tool and the tests, which hold a run at a chosen point with them. A test that
 * replaces `saving` has to resolve it, or later saves would hang.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { AgentInfo } from '@orvenix/model/agents'
import { MessageRecord, ThreadRecord } from '@orvenix/model/threads'
import { expect, vi } from 'vitest'
import * as z from 'zod'
import { testWith, type TestApp } from '../../../../tests/served-routes.ts'
import type { Agent, Turn } from './turn.ts'
import { advance } from '../base/clock.ts'
import { closeCore, type Core, openCore } from '../core.ts'
import { createApp } from '../server.ts'
import { defineTool } from '../tools/tool.ts'

/**
 * The id has to be the `agentId` that `newThread` sends. The display name comes back in the error
 * of a run that ends without an answer.
 */
const info: AgentInfo = {
  id: 'claude',
  displayName: 'Script',
  installed: true,
  installHint: '',
  models: [],
  supportsSupervised: true,
}

/** Has the answers begin that are late. */
const patient: (() => void)[] = []

/** Somebody who saves at the same time: others wait for him. */
let saving = Promise.resolve()

/** A call whose agent has gone. */
let unheard: Promise<unknown>

/** Does what the message says, as if a program answered. */
const script: Record<string, (turn: Turn) => Promise<void> | void> = {
  // Three pieces, but two parts in the stored answer: the two texts in a row grow together into
  // "Hello, there".
  async hello({ think, say }) {
    think('A greeting.')
    say('Hello')
    say(', there')
  },
  // A call that is refused doesn't throw. It comes back as an error with a text, which becomes the
  // answer, so a test can read the refusal there.
  async save({ call, say }) {
    const result = await call('save', { text: 'x' })
    say(result.isError ? (result.text ?? '') : 'Saved.')
  },
  'save, but go'({ call }) {
    // The call isn't awaited, so the run ends while it is still open. The promise is kept for the
    // test, which expects it to reject.
    unheard = call('save', { text: 'x' })
  },
  async ask({ ask, say }) {
    say(`You chose ${await ask('Which one?', ['A', 'B'])}.`)
  },
  async 'ask, then save'({ ask, call }) {
    await ask('Go on?')
    await call('save', { text: 'x' })
  },
  'think between'({ say, think }) {
    // The thought in between keeps the two sentences from growing into one text.
    say('Every net is joined.')
    think('Now save it.')
    say('The board is saved.')
  },
  async late({ say }) {
    await new Promise<void>((resolve) => patient.push(resolve))
    say('At last')
  },
  // Ends early only through the signal: an abort makes the timer reject at once.
  slow: ({ signal }) => setTimeout(60_000, undefined, { signal }),
  fail({ say }) {
    say('Let me see.')
    // Something has been said already, so the error has to be added to that text instead of
    // replacing it.
    throw new Error('The model is busy.')
  },
  'say nothing'() {},
}
const agent: Agent = {
  info,
  // A text without a script does nothing, and its run fails for want of an answer. That is enough
  // for a test that only needs the user's message.
  run: async (turn) => script[turn.text]?.(turn),
}
const save = defineTool({
  name: 'save',
  toolset: 'test',
  title: 'Save a file',
  description: '',
  args: z.object({ text: z.string() }),
  answer: z.object({ saved: z.boolean() }),
  summary: ({ text }) => `Save "${text}"`,
  async run({ text }, { project }) {
    // The file is written before the wait, and the wait is inside the change. So while `saving` is
    // pending the file can be found already, and the project stays taken for whoever wants to
    // change it next.
    await project.change(async (writer) => {
      await writer.write('saved.txt', text)
      await saving
    })
    return { text: 'Done', json: { saved: true } }
  },
})
const test = testWith({ agents: [agent], tools: [save] })

async function newThread({ core, read }: TestApp, runtimeMode = 'full') {
  const project = await core.projects.create({ name: 'Timer' })
  const json = { agentId: 'claude', projectId: project.id, runtimeMode }
  const { id } = await read('/threads', { method: 'POST', json })
  // Without `queue`, a message to a chat with a live run is refused with 409.
  const send = (content: string, queue = false) =>
    read(`/threads/${id}/messages${queue ? '?queue=1' : ''}`, { method: 'POST', json: { content } })
  const messages = async () => z.array(MessageRecord).parse(await read(`/threads/${id}/messages`))
  // An empty list also fits a moment at which nothing has begun. Call it once the message has been
  // sent.
  const finished = () => vi.waitFor(async () => expect(await read('/runs/live')).toEqual([]))
  return { id, project, send, messages, finished }
}

/**
 * A message with a status, such as one that still waits, is put in parentheses: "(hello)" is
 * waiting, "hello" has had its turn.
 */
const texts = (messages: MessageRecord[]) =>
  messages.map(({ contentMd, status }) => (status ? `(${contentMd})` : contentMd))

test('an answer is stored as it was streamed, and nobody hears of its end too early', async ({ app }) => {
  const { id, send, messages, finished } = await newThread(app)
  const seen: Record<string, unknown>[] = []
  // The spy takes the place of `emit`, so nothing is passed on to listeners during this test.
  vi.spyOn(app.core.events, 'emit').mockImplementation((event) => {
    if (event.topic !== 'project.changed') seen.push(event)
    // Checked at the very moment of the event: whoever hears that a run is done must no longer
    // find it among the live ones.
    if (event.topic === 'agent.done') expect(app.core.runs.list()).toEqual([])
  })
  await send('hello')
  await finished()
  const [question, answer] = await messages()
  expect(question).toMatchObject({ role: 'user', contentMd: 'hello', runId: null })
  expect(answer).toMatchObject({
    role: 'assistant',
    contentMd: 'Hello, there',
    parts: [
      { type: 'thinking', text: 'A greeting.' },
      { type: 'text', text: 'Hello, there' },
    ],
  })
  // The end is announced after the run has left the list, so `finished` alone doesn't guarantee
  // that the event has been seen.
  await vi.waitFor(() => expect(seen.at(-1)).toMatchObject({ topic: 'agent.done', status: 'completed', threadId: id }))
  // One `agent.delta` for the thought and one for each of the two texts.
  expect(seen.map(({ topic }) => topic)).toEqual([
    'thread.updated',
    'agent.started',
    'agent.delta',
    'agent.delta',
    'agent.delta',
    'thread.updated',
    'agent.done',
  ])
  expect(seen[0]).toMatchObject({ title: 'hello' })
  expect(await app.read(`/threads/${id}`)).toMatchObject({ running: false, runs: [{ status: 'completed' }] })
})

test('messages wait behind a live run in their order, and can be taken back', async ({ app }) => {
  const { id, send, messages, finished } = await newThread(app)
  await send('slow')
  expect((await app.ask(`/threads/${id}/messages`, { method: 'POST', json: { content: 'now' } })).status).toBe(409)
  await send('hello', true)
  const unwanted = await send('fail', true)
  await send('ask', true)
  // "slow" has said nothing yet, so no answer stands behind it.
  expect(texts(await messages())).toEqual(['slow', '(hello)', '(fail)', '(ask)'])
  await app.ask(`/threads/${id}/messages/${unwanted.id}`, { method: 'DELETE' })
  await app.ask(`/threads/${id}/abort`, { method: 'POST' })

  // The abort lets the queue go on by itself. "fail" was taken back and is skipped, and the empty
  // text at the end is the answer to "ask", which holds nothing but a question so far.
  await vi.waitFor(async () => expect(texts(await messages())).toEqual(['slow', 'hello', 'Hello, there', 'ask', '']))
  expect((await app.ask(`/threads/${id}/messages/${unwanted.id}`, { method: 'DELETE' })).status).toBe(409)
  const question = (await messages()).at(-1)?.parts[0]
  if (question?.type !== 'question') throw new Error('The agent has not asked.')
  // Used twice: the first reply is taken, the second comes when nobody waits for it any more.
  const answer = () => app.ask(`/threads/${id}/inputs/${question.requestId}`, { method: 'POST', json: { answer: 'B' } })
  expect((await answer()).status).toBe(204)
  await finished()
  expect((await answer()).status).toBe(409)
  expect((await messages()).at(-1)?.parts).toMatchObject([{ answer: 'B' }, { text: 'You chose B.' }])
  const { runs } = await app.read(`/threads/${id}`)
  // Three runs for four messages sent: the one that was taken back has never become a run.
  expect(runs.map((run: { status: string }) => run.status)).toEqual(['aborted', 'completed', 'completed'])
})

test('an answer that begins late stands before the messages that wait for it', async ({ app }) => {
  const { send, messages, finished } = await newThread(app)
  await send('late')
  await send('hello', true)
  await send('fail', true)
  // Lets the script go on while two messages already stand behind its question. The answer has to
  // be put in before them, not at the end.
  patient.pop()?.()
  await vi.waitFor(async () => expect(texts(await messages())).toHaveLength(6))
  await finished()
  const answers = ['At last', 'Hello, there', 'Let me see.\n\n⚠ Error: The model is busy.']
  expect(texts(await messages())).toEqual(['late', 'hello', 'fail'].flatMap((asked, i) => [asked, answers[i]]))
})

// Each row gives what the user does, the text of the answer and how the approval is stored.
// Silence is stored as a denial too, and only `by` tells the two apart.
test.for([
  ['approve', 'Saved.', { decision: 'approve', by: 'desktop' }],
  ['deny', 'The user did not allow this call.', { decision: 'deny', by: 'desktop' }],
  ['nobody answers', 'Nobody has said whether this call is allowed.', { decision: 'deny', by: 'timeout' }],
] as const)('a supervised run waits before it changes something: %s', async ([decision, text, part], { app }) => {
  const { id, project, send, messages, finished } = await newThread(app, 'supervised')
  await send('save')
  const approval = await vi.waitFor(async () => {
    const found = (await messages())[1]?.parts.find(({ type }) => type === 'approval')
    if (found?.type !== 'approval') throw new Error('The run does not wait.')
    return found
  })
  expect(approval).toMatchObject({ tool: 'save', input: { text: 'x' }, summary: 'Save "x"', decision: 'pending' })
  expect(await project.find('saved.txt')).toBeUndefined()

  // Moves the app's clock by half an hour, so the approval runs out without a real wait.
  if (decision === 'nobody answers') advance(30 * 60_000)
  else await app.ask(`/threads/${id}/approvals/${approval.requestId}`, { method: 'POST', json: { decision } })
  await finished()
  const answer = (await messages())[1]
  expect(answer?.parts.map(({ type }) => type)).toEqual(['tool_use', 'approval', 'tool_result', 'text'])
  // The empty objects match whatever stands there. They are needed because a list has to have the
  // same length to match.
  expect(answer).toMatchObject({ contentMd: text, parts: [{ name: 'save' }, part, {}, {}] })
  expect(Boolean(await project.find('saved.txt'))).toBe(decision === 'approve')
})

test.for([
  ['waits for its turn', 'Stopped before it was done.', false],
  ['saves', 'Stopped. Look whether it was done.', true],
] as const)('a run is stopped while its call %s, and says what is known of it', async ([, said, isSaved], { app }) => {
  const { id, project, send, messages } = await newThread(app)
  let end = () => {}
  // Has to be replaced before the message is sent, since the tool looks at `saving` while it runs.
  saving = new Promise((resolve) => (end = resolve))
  // In the first case somebody else holds the project, so the call never gets to write. In the
  // second the project is free, and the call writes and then hangs on `saving`.
  const other = isSaved ? undefined : project.change(() => saving)
  const sent = send('save')
  await vi.waitFor(async () => {
    expect((await messages())[1]?.parts).toHaveLength(1)
    // Without this the abort could come before the file is written, and the second case would turn
    // into the first.
    if (isSaved) expect(await project.find('saved.txt')).toBeDefined()
  })
  await app.ask(`/threads/${id}/abort`, { method: 'POST' })
  end()
  await Promise.all([sent, other])
  await project.change(async () => {}) // after all who were in turn
  expect((await messages())[1]?.parts).toMatchObject([{ name: 'save' }, { output: said }])
  expect(Boolean(await project.find('saved.txt'))).toBe(isSaved)
})

test('an agent that goes before its call is done leaves nothing behind that would still be done', async ({ app }) => {
  const { project, send, messages, finished } = await newThread(app)
  let end = () => {}
  // `end` gets its real value only when the project lets this change begin. From then on the
  // agent's call has to queue behind it.
  const other = project.change(() => new Promise<void>((resolve) => (end = resolve)))
  await send('save, but go')
  await finished()
  // The project is free only now, after the run is over. A call that was merely forgotten would
  // get its turn here and write the file.
  end()
  await other
  await expect(unheard).rejects.toThrow('aborted')
  expect((await messages())[1]?.parts).toMatchObject([{ name: 'save' }, { output: 'Stopped before it was done.' }])
  expect(await project.find('saved.txt')).toBeUndefined()
})

test('a run goes on as supervised as it began', async ({ app }) => {
  const { id, send, messages } = await newThread(app, 'supervised')
  await send('ask, then save')
  const question = (await messages()).at(-1)?.parts[0]
  if (question?.type !== 'question') throw new Error('The agent has not asked.')
  // The chat is switched while the run waits for its answer. The save that follows must still ask,
  // as the run keeps the mode it started with.
  await app.read(`/threads/${id}`, { method: 'PATCH', json: { runtimeMode: 'full' } })
  await app.ask(`/threads/${id}/inputs/${question.requestId}`, { method: 'POST', json: { answer: 'Yes' } })
  await vi.waitFor(async () => expect((await messages()).at(-1)?.parts.at(-1)).toMatchObject({ type: 'approval' }))
})

test('messages sent at the same moment are answered one after another', async ({ app }) => {
  const { id, project, send, messages, finished } = await newThread(app)
  await Promise.all(['hello', 'hello', 'hello'].map((content) => send(content, true)))
  // The six messages are awaited first, because `finished` could also be satisfied by a gap
  // between two of the runs.
  await vi.waitFor(async () => expect(texts(await messages())).toHaveLength(6))
  await finished()
  expect(texts(await messages())).toEqual(['hello', 'Hello, there', 'hello', 'Hello, there', 'hello', 'Hello, there'])
  const { runs } = await app.read(`/threads/${id}`)
  expect(runs.map((run: { status: string }) => run.status)).toEqual(['completed', 'completed', 'completed'])
  // Tried repeatedly, since the note in the project's manifest isn't bound to the end of the runs.
  await vi.waitFor(async () =>
    expect((await app.core.projects.manifest(project)).agent).toEqual({ lastUsed: 'claude' }),
  )
})

test('a file from elsewhere is copied into the project, and the message names the copy', async ({ app }) => {
  const { id, project, messages } = await newThread(app)
  const path = join(app.core.home, 'photo.png')
  await writeFile(path, 'png')
  // The first path is absolute and lies outside the project. The second is relative, so it counts
  // as the project's own and is kept as it is, though nothing here creates that file.
  const attachments = [
    { path, mime: 'image/png' },
    { path: 'sketches/a.png', mime: 'image/png' },
  ]
  await app.read(`/threads/${id}/messages`, { method: 'POST', json: { content: 'hello', attachments } })
  expect((await messages())[0]?.parts).toMatchObject([
    { type: 'text' },
    { type: 'image', path: 'attachments/photo.png' },
    { type: 'image', path: 'sketches/a.png' },
  ])
  expect(String(await project.read('attachments/photo.png'))).toBe('png')

  const json = { content: 'hello', queue: true, attachments: [{ path: '/nowhere/photo.png', mime: 'image/png' }] }
  const refused = await app.ask(`/threads/${id}/messages`, { method: 'POST', json })
  // The body is JSON, so the quotes in the message are escaped in it; that is why a backslash
  // stands before the second one. The quote right before the name also shows that the folder isn't
  // told.
  expect([refused.status, await refused.text()]).toEqual([400, expect.stringContaining(`"photo.png\\" can't be read`)])
})

// In the first row a blank line parts the error from what was said. In the second there is nothing
// before it, so the error is the whole answer.
test.for([
  ['fail', 'Let me see.\n\n⚠ Error: The model is busy.'],
  ['say nothing', '⚠ Error: Script has ended without an answer.'],
] as const)('a failure stands at the end of the answer: %s', async ([asked, answer], { app }) => {
  const { id, send, messages, finished } = await newThread(app)
  await send(asked)
  await finished()
  expect((await messages())[1]?.contentMd).toBe(answer)
  expect(await app.read(`/threads/${id}`)).toMatchObject({ run: { status: 'failed' } })
})

test('after a crash the chat is whole: the run has failed, and what waited is answered', async ({ app }) => {
  const { id, send } = await newThread(app)
  await send('ask')
  await send('hello', true)
  // The crash is played by opening a second core on the same data while the first is neither
  // closed nor told. It sees just what has been stored by then.
  const atOnce = createApp(await openCore({ ...app.core }))
  const headers = { authorization: `Bearer ${app.core.token}` }
  expect(await (await atOnce.request('/threads', { headers })).json()).toMatchObject([{ id, title: 'ask' }])
  expect(texts(await (await atOnce.request(`/threads/${id}/messages`, { headers })).json())).toContain('(hello)')
  expect(await (await atOnce.request(`/threads/${id}`, { headers })).json()).toMatchObject({
    run: { status: 'failed' },
  })

  // Three messages: "ask", its answer with the open question, and the waiting "hello". They are
  // saved at once, so the next core surely reads all of them.
  await vi.waitFor(() => expect(app.core.threads.get(id).messages).toHaveLength(3))
  await app.core.threads.save(id)

  const next: Core = await openCore({ ...app.core })
  await next.threads.load()
  const { messages, runs } = next.threads.get(id)
  expect(runs).toMatchObject([{ status: 'failed' }])
  // A question that nobody can answer any more is closed with an empty answer, and the reason
  // follows as text.
  expect(messages.find(({ role }) => role === 'assistant')?.parts).toMatchObject([
    { type: 'question', answer: '' },
    { type: 'text', text: '⚠ Error: The core service ended before this was done.' },
  ])
  // Loading alone repairs the failed run. What waited is answered only from this call on.
  await next.runs.resume()
  await vi.waitFor(() => expect(texts(next.threads.get(id).messages).slice(-2)).toEqual(['hello', 'Hello, there']))
  await closeCore(next)
})

test('search shows what was said around other work as sentences of their own', async ({ app }) => {
  const { send, finished } = await newThread(app)
  await send('think between')
  await finished()
  const found = await app.read('/search/results?q=saved&offset=0')
  // Two separate texts are joined with a space. Without it, the snippet would run "joined.The"
  // together.
  expect(found.messages).toMatchObject([{ snippet: 'Every net is joined. The board is saved.' }])
})

test('search finds what is read on the screen: without marks, and with questions and their answers', async ({
  app,
}) => {
  const { id, send, messages, finished } = await newThread(app)
  // The bold marks and the target of the link must vanish from the text, but the lone asterisk in
  // "2 * 3" isn't a mark and has to stay.
  await send('I begin with the **board** [itself](<board.kicad_pcb>), 2 * 3 cm')
  await finished()
  await send('ask')
  const question = await vi.waitFor(async () => {
    const part = (await messages()).at(-1)?.parts[0]
    if (part?.type !== 'question') throw new Error('The agent has not asked.')
    return part
  })
  // Not one of the offered choices: a question also takes words of the user's own.
  const json = { answer: 'A barrel jack' }
  await app.ask(`/threads/${id}/inputs/${question.requestId}`, { method: 'POST', json })
  await finished()
  const snippets = async (words: string) =>
    (await app.read(`/search/results?q=${encodeURIComponent(words)}&offset=0`)).messages.map(
      ({ snippet }: { snippet: string }) => snippet,
    )
  expect(await snippets('board itself')).toContain('I begin with the board itself, 2 * 3 cm')
  // The words searched for begin in the question and end in the answer, so they are found only if
  // both lie in one text.
  expect(await snippets('one? a barrel')).toEqual(['Which one? A barrel jack You chose A barrel jack.'])
})

test('a branch goes on from its message as supervised as before, and search finds both chats', async ({ app }) => {
  const { id, project, send, messages, finished } = await newThread(app, 'supervised')
  await send('hello')
  await finished()
  await send('fail')
  await finished()
  const answer = (await messages())[1]
  const json = { agentId: 'claude', parentThreadId: id, branchFromMessageId: answer?.id, title: 'hello (branch)' }
  const branch = ThreadRecord.parse(await app.read('/threads', { method: 'POST', json }))
  // The request names no mode; the branch has it from its parent.
  expect(branch.runtimeMode).toBe('supervised')
  expect(texts(await app.read(`/threads/${branch.id}/messages`))).toEqual(['hello', 'Hello, there'])
  // With a message id that the chat doesn't have, everything is taken over: two questions and two
  // answers.
  const whole = await app.read('/threads', { method: 'POST', json: { ...json, branchFromMessageId: 'gone' } })
  expect(await app.read(`/threads/${whole.id}/messages`)).toHaveLength(4)
  // Taken away again, since its copies would count in the search below.
  await app.ask(`/threads/${whole.id}`, { method: 'DELETE' })

  const found = await app.read('/search/results?q=HELLO&offset=0')
  expect(found.titles.map(({ title }: ThreadRecord) => title)).toEqual(['hello (branch)', 'hello'])
  // "hello" and "Hello, there" in each of the two chats make four, whatever the case of the
  // letters.
  expect(found.messages.map(({ snippet }: { snippet: string }) => snippet)).toHaveLength(4)
  // A plus in a query means a space, so this asks for "bran ch", which must not match "branch".
  expect(await app.read('/threads?q=bran+ch')).toEqual([])

  await app.ask(`/projects/${project.id}`, { method: 'DELETE' })
  // The chat outlives its project and only loses the link to it.
  expect(await app.read(`/threads/${id}`)).toMatchObject({ projectId: null })
  await app.ask(`/threads/${id}`, { method: 'DELETE' })
  expect((await app.ask(`/threads/${id}`)).status).toBe(404)
})
