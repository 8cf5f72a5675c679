import { expect, vi } from 'vitest'
import { test } from '../../../../../tests/chat.ts'

test('a tour shows every kind of part, and what is saved is what was streamed', async ({ chat }) => {
  const { client, threadId, send, request, answer, streamed } = await chat()
  await send('rehearse tour')
  await client.answerApproval(threadId, (await request('approval')).requestId, 'approve')
  await client.answerQuestion(threadId, (await request('question')).requestId, 'Left')
  await client.answerQuestion(threadId, (await request('question')).requestId, 'Lamp')
  const message = await answer()

  expect(message.contentMd).toMatch(/^Rehearsal: the steps below only show how things look\.[^]*That was every part\.$/)
  const kinds = new Set(message.parts.map(({ type }) => type))
  expect([...kinds].toSorted()).toEqual(['approval', 'question', 'text', 'thinking', 'tool_result', 'tool_use'])
  await vi.waitFor(() => expect(streamed()).toEqual([{ ...message, createdAt: expect.any(String) as string }]))
})

test.for([
  ['failure', 'failed', /Then it ends\.\n\n⚠ Error: Selected model is at capacity\./],
  ['silent', 'failed', undefined],
  ['images', 'completed', /one that is missing\.$/],
  ['[{"say": "Hello"}, {"end": "completed"}, {"say": "never"}]', 'completed', /\n\nHello$/],
  ['[{"sya": "Hello"}]', 'completed', /^These steps can't be played\.[^]*sya/],
  ['[{', 'completed', /^These steps are no JSON text\./],
  ['toString', 'completed', /^There is no rehearsal "toString"\. There are: tour, images/],
] as const)('rehearse %s', async ([what, status, text], { chat }) => {
  const { client, threadId, send, answer } = await chat()
  await send(`rehearse ${what}`)
  const message = await answer()
  expect((await client.getThread(threadId)).run).toMatchObject({ status })
  if (text) expect(message.contentMd).toMatch(text)
  else expect(message.role).toBe('user')
})

test('a slow rehearsal can be queued behind and stopped', async ({ chat }) => {
  const { client, threadId, send, answer, saved } = await chat()
  await send('rehearse slow')
  await send('rehearse [{"say": "Next"}]')
  await vi.waitFor(async () =>
    expect((await saved()).map(({ status }) => status)).toEqual([undefined, undefined, 'queued']),
  )
  await client.abort(threadId)
  expect((await answer()).contentMd).toMatch(/Next$/)
  expect((await client.getThread(threadId)).runs?.map(({ status }) => status)).toEqual(['aborted', 'completed'])
})
