/*
 * Has a test core finish a board with checks and an inspection of its own, so that each test
 * decides what is found and how long it takes. The checks read two shared variables when they are
 * called, and these are reset before each test. A helper creates the project, starts and stops the
 * work over the routes and waits for its end. The tests then compare the session, its milestones,
 * its events and its chat.
 */
import { readFile } from 'node:fs/promises'
import { setTimeout } from 'node:timers/promises'
import { type FinishItSession, FinishItState } from '@orvenix/model/finish-it'
import { beforeEach, expect, vi } from 'vitest'
import * as z from 'zod'
import { testWith, type TestApp } from '../../../../tests/core-app.ts'
import type { Finding } from '../board/findings.ts'
import { closeCore, openCore } from '../core.ts'
import { defineTool } from '../tools/tool.ts'

/** What the checks find. */
let violations: Finding[]
/**
 * How long a check takes, in milliseconds. A long one keeps the work under way until a test stops
 * it.
 */
let checkMs: number
beforeEach(() => {
  violations = []
  checkMs = 0
})

/**
 * Like a real check, it writes its findings to a report in the project and answers with the path
 * alone. The wait follows the signal, so that a stop needn't sit it out.
 */
const verify = (name: string, report: string) =>
  defineTool({
    name,
    toolset: 'verify',
    title: 'Check',
    description: 'Checks.',
    args: z.object({}),
    async run(_args, { project, signal }) {
      await setTimeout(checkMs, undefined, { signal })
      await project.change((draft) => draft.write(report, JSON.stringify({ violations })))
      return { path: report }
    },
  })
const inspect = defineTool({
  name: 'pcb_inspect',
  toolset: 'pcb',
  title: 'Inspect',
  description: 'Inspects.',
  args: z.looseObject({}),
  readOnly: true,
  // With a total of 0 the work would be declined, as a board without parts can't be finished.
  run: async () => ({ revision: '', results: { components: { rows: [], total: 3 } } }),
})
const test = testWith({
  tools: [verify('verify_drc', 'reports/drc.json'), verify('verify_erc', 'reports/erc.json'), inspect],
})

/**
 * The project gets a board but no schematic, which is why the first milestone is skipped in these
 * tests.
 */
async function timer({ core, read }: TestApp) {
  const project = await core.projects.create({ name: 'Timer' })
  const lamp = await readFile('apps/core/src/board/fixtures/lamp.kicad_pcb')
  await project.change((draft) => draft.write('board.kicad_pcb', lamp))
  const path = `/projects/${project.id}/finish-it`
  const state = async () => FinishItState.parse(await read(path))
  return {
    project,
    state,
    start: async (): Promise<FinishItSession> => (await read(path, { method: 'POST', json: {} })).session,
    stop: () => read(`${path}/stop`, { method: 'POST' }),
    // Starting returns while the work goes on. The expectation throws until the session has an
    // end, and waitFor tries again.
    ended: () =>
      vi.waitFor(async () => {
        const { session, needsWork } = await state()
        expect(session?.endedAt).toBeTruthy()
        return { ...session, needsWork }
      }),
  }
}

test('a board is finished until it changes, and everybody can follow', async ({ app }) => {
  const seen: string[] = []
  // Events are only noted here and go no further. Each becomes a line at once, because the session
  // changes in place afterwards. The topic loses "finish_it.", its first 10 characters, and each
  // milestone shrinks to the first letter of its status: "milestone running s d p p p" has one
  // skipped, one done and three pending.
  vi.spyOn(app.core.events, 'emit').mockImplementation((event) => {
    if (!('session' in event)) return
    const { status, milestones } = event.session
    seen.push([event.topic.slice(10), status, ...milestones.map((milestone) => milestone.status[0])].join(' '))
  })
  const { project, start, ended, state } = await timer(app)
  expect(await state()).toEqual({ session: null, needsWork: true })
  const { threadId } = await start()
  expect(await ended()).toMatchObject({ status: 'completed', threadId, error: null, needsWork: false })
  expect(seen).toEqual([
    'started running p p p p p',
    'progress running r p p p p',
    'milestone running s p p p p',
    'progress running s r p p p',
    'milestone running s d p p p',
    'progress running s d r p p',
    'milestone running s d d p p',
    'progress running s d d r p',
    'milestone running s d d d p',
    'progress running s d d d r',
    'milestone running s d d d d',
    'done completed s d d d d',
  ])
  // Other contents give another revision. The session stays completed, but it no longer speaks for
  // this board.
  await project.change((draft) => draft.write('board.kicad_pcb', '(kicad_pcb (version 20241229))'))
  expect(await state()).toMatchObject({ session: { status: 'completed' }, needsWork: true })
})

test('what the guide cannot settle is left for the user, and is no success', async ({ app }) => {
  // A clearance error is neither a missing part nor an open connection, so build and route are
  // done. It fails the check after them, and the review, which judges the same findings again.
  violations = [{ type: 'clearance', severity: 'error', description: 'Two tracks touch.', items: [] }]
  const { start, ended } = await timer(app)
  const { threadId } = await start()
  const session = await ended()
  expect(session).toMatchObject({ status: 'failed', error: 'One error is left for you.', needsWork: true })
  expect(session.milestones?.map(({ status }) => status)).toEqual(['skipped', 'done', 'done', 'failed', 'failed'])
  const [, answer] = await app.read(`/threads/${threadId}/messages`)
  expect(answer.contentMd).toMatch(/error: Two tracks touch\.[^]*One error is left for you\.$/)
})

test('it can be stopped and started again, and a crash leaves nothing running', async ({ app }) => {
  checkMs = 60_000
  const { project, start, stop, ended, state } = await timer(app)
  const { id, threadId } = await start()
  // While a session is active, another start returns it before a chat would be created, so there
  // is still one chat.
  expect((await start()).id).toBe(id)
  expect(app.core.threads.list()).toHaveLength(1)
  await vi.waitFor(async () => expect((await state()).session?.currentMilestone).toBe('route'))
  await stop()
  expect(await ended()).toMatchObject({ id, status: 'stopped', currentMilestone: 'route', runId: null })
  expect(await app.read(`/threads/${threadId}`)).toMatchObject({ run: { status: 'aborted' } })

  expect((await start()).id).not.toBe(id)
  // A second core on the same home finds the session stored as running. Nobody works on it there,
  // so it is ended as failed.
  const next = await openCore({ ...app.core })
  expect(await next.finishIt.state(next.projects.get(project.id))).toMatchObject({ session: { status: 'failed' } })
  await closeCore(next)
})
