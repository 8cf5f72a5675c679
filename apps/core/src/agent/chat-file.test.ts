/*
 * Runs ChatFile on real files and compares what a new reader finds there with the chat in memory.
 * The tests change one chat object between saves, since a save works out the changes against a
 * copy of its own. Crashes are imitated by hand, with a line that is cut off or an old file of
 * changes that is put back.
 */
import { appendFile, copyFile, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { MessageRecord } from '@orvenix/model/threads'
import { expect, test as base } from 'vitest'
import { ChatFile, type Conversation } from './chat-file.ts'

const test = base.extend<{ folder: string }>({
  // oxlint-disable-next-line no-empty-pattern -- as Vitest asks for it
  folder: async ({}, provide) => {
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-chat-'))
    await provide(folder)
    await rm(folder, { recursive: true })
  },
})

const said = (id: string, text: string): MessageRecord => ({
  id,
  threadId: 'a',
  role: 'assistant',
  contentMd: text,
  parts: [{ type: 'text', text }],
  runId: null,
  createdAt: '2027-01-01T00:00:00.000Z',
})

const chatOf = (...messages: MessageRecord[]): Conversation => ({
  thread: {
    id: 'a',
    projectId: null,
    folderId: null,
    title: 'A chat',
    pinned: false,
    archived: false,
    agentId: 'claude',
    model: null,
    parentThreadId: null,
    branchFromMessageId: null,
    createdAt: '2027-01-01T00:00:00.000Z',
    updatedAt: '2027-01-01T00:00:00.000Z',
  },
  messages,
  runs: [],
})

/**
 * A new ChatFile each time, so that only the files can answer and not what the writer remembers.
 */
const stored = async (folder: string) => (await new ChatFile(folder, 'a').read()).chat
const sizeOf = async (folder: string) => {
  const files = await readdir(folder)
  return (await Promise.all(files.map((name) => stat(join(folder, name))))).reduce((sum, { size }) => sum + size, 0)
}

test('a save writes what has changed in the chat, whatever that is', async ({ folder }) => {
  // Each old message holds its 1000 characters twice, as Markdown and as a part. Three of them
  // written again would already break the limit of 5000 bytes below.
  const chat = chatOf(...Array.from({ length: 1000 }, (_, index) => said(`old ${index}`, 'Long ago. '.repeat(100))))
  const file = new ChatFile(folder, 'a')
  await file.write(chat)
  const size = await sizeOf(folder)
  const reply = said('new', 'Let')
  const { parts } = reply
  // Each step changes the chat in place in another way: messages put in before others, text that
  // grows, fields that come, go or turn undefined. The reply has quotes and a Unicode line
  // separator, because a save must stay one line of JSON.
  const steps = [
    () => chat.messages.push(said('waits', 'Later'), said('gone', 'Never')),
    () => chat.messages.splice(1000, 0, reply),
    () => (reply.contentMd += ' me see. {"more": "\u2028"}'),
    () => Object.assign(parts[0]!, { text: 'Let me see.' }),
    () => parts.push({ type: 'tool_use', id: '1', name: 'bash', input: { command: 'ls' } }),
    () => parts.push({ type: 'tool_result', id: '1', output: 'a', isError: true }),
    () => Object.assign(parts[2]!, { output: { text: 'b' }, isError: undefined }),
    () => (reply.status = 'queued'),
    () => delete reply.status,
    () => chat.messages.pop(),
    () => Object.assign(chat, { mayRunCommands: true }),
    () => Object.assign(chat.thread, { title: 'Another', model: 'large' }),
    () => (chat.thread.model = null),
  ]
  for (const step of steps) {
    step()
    await file.write(chat)
    expect(await stored(folder)).toEqual(chat)
  }
  expect(await sizeOf(folder)).toBeLessThan(size + 5000)

  await file.tidy(chat)
  expect(await readdir(folder)).toEqual(['a.json'])
  expect(await stored(folder)).toEqual(chat)
})

test('a crash costs no more than the save that it interrupts', async ({ folder }) => {
  const chat = chatOf(said('1', 'One'))
  const file = new ChatFile(folder, 'a')
  await file.write(chat)
  chat.messages.push(said('2', 'Two'))
  await file.write(chat)
  const changes = join(folder, 'a.changes.jsonl')
  // These changes belong to the whole file as it is now. They are put back twice below, after it
  // has been replaced.
  await copyFile(changes, join(folder, 'kept'))
  await appendFile(changes, '[[["messages","2"],{"id":"3","thr')
  expect(await stored(folder)).toEqual(chat)

  // The next one goes on with what is there, and ends before the old changes are gone.
  const next = new ChatFile(folder, 'a')
  // Changes were found on the disk, so this reader's first save writes the whole chat under a new
  // name.
  const { chat: again } = await next.read()
  again.messages.shift()
  await next.write(again)
  // The old changes bear the name of the file before, so they are passed over and message 1
  // doesn't come back.
  await copyFile(join(folder, 'kept'), changes)
  expect(await stored(folder)).toEqual(chatOf(said('2', 'Two')))
  again.messages.push(said('4', 'Four'))
  // The first change after a whole save opens its file anew. If it were appended, it would stand
  // behind the old name and be lost.
  await next.write(again)
  expect(await stored(folder)).toEqual(again)

  // A start that finds old changes loses nothing that is said after it.
  await next.tidy(again)
  await copyFile(join(folder, 'kept'), changes)
  const last = new ChatFile(folder, 'a')
  const { chat: found } = await last.read()
  found.messages.push(said('5', 'Five'))
  await last.write(found)
  expect(await stored(folder)).toEqual(found)
})

// Such a file has no name that changes could refer to. The first save therefore writes it whole,
// with messages 1 and 2, and only the second save goes into the changes. That is why message 3
// isn't in a.json.
test('a chat of an earlier version goes on', async ({ folder }) => {
  await writeFile(join(folder, 'a.json'), JSON.stringify(chatOf(said('1', 'One'))))
  const file = new ChatFile(folder, 'a')
  const { chat } = await file.read()
  for (const id of ['2', '3']) {
    chat.messages.push(said(id, 'More'))
    await file.write(chat)
  }
  expect(await stored(folder)).toEqual(chat)
  expect(JSON.parse(await readFile(join(folder, 'a.json'), 'utf8'))).toMatchObject({
    messages: [{ id: '1' }, { id: '2' }],
  })
})
