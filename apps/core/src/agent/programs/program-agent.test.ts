import { join } from 'node:path'
import type { MessagePart } from '@orvenix/model/message-parts'
import { expect, vi } from 'vitest'
import { splitAgentError } from '../../../../desktop/data/connection/agent-errors.ts'
import { errorHelp } from '../../../../desktop/data/connection/error-help.ts'
import { installAgent } from '../../../../../tests/installed-agent.ts'
import { test as base, type TestApp } from '../../../../../tests/served-routes.ts'
import { createApp, listen } from '../../server.ts'

/** A core service with a port, on a computer where one agent is installed. */
const test = base.extend<{ installed: TestApp }>({
  installed: async ({ app }, provide) => {
    const folder = join(app.core.home, 'programs')
    await installAgent(folder)
    vi.stubEnv('ORVENIX_AGENT_PATH', folder)
    const { server, port } = await listen(createApp(app.core), 0)
    app.core.toolSessions.address = `http://127.0.0.1:${port}`
    await provide(app)
    server.close()
  },
})

async function openThread({ core, read, ask }: TestApp, runtimeMode = 'full') {
  const project = await core.projects.create({ name: 'Timer' })
  const json = { agentId: 'grok', projectId: project.id, runtimeMode }
  const { id } = await read('/threads', { method: 'POST', json })
  const post = (path: string, body: object) => ask(`/threads/${id}/${path}`, { method: 'POST', json: body })
  const parts = (): MessagePart[] =>
    core.threads.get(id).messages.findLast(({ role }) => role === 'assistant')?.parts ?? []
  return {
    id,
    project,
    post,
    parts,
    /** Sends a message and gives what the agent has answered. */
    answer: async (content: string, more?: object) => {
      const sent = await post('messages', { content, ...more })
      if (!sent.ok) throw new Error(await sent.text())
      await vi.waitFor(() => expect(core.runs.list()).toEqual([]))
      return core.threads.get(id).messages.at(-1)
    },
    /** The request that the agent waits with. */
    open: <Type extends MessagePart['type']>(type: Type) =>
      vi.waitFor(() => {
        const part = parts().find((candidate) => candidate.type === type)
        if (!part) throw new Error(`There is no ${type}.`)
        return part as Extract<MessagePart, { type: Type }>
      }),
  }
}

test('an installed program answers, uses the tools of the project, and remembers the chat', async ({ installed }) => {
  const { core } = installed
  const { id, answer } = await openThread(installed)
  expect(await answer('hello')).toMatchObject({ parts: [{ type: 'thinking', text: 'A greeting.' }, { text: 'Hello' }] })
  expect((await answer('use parts_list'))?.parts).toMatchObject([
    { type: 'tool_use', name: 'parts_list' },
    { type: 'tool_result', output: { structuredContent: { parts: [] } } },
    { type: 'text', text: 'parts_list is done.' },
  ])
  expect((await answer('plan'))?.parts).toMatchObject([{ name: 'plan' }, { output: { content: [{ text: '● Look' }] } }])
  expect((await answer('recall'))?.contentMd).toBe('You said: hello, use, plan')
  expect(new Set(core.threads.get(id).runs.map(({ agentSessionId }) => agentSessionId)).size).toBe(1)
  expect(core.toolSessions.size).toBe(0)
})

test('models, efforts and files reach the agent as the user has chosen them', async ({ installed }) => {
  const { core, read, client } = installed
  // An agent that takes its time to start tells its models later.
  const agents = await vi.waitFor(async () => {
    const found = (await client.doctor()).agents
    expect(found.find(({ id }) => id === 'grok')).toMatchObject({
      installed: true,
      version: '1.2.3',
      models: ['small', 'large'],
      modelEfforts: { small: [], large: ['low', 'high'] },
    })
    return found
  })
  expect(agents.find(({ id }) => id === 'codex')).toMatchObject({
    installed: false,
    installHint: expect.stringMatching(/npm install .*https:.*`codex login`/),
  })
  const { id, project, answer } = await openThread(installed)
  await project.change((writer) => writer.write('case.step', 'ISO'))
  await read('/settings/agent-effort', { method: 'PUT', json: { agentId: 'grok', effort: 'high' } })
  const attachments = [{ path: 'case.step', mime: 'model/step' }]
  expect((await answer('describe', { model: 'large', attachments }))?.contentMd).toBe('large, high: case.step')
  expect(core.threads.get(id).thread.model).toBe('large')
})

