/*
 * Finishes boards through the client of a served core, several of them in the sample project "USB
 * timer" after a change that brings about one outcome. Work starts with one call and goes on by
 * itself, so the tests poll until the session has an end. Then they look at its milestones and at
 * the acceptance checks, which are kept apart from the session and go stale when the sources
 * change. The last tests compare the lists of rules and stop work that hangs in a tool.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { parse, serialize } from '@orvenix/common/kicad/tree'
import type { AcceptRecord } from '@orvenix/model/board-checks'
import { expect, vi } from 'vitest'
import * as z from 'zod'
import { test, testWith } from '../../../../../tests/served-routes.ts'
import type { CoreClient } from '../../../../desktop/data/connection/client.ts'
import { PARITY_RULES, PCB_RULES, SCHEMATIC_RULES } from '../../board/checks/rules.ts'
import { RULES } from '../../design/board-measurements.ts'
import { closeCore, openCore } from '../../core.ts'
import { TOOLS } from '../../tools/index.ts'
import { verifyDrc, verifyErc } from '../../tools/pcb/checks.ts'
import { defineTool, type Tool } from '../../tools/tool.ts'

const samples = fileURLToPath(new URL('../../../samples', import.meta.url))

/**
 * Gives the session together with needsWork, so that one expectation can cover both. Until there
 * is an end, the expectation throws and waitFor asks again.
 */
const ended = (client: CoreClient, projectId: string) =>
  vi.waitFor(async () => {
    const { session, needsWork } = await client.getFinishIt(projectId)
    expect(session?.endedAt).toBeTruthy()
    return { ...session, needsWork }
  })

testWith({ samples })('a board is routed and finished until it changes', async ({ app: { client, core } }) => {
  const seen: string[] = []
  // Taken before the spy is set, and bound to its hub: the spy passes every event on, and through
  // core.events.emit it would call itself without end.
  const emit = core.events.emit.bind(core.events)
  vi.spyOn(core.events, 'emit').mockImplementation((event) => {
    if ('session' in event) {
      const { status, milestones } = event.session
      // Written down at once, as the same session object is changed by the next step. "finish_it."
      // is 10 characters long, so "finish_it.done" is noted as "done".
      seen.push([event.topic.slice(10), status, ...milestones.map((milestone) => milestone.status[0])].join(' '))
    }
    emit(event)
  })
  const { id = '' } = (await client.listProjects()).find(({ name }) => name === 'USB timer') ?? {}
  const board = parse(await client.readFile(id, 'board.kicad_pcb'))
  // Without tracks and vias the connections are open and the router has something to do. All else
  // on the board stays as it was.
  const unrouted = serialize(board.filter(([head]) => head !== 'segment' && head !== 'via'))
  await client.writeFile(id, 'board.kicad_pcb', unrouted)
  expect(await client.getFinishIt(id)).toEqual({ session: null, needsWork: true })

  const { session } = await client.startFinishIt(id)
  expect(await ended(client, id)).toMatchObject({ id: session.id, status: 'completed', error: null, needsWork: false })
  // One event for the start, two for each of the five milestones and one for the end make twelve.
  expect(seen).toEqual([
    'started running p p p p p',
    'progress running r p p p p',
    'milestone running d p p p p',
    'progress running d r p p p',
    'milestone running d d p p p',
    'progress running d d r p p',
    'milestone running d d d p p',
    'progress running d d d r p',
    'milestone running d d d d p',
    'progress running d d d d r',
    'milestone running d d d d d',
    'done completed d d d d d',
  ])
  // The route milestone is also done when nothing is open, so its status alone doesn't show that
  // tracks were laid.
  expect(await client.readFile(id, 'board.kicad_pcb')).toContain('(segment')
  // It came in with open connections.
  const measured = { used: true, baselineFailing: ['A8'], failing: [], mode: 'no-regression' }
  // A8 failed only before the work. The result counts as current as long as the sources stay as
  // they were measured.
  expect(await client.getBoardChecks(id)).toMatchObject({ ...measured, state: 'current', review: { state: 'pass' } })

  // Without the acceptance checks nothing is measured.
  await client.patchSettings({ boardChecksInFinishIt: false })
  await client.startFinishIt(id)
  expect(await ended(client, id)).toMatchObject({ status: 'completed' })
  // The second run completes as well but adds no record, so the one of the first run is still
  // alone.
  expect((await client.getBoardChecks(id)).history).toHaveLength(1)

  const settings = await client.readFile(id, 'board.kicad_pro')
  // One change each to the project settings, a schematic sheet and the board; undefined stands for
  // removing the file.
  const change = {
    'board.kicad_pro': settings.replace('"min_clearance": 0.15', '"min_clearance": 1'),
    'power.kicad_sch': undefined,
    'board.kicad_pcb': unrouted,
  }
  // Each change is taken back before the next one, so that every round begins with a finished
  // board and tests one file alone. The same text makes the board finished again: contents decide,
  // not the time of writing.
  for (const [path, text] of Object.entries(change)) {
    const before = await client.readFile(id, path)
    if (text) await client.writeFile(id, path, text)
    else await core.projects.get(id).change((writer) => writer.remove(path))
    // The session remains completed, as it tells how the work went. Only needsWork tells whether
    // that still holds.
    expect(await client.getFinishIt(id)).toMatchObject({ session: { status: 'completed' }, needsWork: true })
    expect(await client.getBoardChecks(id)).toMatchObject({ ...measured, state: 'stale', review: { state: 'stale' } })
    await client.writeFile(id, path, before)
    expect(await client.getFinishIt(id)).toMatchObject({ needsWork: false })
  }
})

