/*
 * Sends the requests of the `answers` table to one app, in the table's order, and checks the
 * status and that the body parses with the row's record. Rows build on each other: ids taken from
 * earlier answers are filled into later paths, so what creates a thread or comment stands before
 * what reads it, and the deletions come after the reads. At the end the routes of `answers` and
 * `elsewhere` together are held against those the app serves, so a route that is added or removed
 * fails the test until a list follows.
 */
import { ProjectBoardSources } from '@orvenix/model/assembly'
import { BoardChecks } from '@orvenix/model/board-checks'
import { OpenCatalog, OpenCatalogEntry, OpenSourceRemixResult } from '@orvenix/model/catalog'
import { BoardComment, SavedComment } from '@orvenix/model/comments'
import { CoreHealth, CoreStatusReport } from '@orvenix/model/core-service'
import { Device, PairingOffer, RemoteStatus } from '@orvenix/model/devices'
import { Hash } from '@orvenix/model/fields'
import { FinishItState } from '@orvenix/model/finish-it'
import { Job } from '@orvenix/model/jobs'
import { OutputReceipts } from '@orvenix/model/outputs'
import { ProjectOrder } from '@orvenix/model/orders'
import { PrivacyScreenState } from '@orvenix/model/privacy'
import { ProjectDetail, ProjectSummary } from '@orvenix/model/projects'
import { RouterCatalog } from '@orvenix/model/routers'
import { Settings } from '@orvenix/model/settings'
import { AuthState } from '@orvenix/model/sign-in'
import { ProjectShareSnapshot } from '@orvenix/model/sharing'
import { SpeechStatus } from '@orvenix/model/speech'
import { MessageRecord, RunRecord, ThreadRecord } from '@orvenix/model/threads'
import { ToolManifestEntry } from '@orvenix/model/tools'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import * as z from 'zod'
import { testWith } from '../../../tests/served-routes.ts'
import { createApp } from './server.ts'
import { defineTool } from './tools/tool.ts'

/**
 * `GET /jobs` has to answer with a non-empty list, and the call of this tool a row earlier is
 * there to leave a job behind.
 */
const look = defineTool({
  name: 'look',
  toolset: 'test',
  title: 'Look',
  description: 'Looks.',
  args: z.object({}),
  answer: z.object({ seen: z.boolean() }),
  readOnly: true,
  job: true,
  // It resolves at once, but `Result` accepts a `jobId` too, so the row doesn't depend on how fast
  // the call is.
  run: async () => ({ seen: true }),
})
/**
 * `as const` keeps the id a literal instead of a plain string. The row `POST /threads` names the
 * same id, so its thread belongs to this agent.
 */
const info = { id: 'claude' as const, displayName: 'Guide', installed: true, installHint: '', models: [] }
/**
 * The agent answers with one word and ends, so posting a message starts a run that needs no
 * outside program.
 */
const test = testWith({ tools: [look], agents: [{ info, run: async ({ say }) => say('Yes.') }] })

/**
 * One thread is answered with more than its record. The additions must be named here to be
 * checked; `run` may be absent.
 */
const Thread = ThreadRecord.extend({ runs: z.array(RunRecord), run: RunRecord.optional(), running: z.boolean() })
/** A job that takes its time, as on a busy computer, goes on by itself. */
const Result = z.union([z.object({ result: z.object({ json: z.unknown() }) }), z.object({ jobId: z.string() })])