test('new chats begin with an agent that is installed, unless the user prefers the guide', async ({ installed }) => {
  const { client } = installed
  const chosen = async () => {
    await client.doctor()
    return (await client.getSettings()).defaultAgent
  }
  expect(await chosen()).toBe('grok')
  await client.saveAgentPreference({ agentId: 'claude', model: null })
  expect(await chosen()).toBe('claude')
  await client.saveAgentPreference({ agentId: 'grok', model: null })
  vi.stubEnv('ORVENIX_AGENT_PATH', '')
  expect(await chosen()).toBe('claude')
})

test.for([
  ['approve', 'completed'],
  ['deny', 'failed'],
])('a supervised chat asks before the agent changes a file: %s', async ([decision, outcome], { installed }) => {
  const { post, open, parts } = await openThread(installed, 'supervised')
  await post('messages', { content: 'write NOTES.md' })
  const request = await open('approval')
  expect(request).toMatchObject({ tool: 'Write NOTES.md', summary: 'Write NOTES.md', decision: 'pending' })
  await post(`approvals/${request.requestId}`, { decision })
  await vi.waitFor(() => expect(parts().at(-1)).toMatchObject({ isError: outcome === 'failed' }))
})

test('without approval the agent writes plain files of its project, and asks for all others', async ({ installed }) => {
  const { answer, post, open } = await openThread(installed)
  expect((await answer('write NOTES.md'))?.parts).toMatchObject([{ type: 'tool_use' }, { isError: false }])
  await post('messages', { content: 'write ../Other project/NOTES.md' })
  expect(await open('approval')).toMatchObject({ input: { path: '../Other project/NOTES.md' } })
})

test('a question waits for its answer', async ({ installed }) => {
  const { post, open, parts } = await openThread(installed, 'supervised')
  await post('messages', { content: 'ask' })
  const { requestId, question, options } = await open('question')
  expect([question, options]).toEqual(['Which colour?', ['Red', 'Blue']])
  await post(`inputs/${requestId}`, { answer: 'Blue' })
  await vi.waitFor(() =>
    expect(parts().at(-1)).toMatchObject({ text: '{"action":"accept","content":{"colour":"Blue"}}' }),
  )
})

test('a stopped program ends with all that it has started', async ({ installed }) => {
  const { post, open } = await openThread(installed)
  await post('messages', { content: 'slow' })
  const { text } = await open('text')
  const isRunning = () => text.split(' ').some((pid) => isAlive(Number(pid)))
  expect(isRunning()).toBe(true)
  await post('abort', {})
  await vi.waitFor(() => expect(isRunning()).toBe(false))
})

test.for<[message: string, env: Record<string, string>, title: string]>([
  ['hello', { SIGNED_OUT: '1' }, 'Grok needs you to sign in again'],
  ['crash', {}, 'Grok stopped before finishing'],
  ['You have run out of credits', {}, 'Your agent account has reached its usage limit'],
])('the conversation can explain why an agent fails: %s', async ([content, env, title], { installed }) => {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  const { answer } = await openThread(installed)
  const text = (await answer(content))?.contentMd ?? ''
  const failure = splitAgentError(text)
  expect(errorHelp(failure?.error, { agentId: 'grok' }).title).toBe(title)
  expect(text).not.toContain('12345678') // a key that the program has repeated
})

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