/**
 * Changes a sheet and runs the schematic check just before the real board check, as somebody else
 * might during the work. The schematic report is then newer than the one that the first milestone
 * has judged, and belongs to other sources.
 */
const besideOthers: Tool = {
  ...verifyDrc,
  async run(args, at) {
    await at.project.change((writer) => writer.write('power.kicad_sch', '(kicad_sch)'))
    await verifyErc.run({}, at)
    return verifyDrc.run(args, at)
  },
}
// Only the board check is exchanged, found by identity; the other tools remain the real ones.
testWith({ samples, tools: TOOLS.map((tool) => (tool === verifyDrc ? besideOthers : tool)) })(
  'what others change and check meanwhile has not passed with it',
  async ({ app: { client } }) => {
    const { id = '' } = (await client.listProjects()).find(({ name }) => name === 'USB timer') ?? {}
    await client.startFinishIt(id)
    await ended(client, id)
    expect(await client.getBoardChecks(id)).toMatchObject({ used: true, state: 'stale' })
  },
)

testWith({ samples })('what nobody has checked is left for a person', async ({ app: { client } }) => {
  const { id = '' } = (await client.listProjects()).find(({ name }) => name === 'USB timer') ?? {}
  // A rule of the project's own, which the checks report as not checked. The review may then not
  // pass, even if nothing else was found.
  await client.writeFile(id, 'board.kicad_dru', '(version 1) (rule wide (constraint track_width (min 3mm)))')
  await client.startFinishIt(id)
  expect((await ended(client, id)).milestones?.at(-1)).toMatchObject({
    status: 'skipped',
    label: 'Review and settle findings: not all was checked',
    note: expect.stringContaining('rules in board.kicad_dru were not checked') as string,
  })
  expect(await client.getBoardChecks(id)).toMatchObject({ review: { state: 'errors' } })
  // Exactly one warning: the order, too, must tell that something was left unchecked.
  expect((await client.projectOrder(id)).warnings).toEqual([expect.stringContaining('were not checked')])
})

/**
 * Two boards, so that the agent has to ask which one is meant before it can begin.
 */
const boards = { 'a.kicad_pcb': '(kicad_pcb)', 'b.kicad_pcb': '(kicad_pcb)' }
// Each row has the end of the test's name, the files of the project and the end that its session
// must come to. In both the run is over before the work itself begins, and the session must not
// stay active.
test.for<[string, Record<string, string>, object]>([
  ['there is no board', {}, { status: 'failed', error: expect.stringContaining('no board') }],
  ['it is stopped while it asks for the board', boards, { status: 'stopped', error: null }],
])('it ends with its run, also before the work begins: %s', async ([, files, end], { app: { client } }) => {
  const { id } = await client.createProject('Timer')
  for (const [path, text] of Object.entries(files)) await client.writeFile(id, path, text)
  const { session } = await client.startFinishIt(id)
  // Without files the run ends by itself. With two boards it waits for an answer, and the stop may
  // come only once the question is in the chat, or another moment would be tested.
  if (Object.keys(files).length > 0) {
    await vi.waitFor(async () => {
      expect((await client.listMessages(session.threadId)).at(-1)?.parts.at(-1)).toMatchObject({ type: 'question' })
    })
    await client.stopFinishIt(id)
  }
  expect(await ended(client, id)).toMatchObject(end)
})