/** Every route with the record of its answer; null where nothing is answered. They are asked in this order. */
const answers: [route: string, record: z.ZodType | null, body?: unknown][] = [
  ['GET /health', CoreHealth],
  ['GET /doctor', CoreStatusReport],
  ['GET /privacy', PrivacyScreenState],
  ['GET /routers', RouterCatalog],
  ['GET /v1/speech/status', SpeechStatus],
  ['PUT /v1/speech/cloud', null, { apiKey: 'key' }],
  ['DELETE /v1/speech/cloud', null],
  ['GET /v1/auth/state', AuthState],
  ['POST /v1/auth/login', AuthState, {}],
  ['POST /v1/auth/logout', null],
  ['GET /settings', Settings],
  ['PATCH /settings', Settings, { theme: 'dark' }],
  ['PUT /settings/agent-preference', Settings, { agentId: 'codex', model: null }],
  ['PUT /settings/agent-effort', Settings, { agentId: 'codex', effort: 'high' }],
  ['GET /projects', z.array(ProjectSummary).nonempty()],
  ['POST /projects', ProjectDetail, { name: 'Untitled idea', draft: true }],
  ['GET /projects/:id', ProjectDetail],
  ['PATCH /projects/:id', ProjectDetail, { name: 'Timer', manifest: { board: { layers: 4, widthMm: 50 } } }],
  ['GET /projects/import-github/destination', z.object({ path: z.string(), exists: z.boolean() })],
  ['GET /projects/:id/board-sources', ProjectBoardSources],
  ['GET /projects/:id/output-dependencies', z.object({ revision: Hash })],
  ['POST /projects/:id/output-receipts', OutputReceipts, { paths: ['renders/top.png'] }],
  ['GET /projects/:id/board-checks', BoardChecks],
  ['GET /projects/:id/order', ProjectOrder],
  ['GET /projects/:id/status', ProjectShareSnapshot],
  ['POST /projects/:id/share/preview', ProjectShareSnapshot],
  ['GET /projects/:id/finish-it', FinishItState],
  ['POST /projects/:id/finish-it/stop', z.object({ session: z.null() })],
  ['GET /projects/:id/notes', z.object({ content: z.string() })],
  ['PUT /projects/:id/notes', null, { content: '# Timer' }],
  ['POST /projects/:id/comments', SavedComment, { question: 'Why?', anchor: { view: 'pcb', ref: 'R1' } }],
  ['PATCH /projects/:id/comments/:comment', SavedComment, { answer: 'To limit the current.' }],
  ['GET /projects/:id/comments', z.object({ comments: z.array(BoardComment).nonempty() })],
  ['GET /opensource', OpenCatalog.extend({ projects: z.array(OpenCatalogEntry).nonempty() })],
  ['GET /opensource/projects/:owner/:slug', OpenCatalogEntry],
  ['POST /opensource/projects/:owner/:slug/remix', OpenSourceRemixResult],
  ['GET /tools/manifest', z.array(ToolManifestEntry).nonempty()],
  ['POST /tools/:name', Result, {}],
  ['GET /jobs', z.array(Job).nonempty()],
  ['GET /jobs/:id', Job],
  ['POST /jobs/:id/cancel', z.object({ ok: z.boolean() })],
  ['POST /threads', ThreadRecord, { agentId: 'claude' }],
  ['GET /threads', z.array(ThreadRecord).nonempty()],
  ['PATCH /threads/:id', ThreadRecord, { pinned: true }],
  ['POST /threads/:id/messages', MessageRecord, { content: 'Is it done?' }],
  ['GET /threads/:id/messages', z.array(MessageRecord).nonempty()],
  ['GET /threads/:id', Thread],
  ['GET /runs/live', z.array(z.object({ runId: z.string(), threadId: z.string(), startedAt: z.string() }))],
  ['GET /search/results', z.object({ titles: z.array(ThreadRecord), messages: z.array(z.unknown()) })],
  ['POST /threads/:id/abort', null],
  ['DELETE /threads/:id', null],
  ['DELETE /projects/:id', null],
  ['GET /v1/remote', RemoteStatus],
  ['POST /v1/devices/pair/start', PairingOffer],
  ['GET /v1/devices', z.array(Device)],
  ['POST /shutdown', null],
]

/** Tested where what they do is tested: they need a state, a form or a stream. */
const elsewhere = [
  'GET /events',
  'POST /routers/:id/install', // routers.test.ts
  'POST /routers/:id/cancel',
  'DELETE /routers/:id',
  'POST /mcp',
  'GET /projects/:id/output-trash',
  'POST /projects/:id/output-trash',
  'POST /projects/:id/output-trash/review',
  'POST /projects/:id/output-trash/restore',
  'DELETE /v1/devices/:id', // devices.test.ts
  'POST /v1/devices/pair/cancel',
  'POST /v1/remote/tailscale-serve',
  'POST /projects/:id/order', // order.test.ts
  'GET /projects/:id/shopping-list', // shopping.test.ts
  'POST /projects/:id/shopping-list',
  'POST /projects/:id/shopping-list/sync-bom',
  'POST /projects/:id/shopping-list/items',
  'PATCH /projects/:id/shopping-list/items/:item',
  'DELETE /projects/:id/shopping-list/items/:item',
  'GET /cloud/destinations',
  'GET /cloud/inventory',
  'POST /cloud/inventory',
  'POST /cloud/inventory/:item/adjust',
  'GET /projects/:id/share', // sharing.test.ts
  'PUT /projects/:id/share',
  'DELETE /projects/:id/share',
  'GET /projects/:id/contributions',
  'PUT /projects/:id/contributions/:source',
  'GET /shared-projects/:share',
  'GET /shared-projects/:share/status',
  'GET /cloud/status', // team-projects.test.ts
  'GET /cloud/team-projects',
  'GET /cloud/team-projects/:id/boards',
  'POST /cloud/team-projects/:id/boards/:board/import',
  'GET /dashboard', // pages.test.ts
  'GET /dashboard/inventory',
  'GET /dashboard/:key',
  'GET /dashboard/:key/inventory',
  'GET /come-in',
  'GET /share/:share',
  'GET /share/:share/:file',
  'GET /projects',
  'GET /projects/:id',
  'GET /projects/:id/shown/:file',
  'GET /web/:file',
  'POST /people/:id',
  'GET /invitations/:secret',
  'POST /invitations/:secret',
  'GET /sign-in',
  'POST /sign-in',
  'GET /opensource/preview/:owner/:slug',
  'GET /projects/:id/files/*',
  'GET /projects/:id/route-runs',
  'GET /route/runs/:id',
  'GET /route/runs/:id/frames',
  'PUT /projects/:id/files/*',
  'POST /projects/:id/promote',
  'POST /projects/:id/finish-it',
  'POST /projects/:id/sketches',
  'POST /projects/:id/adopt-board',
  'POST /projects/import-github',
  'POST /projects/open',
  'DELETE /threads/:id/messages/:message',
  'POST /threads/:id/approvals/:request',
  'POST /threads/:id/inputs/:request',
  'POST /v1/speech/transcribe',
  'POST /v1/speech/local/install',
]

