/*
 * Runs `startWebMcp` against a faked core service and checks which tools the page's model context
 * offers and which requests they send. Tools turn up only after the faked answers have arrived, so
 * each test waits for them before it runs one, and calls the returned function at the end to take
 * them away.
 */
import type { ToolManifestEntry } from '@orvenix/model/tools'
import { beforeEach, expect, test, vi } from 'vitest'
import { coreThat } from '../../../../tests/core-that.tsx'
import type { ModelContextTool } from './model-context.ts'
import { startWebMcp } from './model-context.ts'
import { useUiStore } from './state/ui-store.ts'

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
    // Manifest, settings and job lookups have returned by now, so in these tests only tool runs
    // are recorded.
    calls.push([request, body])
    // `route` answers with a job instead of a result. That job has already failed when it is
    // looked up, so `execute` has to reject.
    return request.endsWith('route') ? { jobId: 'j' } : { result: 'fine' }
  })
  return { client, calls }
}

const offered = () => (document as { modelContext?: { getTools(): ModelContextTool[] } }).modelContext?.getTools() ?? []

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
  // The array must match in length too, so this also proves that `route` is held back and that
  // nothing remains of `radio`.
  await vi.waitFor(() =>
    expect(offered()).toMatchObject([
      {
        name: 'inspect',
        description: 'Does inspect. (active project: amp)',
        inputSchema: { type: 'object', properties: {} },
        annotations: { readOnlyHint: true },
      },
    ]),
  )
  const [inspect] = offered()
  expect(await inspect!.execute({ x: 1 })).toBe('fine')
  // A `projectId` among the arguments wins over the open project and is taken out of `args`, which
  // leaves `{}`.
  await inspect!.execute({ projectId: 'radio' })
  expect(calls).toEqual([
    ['POST /tools/inspect', { args: { x: 1 }, project: 'amp' }],
    ['POST /tools/inspect', { args: {}, project: 'radio' }],
  ])
  stop()
  expect(offered()).toEqual([])
})

test('with the setting they get all tools, and hear how a job ended', async () => {
  const stop = startWebMcp(toolsOn(true).client)
  await vi.waitFor(() => expect(offered()).toHaveLength(2))
  const route = offered()[1]!
  expect(route.annotations).toEqual({ readOnlyHint: false })
  await expect(route.execute({})).rejects.toThrow('job failed')
  stop()
})
