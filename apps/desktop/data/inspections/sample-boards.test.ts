/*
 * Runs the inspections against a real core service with sample projects, rather than against
 * made-up replies. Tools are called through `runTool`, and the inspections then read what they
 * left behind. The tests cover how outputs age when a source file changes, the separate outputs of
 * a member board, a routing run from start to application, the trash, comments, and a project
 * copied from the catalog. Each test gets its own core from the `client` fixture, so edits to a
 * sample don't reach the next test.
 */
import { test as base, expect, vi } from 'vitest'
import { startCore } from '../../../../tests/core-process.ts'
import { inspectAssemblyBoard, inspectAssemblyBoardModel, inspectAssemblyPcbCheck } from './assembly-boards.ts'
import { inspectAssemblyCheckSummaries, inspectAssemblyModelSummaries } from './assembly-summaries.ts'
import { inspectBoardModelRevision, inspectPcbCheckRevision, inspectPcbPreviewRevision } from './board-revisions.ts'
import { CoreClient } from '../connection/client.ts'
import { captureKeptOutput } from './kept-outputs.ts'
import { inspectPcbParts } from './pcb-inspection.ts'
import { inspectPcbOutline } from './pcb-outline.ts'
import { inspectRouteReview } from './route-review.ts'
import {
  captureAssemblySchematicInspection,
  inspectAssemblySchematicPreview,
  inspectRootSchematicPreview,
} from './schematic-inspection.ts'
import { runTool } from '../connection/run-tool.ts'
import { pcbToolJson } from './tool-reply.ts'

/** The client of a core service with the sample projects. */
const test = base.extend<{ client: CoreClient }>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  client: async ({}, provide) => {
    // What stands before `provide` sets the test up, and what follows it runs once the test has
    // ended, so the core must be stopped last.
    const core = await startCore({ samples: true })
    await provide(new CoreClient({ baseUrl: core.url, token: core.token }))
    await core.stop()
  },
})

/**
 * Relies on the exact spelling in the sample's project file. If that text changed, the replacement
 * would do nothing and the rule case would compare an unedited file.
 */
const withRule = (text: string) => text.replace('"min_clearance": 0.15', '"min_clearance": 0.14')

const OUTPUTS = ['render_pcb_svg', 'render_schematic_svg', 'render_glb', 'verify_drc']

/**
 * An unknown name gives an empty id, so a renamed sample shows up as a failure in the first call
 * that uses it.
 */
async function sample(client: CoreClient, name: string): Promise<string> {
  const project = (await client.listProjects()).find((candidate) => candidate.name === name)
  return project?.id ?? ''
}

test('what the tools have made of a board is current until the board changes', async ({ client }) => {
  const id = await sample(client, 'USB timer')
  // The order is PCB drawing, schematic drawing, 3D model, PCB check. The expected lists below
  // depend on it.
  const states = async () => [
    await inspectPcbPreviewRevision(client, id),
    (await inspectRootSchematicPreview(client, id)).state,
    await inspectBoardModelRevision(client, id),
    await inspectPcbCheckRevision(client, id),
  ]
  expect(await states()).toEqual(['untracked', 'missing-preview', 'untracked', 'missing-report'])
  for (const tool of OUTPUTS) await runTool(client, tool, { projectId: id }, 'The tool has not ended.')
  expect(await states()).toEqual(['matches-source', 'source-unchanged', 'source-unchanged', 'source-unchanged'])

  const { parts } = await inspectPcbParts(client, id, { reference: 'U1' })
  expect(parts).toMatchObject([{ ref: 'U1', flipped: false }])
  expect(await inspectPcbOutline(client, id)).toMatchObject({ editable: false, reason: expect.any(String) as string })

  const pcb = await client.readFile(id, 'board.kicad_pcb')
  // One more line break leaves the design as it was but changes the file's bytes, which is enough
  // to outdate what was made from the PCB. The schematic drawing stays current, because it has
  // another source.
  await client.writeFile(id, 'board.kicad_pcb', `${pcb}\n`)
  expect(await states()).toEqual(['source-changed', 'source-unchanged', 'source-changed', 'source-changed'])
  expect(await captureKeptOutput(client, id, 'pcb-preview')).toMatchObject({ keptAt: expect.any(String) as string })
})