test('every route answers with its record', async ({ app }) => {
  // Owner and slug are the same as in `ids` below, so the `/opensource` rows find this entry.
  const entry = { ownerSlug: 'mira', slug: 'timer', name: 'Timer', cloneUrl: '', previewUrl: '', id: 'mira/timer' }
  // `recursive` also creates the parent folder that `entry.json` goes into, so this must come
  // before the write.
  await mkdir(join(app.core.samples, 'catalog/mira/timer/project'), { recursive: true })
  await writeFile(join(app.core.samples, 'catalog/mira/timer/entry.json'), JSON.stringify(entry))
  // `GET /projects` expects a non-empty list before any row has created a project. The `:id` of
  // project rows stays this one, since the answer of `POST /projects` isn't kept.
  const project = await app.core.projects.create({ name: 'Timer' })
  // Two kinds of keys: the first piece of a path, which stands for its `:id`, and the names of
  // other parameters. The loop adds `threads`, `jobs` and `comment`.
  const ids: Record<string, string> = { projects: project.id, owner: 'mira', slug: 'timer', name: 'look' }

  for (const [route, record, json] of answers) {
    const [method = '', path = ''] = route.split(' ')
    // The path begins with a slash, so the first piece is empty and the second is the family:
    // `/projects/:id/notes` gives `projects`.
    const [, family = ''] = path.split('/')
    // `:id` goes first, by family; left to the second step it would be looked up as `id`, which
    // `ids` lacks, and become empty. In `/projects/:id/comments/:comment` the project's id is
    // filled in, then `ids.comment`.
    const address = path.replace(':id', ids[family] ?? '').replace(/:(\w+)/g, (_, name: string) => ids[name] ?? '')
    // The project's id is known only now, so the table can't hold this body and its `{}` goes
    // unused.
    const body = route === 'POST /tools/:name' ? { args: {}, project: project.id } : json
    const answer = await app.ask(address, { method, json: method === 'GET' ? undefined : body })
    // A 204 has no body, and parsing nothing as JSON would throw.
    const content = answer.status === 204 ? null : await answer.json()
    // The content is compared with itself, so only the status decides; it is there so that a
    // failure prints the route and what was answered.
    expect([route, answer.status, content]).toEqual([route, record ? 200 : 204, content])
    // Without a record there is nothing to parse, and `error` is undefined just as after a
    // successful parse.
    const { error } = record?.safeParse(content) ?? {}
    expect([route, error]).toEqual([route, undefined])

    // Later rows need these ids: a thread must be created before its messages are asked for, and
    // the jobs listed before one of them is fetched.
    if (route === 'POST /threads') ids['threads'] = content.id
    if (route === 'GET /jobs') ids['jobs'] = content[0].id
    // Both rows that save a comment answer with it; `content` is null after a 204, hence the `?.`.
    if (content?.comment) ids['comment'] = content.comment.id
  }

  // Entries for `ALL` name no single method, so they can't match a row and are left out.
  const served = createApp(app.core)
    .routes.filter(({ method }) => method !== 'ALL')
    .map(({ method, path }) => `${method} ${path}`)
  // Sorted lists are compared, not sets, so repetitions count: `GET /projects` stands in both
  // lists and must therefore be served twice.
  expect([...answers.map(([route]) => route), ...elsewhere].toSorted()).toEqual(served.toSorted())
})
