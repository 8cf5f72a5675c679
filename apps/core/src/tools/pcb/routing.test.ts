import { execFileSync } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parse, serialize } from '@orvenix/common/kicad/tree'
import { routeFramesPath, RouteStatus } from '@orvenix/model/route-runs'
import { type RouteProgressKind, RouteRunLine } from '@orvenix/model/routing'
import { expect, vi } from 'vitest'
import * as z from 'zod'
import { type TestApp, testWith } from '../../../../../tests/served-routes.ts'
import { inspectRouteReview } from '../../../../desktop/data/inspections/route-review.ts'
import { runTool } from '../../../../desktop/data/connection/run-tool.ts'
import { pcbToolJson } from '../../../../desktop/data/inspections/tool-reply.ts'
import { Board } from '../../projects/boards.ts'
import { Recording } from '../../design/route-runs.ts'
import type { Project } from '../../projects/project.ts'
import { routeRun, routeStatus } from './routing.ts'

const test = testWith({ samples: fileURLToPath(new URL('../../../samples', import.meta.url)) })
const PCB = 'board.kicad_pcb'
const PROJECT = 'board.kicad_pro'

/** The USB timer without its tracks. */
async function unrouted({ client }: TestApp) {
  const { id = '' } = (await client.listProjects()).find(({ name }) => name === 'USB timer') ?? {}
  const board = parse(await client.readFile(id, PCB))
  await client.writeFile(id, PCB, serialize(board.filter(([head]) => head !== 'segment' && head !== 'via')))
  return id
}

test('agents hear which nets are still open', () => {
  const run = {
    runId: 'r',
    changed: true,
    tracks: 2,
    vias: 0,
    lifted: 0,
    reasons: [],
    shorts: [],
    notes: [],
    drawing: 'a.svg',
  }
  const says = (open: string[]) =>
    routeRun.forAgents?.({ ...run, complete: ['SDA'], open }, { args: {}, project: {} as Project })
  expect(says(['GND'])).toMatch(/^Still open: GND\./)
  expect(says([])).toMatch(/^All nets are joined\./)
})