// `String` returns the text as it is, so the first row writes the notes back unedited. The three
// states come from the revision inspection, the project status and the project order, in that
// order. They use different words for one fact: after a rule change they say "checked-otherwise",
// "unverified" and "stale".
test.for<[what: string, path: string, edit: (text: string) => string, ...states: string[]]>([
  ['nothing', 'NOTES.md', String, 'source-unchanged', 'source-unchanged', 'pass'],
  ['the PCB', 'board.kicad_pcb', (text) => `${text}\n`, 'source-changed', 'source-changed', 'stale'],
  ['a rule', 'board.kicad_pro', withRule, 'checked-otherwise', 'unverified', 'stale'],
  ['a sheet', 'power.kicad_sch', (text) => `${text}\n`, 'checked-otherwise', 'unverified', 'stale'],
])('all say the same of a check after a change of %s', async ([, path, edit, ...states], { client }) => {
  const id = await sample(client, 'USB timer')
  await runTool(client, 'verify_drc', { projectId: id }, 'The tool has not ended.')
  await client.writeFile(id, path, edit(await client.readFile(id, path)))
  const { boards } = await client.getProjectStatus(id)
  const { checks } = await client.projectOrder(id)
  expect([await inspectPcbCheckRevision(client, id), boards[0]?.checks.state, checks.drc]).toEqual(states)
})

test('a member board has outputs of its own', async ({ client }) => {
  const projectId = await sample(client, 'Weather station')
  const boards = await client.inspectBoardSources(projectId)
  // The manifest's digest is part of the board's identity, so it is taken from the sources just
  // read and used for each call below.
  const board = { sourceId: 'sensor', manifestSha256: boards.manifestSha256 ?? '' }
  for (const tool of OUTPUTS) await runTool(client, tool, { projectId, board }, 'The tool has not ended.')
  const { parts, partCount } = await inspectAssemblyBoard(client, projectId, board)
  expect(parts).toHaveLength(partCount)
  expect((await inspectAssemblyBoardModel(client, projectId, board)).state).toBe('source-unchanged')
  expect((await inspectAssemblyPcbCheck(client, projectId, board)).state).toBe('source-unchanged')
  expect((await inspectAssemblySchematicPreview(client, projectId, board)).state).toBe('source-unchanged')
  const inspected = await client.callTool('schematic_inspect', { projectId, board })
  expect(captureAssemblySchematicInspection(inspected, projectId, board)._board).toEqual({ projectId, ...board })

  const states = (summaries: { state: string }[]) => summaries.map(({ state }) => state)
  // One entry for each board of the assembly. The tools ran for the sensor alone, so the first
  // board still lacks its receipt, and the sensor's outputs aren't credited to it.
  expect(states(await inspectAssemblyModelSummaries(client, projectId, boards))).toEqual([
    'missing-receipt',
    'source-unchanged',
    'unavailable',
  ])
  expect(states(await inspectAssemblyCheckSummaries(client, projectId, boards))).toEqual([
    'missing-report',
    'source-unchanged',
    'unavailable',
  ])
})

