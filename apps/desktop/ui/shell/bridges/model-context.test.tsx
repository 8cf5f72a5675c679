import type { ToolManifestEntry } from '@orvenix/model/tools'
import { beforeEach, expect, test, vi } from 'vitest'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import type { ModelContextReplacement } from './model-context-replacement.ts'
import { register, startWebMcp } from './model-context.ts'
import { useUiStore } from '../../state/ui-store.ts'

const tool = (name: string, annotations: ToolManifestEntry['annotations']) => ({
  name,
  title: name,
  description: `Does ${name}.`,
  inputSchema: { properties: {} },
  annotations,
})

function toolsOn(writeTools: boolean) {
  const calls: unknown[] = []
  const { client } = coreThat((request, body) => {
    if (request === 'GET /tools/manifest') return [tool('inspect', { readOnlyHint: true }), tool('route', {})]
    if (request === 'GET /settings') return { webmcpWriteTools: writeTools }
    if (request === 'GET /jobs/j') return { id: 'j', status: 'failed' }
    calls.push([request, body])
    return request.endsWith('route') ? { jobId: 'j' } : { result: 'fine' }
  })
  return { client, calls }
}

/** As agents in the page reach them. */
const context = () => (document as { modelContext?: ModelContextReplacement }).modelContext
const offered = async () => context()?.getTools() ?? []
const execute = (name: string, input: object) => context()?.executeTool({ name }, { ...input })

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  useUiStore.setState(useUiStore.getInitialState(), true)
})

test('agents in the page get the tools that only read, for the project that is open', async () => {
  const { client, calls } = toolsOn(false)
  const stop = startWebMcp(client)
  useUiStore.getState().setActiveProject('radio')
  useUiStore.getState().closeProject()
  useUiStore.getState().setActiveProject('amp')
  await expect.poll(offered).toMatchObject([
    {
      name: 'inspect',
      description: 'Does inspect. (active project: amp)',
      inputSchema: { type: 'object', properties: {} },
      annotations: { readOnlyHint: true },
    },
  ])
  expect(await execute('inspect', { x: 1 })).toBe('"fine"')
  await execute('inspect', { projectId: 'radio' })
  expect(calls).toEqual([
    ['POST /tools/inspect', { args: { x: 1 }, project: 'amp' }],
    ['POST /tools/inspect', { args: {}, project: 'radio' }],
  ])
  stop()
  expect(await offered()).toEqual([])
})

test('nobody is warned of tools that are taken back while they are registered', async () => {
  const opening = new AbortController()
  const registerTool = (_tool: object, { signal }: { signal: AbortSignal }) => {
    signal.throwIfAborted()
    opening.abort()
  }
  expect(await register({ registerTool }, toolsOn(true).client, opening.signal)).toBe(1)
  expect(console.warn).not.toHaveBeenCalled()
})

test('with the setting they get all tools, and hear how a job ended', async () => {
  const stop = startWebMcp(toolsOn(true).client)
  await expect
    .poll(offered)
    .toMatchObject([{ name: 'inspect' }, { name: 'route', annotations: { readOnlyHint: false } }])
  await expect(execute('route', {})).rejects.toThrow('job failed')
  stop()
})