test('a board is routed beside the saved one, which a user can then replace', async ({ app }) => {
  const { client } = app
  const projectId = await unrouted(app)
  const check = async () => pcbToolJson(await runTool(client, 'verify_drc', { projectId }, 'unfinished')).counts
  expect(await check()).toMatchObject({ errors: expect.any(Number) })
  expect(await check()).not.toEqual({ errors: 0, warnings: 0 })
  const saved = await client.readFile(projectId, PCB)

  const { runId, tracks } = pcbToolJson(await runTool(client, 'route_run', { projectId }, 'unfinished')) as {
    runId: string
    tracks: number
  }
  expect(await client.readFile(projectId, PCB)).toBe(saved)
  expect((await client.listRouteRuns(projectId))[0]).toMatchObject({
    id: runId,
    status: 'completed',
    candidate: { available: true },
    result: { state: 'complete', open: [] },
  })
  const lines = z.array(RouteRunLine).parse(await client.routeFrames(runId, 0))
  const frames = lines.filter((line) => line.kind === 'frame')
  expect(frames.map(({ seq }) => seq)).toEqual(frames.map((_, index) => index))
  const rest = await client.routeFrames(runId, frames.length - 1)
  expect(rest.map(({ kind }) => kind)).toEqual(['meta', 'static', 'frame', 'result'])

  const review = await inspectRouteReview(client, projectId, runId)
  expect(review).toMatchObject({ canApply: true, applied: false, openNets: [] })
  expect(review.quality).toMatch(/^(\d+) of \1 nets routed\n\d+ mm of track in \d+ segments\n\d+ vias$/)
  const apply = () =>
    client.callTool('route_apply', { projectId, runId, expectedPcbRevision: review.expectedPcbRevision })
  const told = async () => {
    const answer = RouteStatus.parse(pcbToolJson(await client.callTool('route_status', { projectId, runId })))
    return (await routeStatus.forAgents?.(answer, { args: {}, project: app.core.projects.get(projectId) }))?.split('\n')
  }
  expect(await told()).toEqual(['The run is completed.', 'Its board can be saved with route_apply.'])
  // Under other rules it has to be routed again.
  const settings = await client.readFile(projectId, PROJECT)
  await client.writeFile(projectId, PROJECT, settings.replace('"clearance": 0.2', '"clearance": 0.3'))
  expect(await apply()).toMatchObject({ result: { isError: true, text: expect.stringContaining('rules') as string } })
  expect(await inspectRouteReview(client, projectId, runId)).toMatchObject({ canApply: false })
  await client.writeFile(projectId, PROJECT, settings)
  pcbToolJson(await apply())
  expect(await client.readFile(projectId, PCB)).toBe(await client.readFile(projectId, review.candidatePath))
  expect((await client.readFile(projectId, PCB)).match(/\(segment\b/g)).toHaveLength(tracks)
  const applied = await inspectRouteReview(client, projectId, runId)
  expect(applied).toMatchObject({ canApply: false, applied: true })
  expect(await client.readFile(projectId, applied.before ?? '')).toBe(saved)
  expect(await told()).toEqual(['The run is completed.', 'Its board is saved.'])
  expect(await check()).toEqual({ errors: 0, warnings: 0 })
  expect(await apply()).toMatchObject({ result: { isError: true } }) // the PCB is another now
  await client.writeFile(projectId, PCB, saved)
  expect(await inspectRouteReview(client, projectId, runId)).toMatchObject({ canApply: true, applied: false })
})

test.for([
  ['on another track', { x: 8, y: 5 }],
  ['where it has to be joined anew', { x: 12, y: 8 }],
] as const)(
  'a part that now lies %s takes its track along, and leaves what the designer had left open',
  async ([, position], { app: { client } }) => {
    const { id: projectId } = await client.createProject('Lamp')
    const pad = (number: number, x: number) =>
      `(footprint "Pad" (layer "F.Cu") (at ${x} 5) (property "Reference" "P${number}")
      (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net "A")))`
    const track = (id: string, from: string, to: string) =>
      `(segment (start ${from}) (end ${to}) (width 0.25) (layer "F.Cu") (net "A") (uuid "${id}"))`
    const drawn = [track('antenna', '4 5', '4 8'), track('guard', '2 1', '18 1')]
    const tracks = [track('line', '2 5', '10 5'), track('end', '10 5', '14 5'), ...drawn]
    await client.writeFile(
      projectId,
      PCB,
      `(kicad_pcb (version 20241229) (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user))
      (gr_rect (start 0 0) (end 20 10) (layer "Edge.Cuts") (stroke (width 0.1))) ${pad(1, 2)} ${pad(2, 14)} ${tracks.join(' ')})`,
    )
    const placements = [{ reference: 'P2', position }]
    pcbToolJson(await client.callTool('pcb_place', { projectId, placements }))
    const { runId } = pcbToolJson(await runTool(client, 'route_run', { projectId }, 'unfinished')) as { runId: string }
    const { candidatePath } = await inspectRouteReview(client, projectId, runId)
    const routed = await client.readFile(projectId, candidatePath)
    expect(['end', 'antenna', 'guard'].filter((id) => routed.includes(`"${id}"`))).toEqual(['antenna', 'guard'])
  },
)

test('the files of a run go with its record', async ({ app: { core } }) => {
  const project = await core.projects.create({ name: 'Timer' })
  for (let run = 1; run <= 21; run++) {
    core.routeRuns.begin(`run ${run}`, new Board(project), { startingPcbRevision: 'a'.repeat(64) })
    await project.change((writer) => writer.write(routeFramesPath(`run ${run}`), ''))
  }
  expect(core.routeRuns.list(project.id).map(({ id }) => id)).not.toContain('run 1')
  const kept = () => readdir(join(project.folder, '.orvenix/runs'))
  await vi.waitFor(async () => expect(await kept()).toHaveLength(20))
})

test.skipIf(process.platform !== 'linux')('a run ends on a full disk, too', async ({ app: { core } }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const project = await core.projects.create({ name: 'Timer' })
  core.routeRuns.begin('run', new Board(project), { startingPcbRevision: 'a'.repeat(64) })
  const allowFilesOf = (size: string) => execFileSync('prlimit', ['--pid', `${process.pid}`, `--fsize=${size}:`])
  allowFilesOf('0')
  try {
    core.routeRuns.update('run', { status: 'failed', error: 'No space is left on the disk.' })
  } finally {
    allowFilesOf('unlimited')
  }
  expect(core.routeRuns.get('run')).toMatchObject({ status: 'failed' })
})

test('a run can be cancelled, and leaves the board as it is', async ({ app }) => {
  const { client } = app
  const projectId = await unrouted(app)
  const running = runTool(client, 'route_run', { projectId }, 'unfinished').then(pcbToolJson)
  const run = await vi.waitFor(async () => {
    const found = (await client.listRouteRuns(projectId)).find(({ status }) => status === 'running')
    if (!found) throw new Error('It has not begun yet.')
    return found
  })
  pcbToolJson(await client.callTool('route_cancel', { projectId, runId: run.id }))
  await expect(running).rejects.toThrow('The routing was cancelled.')
  const cancelled = { status: 'interrupted', candidate: { available: false } }
  await vi.waitFor(async () => expect(await client.getRouteRun(run.id)).toMatchObject(cancelled))
  expect((await client.routeFrames(run.id)).at(-1)).toMatchObject({
    kind: 'error',
    message: 'The routing was cancelled.',
  })
})

test('a long recording loses every second step, and stays a whole film', () => {
  const recording = new Recording(1200)
  const frame = (seq: number, kind: RouteProgressKind): RouteRunLine => ({
    kind: 'frame',
    runId: 'r',
    seq,
    event: { kind },
    elapsedMs: 0,
    shapes: [],
  })
  recording.add(frame(0, 'pass-start'))
  for (let seq = 1; seq < 30; seq++) recording.add(frame(seq, 'connection'))
  recording.add(frame(30, 'done'))
  const kept = recording.lines.map((line) => (JSON.parse(line) as { seq: number }).seq)
  expect(kept).toEqual([0, 1, 5, 9, 13, 17, 21, 25, 29, 30])
})
