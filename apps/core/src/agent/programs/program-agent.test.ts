import type { MessagePart } from '@orvenix/model/message-parts'
import { AgentSettings } from '@orvenix/model/settings'
import { expect, vi } from 'vitest'
import { splitAgentError } from '../../../../desktop/data/connection/agent-errors.ts'
import { errorHelp } from '../../../../desktop/data/connection/error-help.ts'
import { advance } from '../../base/clock.ts'
import { testWithAgent } from '../../../../../tests/served-agent.ts'
import type { TestApp } from '../../../../../tests/served-routes.ts'

const test = testWithAgent()

async function openThread({ core, read, ask }: TestApp, runtimeMode = 'full', projectId?: string) {
  const project = projectId ? core.projects.get(projectId) : await core.projects.create({ name: 'Timer' })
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
    /** Allows what the agent asks for, and waits until it has answered. */
    approveNext: async () => {
      const request = await vi.waitFor(() => {
        const found = parts().find((part) => part.type === 'approval' && part.decision === 'pending')
        if (found?.type !== 'approval') throw new Error('The agent asks for nothing.')
        return { ...found }
      })
      await post(`approvals/${request.requestId}`, { decision: 'approve' })
      await vi.waitFor(() => expect(core.runs.list()).toEqual([]))
      return request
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
    { type: 'tool_result', output: { structuredContent: { lines: [] } } },
    { type: 'text', text: 'parts_list is done.' },
  ])
  expect((await answer('plan'))?.parts).toMatchObject([{ name: 'plan' }, { output: { content: [{ text: '● Look' }] } }])
  expect((await answer('recall'))?.contentMd).toBe('You said: hello, use, plan')
  expect((await answer('told'))?.contentMd).toBe('told') // nothing that it has heard before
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

const ASKED_EACH_TIME = ['write ../Other project/NOTES.md', 'write .git/config', 'read /etc/hosts']

test('without approval the agent works in its project, and asks before it goes beyond', async ({ installed }) => {
  const { answer, post, parts, approveNext } = await openThread(installed)
  const approvals = () => parts().filter(({ type }) => type === 'approval').length
  for (const request of ['write NOTES.md', 'read NOTES.md', 'read .git/config']) {
    await answer(request)
    expect([request, approvals()]).toEqual([request, 0])
  }
  for (const request of [...ASKED_EACH_TIME, 'read /etc/hosts']) {
    await post('messages', { content: request })
    await approveNext()
    expect([request, approvals()]).toEqual([request, 1])
  }
  // Whoever has allowed a command isn't asked about the next ones, unless they reach beyond the project.
  await post('messages', { content: 'run ls' })
  expect(await approveNext()).toMatchObject({ summary: 'ls', forChat: true })
  await answer('run make')
  expect(approvals()).toBe(0)
})

test('a project’s own settings for an agent are used only once somebody allows it', async ({ installed }) => {
  const { id: projectId } = await installed.client.createProject('Foreign')
  await installed.client.writeFile(projectId, '.grok/settings.json', '{}')
  const { post, open, parts, answer, approveNext } = await openThread(installed, 'full', projectId)
  await post('messages', { content: 'hello' })
  const { requestId, summary } = await open('approval')
  expect(summary).toContain("Start what this project's settings for Grok name (.grok)")
  await post(`approvals/${requestId}`, { decision: 'deny' })
  await vi.waitFor(() =>
    expect(parts().at(-1)).toMatchObject({ text: expect.stringContaining('Choose another agent') as string }),
  )
  await post('messages', { content: 'hello' })
  await approveNext()
  await answer('hello')
})

test('an agent to which everything is allowed asks nothing, unless its chat does', async ({ installed }) => {
  const { core } = installed
  const settings = core.settings.get()
  core.settings.set({ ...settings, agents: { grok: AgentSettings.parse({ permissionMode: 'bypass' }) } })
  const free = await openThread(installed)
  for (const request of [...ASKED_EACH_TIME, 'run ls']) await free.answer(request)
  expect(free.parts().map(({ type }) => type)).toEqual(['tool_use', 'tool_result'])

  const supervised = await openThread(installed, 'supervised')
  await supervised.answer('read NOTES.md')
  await supervised.post('messages', { content: 'run ls' })
  expect(await supervised.approveNext()).toMatchObject({ summary: 'ls' })
})

test('in an idea the agent is told to plan, and asks before it writes files', async ({ installed }) => {
  const { core, client } = installed
  const { id: projectId } = await client.createIdeaDraft()
  const { id, answer, post, approveNext } = await openThread(installed, 'full', projectId)
  expect((await answer('told'))?.contentMd).toContain('call idea_note')
  await post('messages', { content: 'write board.kicad_pcb' })
  await approveNext()
  await client.promoteIdeaDraft(projectId, 'Lamp')
  expect((await answer('told'))?.contentMd).toMatch(/The idea is a project now/)
  expect((await answer('told'))?.contentMd).toBe('told')
  expect(core.threads.get(id).runs.every(({ status }) => status === 'completed')).toBe(true)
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

// Wine's "taskkill" ends a program, but nothing that it has started.
test.skipIf(process.env['SCRIPT_LAUNCHER'])(
  'a stopped program ends with all that it has started',
  async ({ installed }) => {
    const { post, open } = await openThread(installed)
    await post('messages', { content: 'slow' })
    const { text } = await open('text')
    const isRunning = () => text.split(' ').some((pid) => isAlive(Number(pid)))
    expect(isRunning()).toBe(true)
    await post('abort', {})
    await vi.waitFor(() => expect(isRunning()).toBe(false))
  },
)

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

test('an agent that never answers doesn’t keep its chat waiting', async ({ installed }) => {
  vi.stubEnv('SILENT', '1')
  const { post, parts } = await openThread(installed)
  await post('messages', { content: 'hello' })
  await vi.waitFor(() => {
    advance(60_000)
    expect(parts()).toMatchObject([{ text: expect.stringContaining('Grok doesn’t answer.') as string }])
  })
})

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
