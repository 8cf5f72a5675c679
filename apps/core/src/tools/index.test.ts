import { EventEmitter, once } from 'node:events'
import { sha256 } from '@orvenix/common/node/sha256'
import { Job } from '@orvenix/model/jobs'
import { ToolManifestEntry } from '@orvenix/model/tools'
import { expect, vi } from 'vitest'
import * as z from 'zod'
import { testWith } from '../../../../tests/served-routes.ts'
import { openCore } from '../core.ts'
import { defineTool } from './tool.ts'

const about = { toolset: 'test', title: 'Test', description: 'Only for tests.' }
/** Ends the work that a test has begun, at the moment that suits it. */
const end = new EventEmitter()
const tools = [
  defineTool({
    ...about,
    name: 'where',
    args: z.object({ of: z.string().default('board') }),
    answer: z.record(z.string(), z.string()),
    readOnly: true,
    run: async ({ of }, { board }) => ({ [of]: board.directory }),
  }),
  defineTool({
    ...about,
    name: 'wait',
    args: z.object({ turns: z.int() }),
    answer: z.object({ turns: z.int() }),
    summary: ({ turns }) => `Wait ${turns} turns`,
    job: true,
    isShared: ({ turns }) => turns > 2,
    async run({ turns }, { signal, progress }) {
      progress(0.5, 'Half way')
      for (let turn = 0; turn < turns; turn++) await once(end, 'wait', { signal })
      return { text: 'Waited', json: { turns } }
    },
  }),
  defineTool({
    ...about,
    name: 'refuse',
    args: z.object({ late: z.boolean().optional() }),
    answer: z.object({}),
    readOnly: true,
    job: true,
    async run({ late }) {
      if (late) await once(end, 'refuse')
      throw new Error('The board has no outline.')
    },
  }),
  defineTool({
    ...about,
    name: 'plain',
    args: z.object({ refuse: z.boolean().optional() }),
    answer: z.object({ design: z.null() }),
    readOnly: true,
    bare: true,
    refusedWith: 422,
    async run({ refuse }) {
      if (refuse) throw new Error('No case yet.')
      return { design: null }
    },
  }),
]
const test = testWith({ tools })

test('the form of an answer follows from the tool', async ({ app }) => {
  const project = await app.core.projects.create({ name: 'Weather station' })
  const assembly = JSON.stringify({
    contract: 'tallvine.assembly.v1',
    sources: [
      { id: 'sensor', name: 'Sensor', location: 'project', directory: 'boards/sensor' },
      { id: 'base', name: 'Base', location: 'unresolved', provenance: { path: 'base.kicad_pcb' } },
    ],
    instances: [{ id: 's1', sourceId: 'sensor', name: 'Sensor 1' }],
  })
  await project.change((writer) => writer.write('tallvine.assembly.json', assembly))
  const call = async (name: string, args: object) => {
    const answer = await app.ask(`/tools/${name}`, { method: 'POST', json: { args, project: project.id } })
    return [answer.status, await answer.json()]
  }
  const board = { sourceId: 'sensor', manifestSha256: sha256(assembly) }
  const _board = { projectId: project.id, ...board }
  vi.useFakeTimers({ toFake: ['setTimeout'] }) // on a busy machine quick tools would be answered as jobs, too

  expect(await call('where', {})).toEqual([200, { result: { json: { board: '.' } } }])
  expect(await call('where', { of: 'member', board })).toEqual([
    200,
    { result: { json: { member: 'boards/sensor', _board } } },
  ])
  expect(await call('where', { board: { ...board, manifestSha256: sha256('older') } })).toMatchObject([
    200,
    { result: { isError: true, text: 'The boards of this project have changed. Choose the board again.' } },
  ])
  expect(await call('where', { board: 'Base' })).toMatchObject([
    200,
    { result: { isError: true, text: '"Base" has not been imported into the project.' } },
  ])
  expect(await call('wait', { turns: 0 })).toEqual([200, { result: { text: 'Waited', json: { turns: 0 } } }])
  expect(await call('refuse', { board })).toEqual([
    200,
    { result: { text: 'The board has no outline.', json: { _board }, isError: true } },
  ])
  expect(await call('plain', {})).toEqual([200, { json: { design: null } }])
  expect(await call('plain', { refuse: true })).toEqual([422, { error: 'No case yet.' }])
  expect(await call('wait', { turns: 'a few' })).toMatchObject([400, { error: { code: 'invalid_args' } }])
  expect(await call('unknown', {})).toMatchObject([404, { error: { code: 'tool_not_found' } }])

  const manifest = z.array(ToolManifestEntry).parse(await app.read('/tools/manifest'))
  expect(manifest[1]).toMatchObject({
    name: 'wait',
    longRunning: true,
    annotations: { readOnlyHint: false },
    inputSchema: { properties: { turns: { type: 'integer' }, board: { type: 'object' } }, required: ['turns'] },
  })
})