test('a routing run is followed, reviewed and applied', async ({ client }) => {
  const projectId = await sample(client, 'Word clock')
  // The sample brings routing runs with it, so a new one is recognised by the list growing beyond
  // this count.
  const { length: before } = await client.listRouteRuns(projectId)
  // Not awaited yet, so that the run can be looked up in the list without first waiting for the
  // tool to end.
  const route = runTool(client, 'route_run', { projectId }, 'The run has not ended.')
  // `vi.waitFor` tries again as long as the callback throws. The error thus means "not yet", and
  // the first entry taken afterwards is the newest run.
  const [run] = await vi.waitFor(async () => {
    const runs = await client.listRouteRuns(projectId)
    if (runs.length === before) throw new Error('There are only the runs that came with the sample.')
    return runs
  })
  const runId = run?.id ?? ''
  await route
  expect(await client.getRouteRun(runId)).toMatchObject({ projectId, status: 'completed' })
  expect((await client.routeFrames(runId)).length).toBeGreaterThan(1)
  const review = await inspectRouteReview(client, projectId, runId)
  expect(review).toMatchObject({ canApply: true, applied: false, warnings: [] })
  // Applying names the PCB that the review was based on, so that a board changed in between isn't
  // overwritten.
  const expected = { expectedPcbRevision: review.expectedPcbRevision }
  await runTool(client, 'route_apply', { projectId, runId, ...expected }, 'The run could not be applied.')
  // An applied run can't be applied again, since its state is neither "manual" nor "pending" any
  // more.
  expect(await inspectRouteReview(client, projectId, runId)).toMatchObject({ canApply: false, applied: true })

  // The saved PCB is now the routed one. A second run produces a candidate with the digest it
  // started from, which the review reports as nothing to route.
  const { runId: idle } = pcbToolJson(await runTool(client, 'route_run', { projectId }, 'The run has not ended.'))
  const nothing = await inspectRouteReview(client, projectId, String(idle))
  expect(nothing).toMatchObject({ canApply: false, reason: 'There was nothing to route: this is the saved PCB.' })
})

test('outputs move into the trash and back, and comments are settled', async ({ client }) => {
  const id = await sample(client, 'USB timer')
  await runTool(client, 'render_pcb_svg', { projectId: id }, 'The tool has not ended.')
  // Moving takes two steps: the review hands out a token for each file, and the move has to give
  // it back with the path.
  const { files } = await client.reviewOutputTrash(id, ['renders/pcb.svg'])
  const reviewed = files.map(({ path, token = '' }) => ({ path, token }))
  expect(await client.moveOutputsToTrash(id, reviewed)).toMatchObject({ results: [{ ok: true }] })
  const trash = await client.listOutputTrash(id)
  expect(trash.files).toMatchObject([{ path: 'renders/pcb.svg' }])
  // Restoring goes by the ids of the trash entries, not by the paths of the files.
  const ids = trash.files.map((file) => file.id)
  expect(await client.restoreOutputTrash(id, ids)).toMatchObject({ results: [{ ok: true, path: 'renders/pcb.svg' }] })

  const { comment } = await client.pinComment(id, { question: 'Why 10k?', anchor: { view: 'pcb', ref: 'R1' } })
  await client.patchComment(id, comment.id, { status: 'resolved' })
  const { comments } = await client.listComments(id)
  expect(comments.find((candidate) => candidate.id === comment.id)).toMatchObject({ status: 'resolved' })
})

test('a project of the catalog is copied, and its board finished', async ({ client }) => {
  expect(await client.getOpenSource('orvenix/usb-timer')).toMatchObject({ slug: 'usb-timer' })
  expect((await fetch(client.openSourcePreviewUrl('orvenix/usb-timer'))).status).toBe(200)
  const { project } = await client.remixOpenSource('orvenix/usb-timer')
  const { session } = await client.startFinishIt(project.id, { agentId: 'claude' })
  expect(session).toMatchObject({ projectId: project.id, endedAt: null })
  await client.stopFinishIt(project.id)
  // Asks the core anew at each call, so that the wait below sees the session's later state and not
  // the one returned at the start.
  const latest = async () => (await client.getFinishIt(project.id)).session
  // The stop may be answered before the session has ended, so its status is polled. The id shows
  // that it is still the same session.
  await vi.waitFor(async () => expect(await latest()).toMatchObject({ id: session.id, status: 'stopped' }))
})