testWith({ samples })(
  'a board without all parts of its schematic is not finished',
  async ({ app: { client, core } }) => {
    const { id = '' } = (await client.listProjects()).find(({ name }) => name === 'USB timer') ?? {}
    const board = parse(await client.readFile(id, 'board.kicad_pcb'))
    // Strings keep their quotes in the parsed tree, and JSON escapes these once more. The text
    // therefore matches the reference R5 as a whole, and not R50.
    const isR5 = (item: unknown) => JSON.stringify(item).includes('"\\"Reference\\"","\\"R5\\""')
    await client.writeFile(id, 'board.kicad_pcb', serialize(board.filter((item) => !isR5(item))))
    await client.startFinishIt(id)
    const { status, milestones, needsWork } = await ended(client, id)
    expect({ status, needsWork }).toEqual({ status: 'failed', needsWork: true })
    // The second milestone is build. A missing part fails it without breaking off the work, so the
    // later milestones still run.
    expect(milestones?.[1]).toMatchObject({
      status: 'failed',
      note: expect.stringContaining('lacks 1 part') as string,
    })
    expect(await client.getBoardChecks(id)).toMatchObject({ failing: ['A4'], review: { state: 'open' } })

    // What nobody has looked at hasn't passed.
    await core.projects.get(id).change((writer) => writer.remove('board.kicad_sch'))
    await client.startFinishIt(id)
    await ended(client, id)
    // Read from the disk for the status of each single check. The first record has to be that of
    // the second run, since A4 is no longer failing in it.
    const stored = JSON.parse(await readFile(join(core.home, 'board-checks.json'), 'utf8')) as Record<string, Measured>
    const statuses = stored[id]?.records[0]?.results.map(({ status: result }) => result)
    expect(statuses?.slice(0, 5)).toEqual(['na', 'na', 'na', 'na', 'pass'])
    expect(await client.getBoardChecks(id)).toMatchObject({ failing: [], unmeasured: ['A1', 'A2', 'A3', 'A4'] })
  },
)

/**
 * Only what the test reads of the stored file; the cast checks nothing.
 */
interface Measured {
  records: AcceptRecord[]
}

test('the acceptance checks ask about every rule of the reports, each once', () => {
  const rules = [...PCB_RULES, ...PARITY_RULES, ...SCHEMATIC_RULES]
  // Sorted lists with duplicates kept: a rule that is missing, or asked about twice, makes them
  // differ.
  expect(Object.values(RULES).flat().toSorted()).toEqual(rules.toSorted())
})

/** Never comes to an end by itself. */
const inspect = defineTool({
  name: 'pcb_inspect',
  toolset: 'pcb',
  title: 'Inspect',
  description: 'Inspects.',
  args: z.looseObject({}),
  answer: z.object({}),
  readOnly: true,
  // An abort rejects the wait, so that a stop takes effect at once and not after a minute.
  run: (_args, { signal }) => setTimeout(60_000, {}, { signal }),
})

testWith({ tools: [inspect] })(
  'it can be stopped and started again, and a crash leaves nothing running',
  async ({ app }) => {
    const { client, core } = app
    const { id: projectId } = await client.createProject('Timer')
    const { session } = await client.startFinishIt(projectId)
    // The active session is returned, and no second chat is created for it.
    expect((await client.startFinishIt(projectId)).session.id).toBe(session.id)
    expect(await client.listThreads()).toHaveLength(1)
    // The build milestone asks for the parts and hangs in the inspection, so the session is sure
    // to stay there until it is stopped.
    const atWork = () =>
      vi.waitFor(async () => expect((await client.getFinishIt(projectId)).session?.currentMilestone).toBe('build'))
    await atWork()
    await client.stopFinishIt(projectId)
    expect(await ended(client, projectId)).toMatchObject({ status: 'stopped', currentMilestone: 'build', runId: null })
    expect((await client.getThread(session.threadId)).run).toMatchObject({ status: 'aborted' })

    // A stopped session is over: the next start begins a new one instead of going on with it.
    expect((await client.startFinishIt(projectId)).session.id).not.toBe(session.id)
    await atWork() // from here on it saves nothing more, as if it had crashed
    // The copy shares the home of the first core, which is still open. The new core reads the
    // running session from there and ends it as failed when it starts.
    const next = await openCore({ ...core })
    expect(await next.finishIt.state(next.projects.get(projectId))).toMatchObject({ session: { status: 'failed' } })
    await closeCore(next)
  },
)