test('a long call goes on as a job that can be watched, cancelled, and found after a restart', async ({ app }) => {
  const project = await app.core.projects.create({ name: 'Timer' })
  const emit = vi.spyOn(app.core.events, 'emit')
  const start = async (name: string, args: object) => {
    const { jobId } = await app.read(`/tools/${name}`, { method: 'POST', json: { args, project: project.id } })
    return { jobId, read: async () => Job.parse(await app.read(`/jobs/${jobId}`)) }
  }

  const [waiting, failing, endless] = await Promise.all([
    start('wait', { turns: 1 }),
    start('refuse', { late: true }),
    start('wait', { turns: 2 }),
  ])
  // On a busy machine a call is answered before its tool has begun.
  await vi.waitFor(async () =>
    expect(await waiting.read()).toMatchObject({ kind: 'wait', status: 'running', progress: 0.5, note: 'Half way' }),
  )
  expect(await app.read(`/jobs/${endless.jobId}/cancel`, { method: 'POST' })).toEqual({ ok: true })
  expect(await app.read(`/jobs/${endless.jobId}/cancel`, { method: 'POST' })).toEqual({ ok: false })
  await vi.waitFor(async () => {
    end.emit('refuse')
    expect((await failing.read()).status).toBe('failed')
  })
  end.emit('wait')
  await vi.waitFor(async () => expect((await waiting.read()).status).toBe('done'))

  expect((await waiting.read()).result).toEqual({ text: 'Waited', json: { turns: 1 } })
  expect(await failing.read()).toMatchObject({ status: 'failed', error: 'The board has no outline.' })
  expect(await endless.read()).toMatchObject({ status: 'cancelled', result: null })
  const ends = emit.mock.calls.map(([event]) => event).filter((event) => /done|failed|cancelled/.test(event.topic))
  expect(ends).toEqual([
    { topic: 'job.cancelled', jobId: endless.jobId },
    { topic: 'job.failed', jobId: failing.jobId, error: 'The board has no outline.' },
    { topic: 'job.done', jobId: waiting.jobId, result: { text: 'Waited', json: { turns: 1 } } },
  ])

  const last = await start('wait', { turns: 2 })
  const next = await openCore({ ...app.core, tools })
  const found = next.jobs.list(project.id).map(({ id, status }) => [id, status])
  expect(found[0]).toEqual([last.jobId, 'failed'])
  expect(Object.fromEntries(found.slice(1))).toEqual({
    [waiting.jobId]: 'done',
    [failing.jobId]: 'failed',
    [endless.jobId]: 'cancelled',
  })
  app.core.jobs.cancel(last.jobId)
})

test('what several windows ask for at once is made once', async ({ app }) => {
  const { id } = await app.core.projects.create({ name: 'Timer' })
  const start = async (turns: number): Promise<unknown> =>
    (await app.read('/tools/wait', { method: 'POST', json: { args: { turns }, project: id } })).jobId
  const [first, second, other] = await Promise.all([start(3), start(3), start(4)])
  expect(second).toBe(first)
  expect(other).not.toBe(first)
  expect(await start(2)).not.toBe(await start(2))

  app.core.jobs.cancel(String(first))
  const next = await start(3)
  expect(next).not.toBe(first)
  expect(await start(3)).toBe(next)
  for (const job of app.core.jobs.list()) app.core.jobs.cancel(job.id)
})

test('minor work is listed only when it takes long', async ({ app: { core } }) => {
  const listed = () => core.jobs.list().map(({ status }) => status)
  const look = (work: () => Promise<unknown>) => core.jobs.start('look', null, work, { isMinor: true })
  expect(await look(async () => 'seen')).toMatchObject({ status: 'done', result: 'seen' })
  expect(listed()).toEqual([])
  await look(() => once(end, 'look'))
  expect(listed()).toEqual(['running'])
  end.emit('look')
  await vi.waitFor(() => expect(listed()).toEqual(['done']))
})
