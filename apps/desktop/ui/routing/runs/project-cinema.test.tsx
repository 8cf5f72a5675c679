/*
 * Tests the routing view in a real browser page, in two ways. The first three tests run against a
 * core service with real project files, and follow a board from routing to applying and taking
 * back, the life of the bitmap under a film, and the saved drawing. The others use a core with
 * prepared answers, which brings about runs of chosen boards and states. Both stores are shared by
 * the whole page, so they are reset before each test.
 */
import type { RouteRunRecord } from '@orvenix/model/core-answers'
import type { RouteFrame } from '@orvenix/model/routing'
import { beforeEach, expect, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { seriousProblems } from '../../../../../tests/accessibility.ts'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { drawnProject } from '../../../../../tests/drawn-project.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { CoreProvider } from '../../../data/connection/provider.tsx'
import { routeEvents } from '../../state/route-events.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useCinemaStore } from '../playback/playback.ts'
import { CinemaTab } from './cinema-tab.tsx'
import { ProjectCinema } from './project-cinema.tsx'

beforeEach(async () => {
  // The second argument replaces the whole state instead of merging, so nothing of the previous
  // test stays behind.
  useUiStore.setState({ ...useUiStore.getInitialState(), canvasMode: true }, true)
  useCinemaStore.setState(useCinemaStore.getInitialState(), true)
  await page.viewport(1280, 720)
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const frame = page.getByRole('slider', { name: 'Routing frame' })
const dialog = page.getByRole('dialog', { name: 'Review routing candidate' })

/**
 * A footprint with a single pad, whose reference is P and the number. Pads with the same net name
 * are what the router has to connect.
 */
const pad = (number: number, x: number, y: number, net: string) =>
  `(footprint "Pad" (layer "F.Cu") (at ${x} ${y}) (property "Reference" "P${number}")
    (pad "1" smd rect (at 0 0) (size 1 1) (layers "F.Cu") (net "${net}")))`
/**
 * A board of 20 by 10 mm with three nets. For y = 2 it places P2 at x = 2 and P3 at x = 18, both
 * on N2; 4 and 6 give P4 to P7 in the same way.
 */
const PCB = `(kicad_pcb (version 20241229)
  (layers (0 "F.Cu" signal) (2 "B.Cu" signal) (25 "Edge.Cuts" user))
  (gr_rect (start 0 0) (end 20 10) (layer "Edge.Cuts") (stroke (width 0.1)))
  ${[2, 4, 6].map((y) => pad(y, 2, y, `N${y}`) + pad(y + 1, 18, y, `N${y}`)).join('\n')})`

test('a board is routed, the run played, and its result saved unless the board has changed', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Timer')
  // Reads the file itself, so the assertions check what is stored and not what the page shows.
  const saved = () => client.readFile(id, 'board.kicad_pcb')
  await client.writeFile(id, 'board.kicad_pcb', PCB)
  useUiStore.setState({ activeProjectId: id })
  await render(
    <CoreProvider client={client} route={routeEvents}>
      <main className="zq-canvas-main h-screen">
        <CinemaTab />
      </main>
    </CoreProvider>,
  )
  // Takes the name of the setup button, because it reads differently once a film is there. The
  // enabled review button marks the end of the run.
  const route = async (setup: string) => {
    await button(setup).click()
    await button('Start routing').click()
    await expect.element(button('Review candidate')).toBeEnabled()
  }
  await route('Set up routing')
  await expect.element(page.getByText(/^Grid router · complete · 0 unrouted nets/)).toBeVisible()

  ;(document.activeElement as HTMLElement).blur()
  const last = frame.element().getAttribute('max')
  // A doubled `[` is the keyboard syntax for one such key, while `]` stands for itself. So this
  // goes to frame 0, two forward and one back, which gives 1.
  await userEvent.keyboard('{Home}]][[')
  await expect.element(frame).toHaveValue('1')
  await userEvent.keyboard('{End}')
  await expect.element(frame).toHaveValue(last)
  expect(await seriousProblems()).toEqual([])

  await button('Review candidate').click()
  await expect.element(dialog).toHaveTextContent('All requested connections routed')
  // One more line break leaves the board as it is but changes the file, which is enough for the
  // candidate to be refused.
  const changed = `${PCB}\n`
  await client.writeFile(id, 'board.kicad_pcb', changed)
  await button('Apply candidate').click()
  await expect.element(dialog).toHaveTextContent('The saved PCB or routing inputs changed after this run.')
  expect(await saved()).toBe(changed)
  await button('Keep saved PCB').click()

  // The second run starts from the changed file, so its candidate fits the saved board and can be
  // applied.
  await route('New run')
  await button('Review candidate').click()
  await button('Apply candidate').click()
  await expect.element(dialog).toHaveTextContent('Candidate applied')
  expect(await saved()).not.toBe(changed)
  expect(await seriousProblems()).toEqual([])

  await button('Take it back…').click()
  await button('Work on it').click()
  await expect.element(button('Apply candidate')).toBeVisible()
  // Taking it back restores the file as it was just before the apply, with the added line break,
  // and not the first PCB.
  expect(await saved()).toBe(changed)
})

// In the first case nothing happens after the run; in the second its result is applied and drawn
// anew, so the saved drawing is already that of the routed board.
test.for([
  ['the board as it was', []],
  ['the board that it has made', ['route_apply', 'render_pcb_svg']],
] as const)('under a film lies %s, until it closes', async ([, then], { core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Timer')
  await client.writeFile(id, 'board.kicad_pcb', PCB)
  await client.callTool('render_pcb_svg', { projectId: id })
  await client.callTool('route_run', { projectId: id })
  const runId = (await client.listRouteRuns(id))[0]!.id
  // Only route_apply gets the runId; render_pcb_svg is called with the project alone.
  for (const tool of then) await client.callTool(tool, { projectId: id, ...(tool === 'route_apply' && { runId }) })
  useUiStore.setState({ activeProjectId: id })
  // The spies are set before rendering, so that the very first bitmap is counted.
  const [made, closed] = [vi.spyOn(window, 'createImageBitmap'), vi.spyOn(ImageBitmap.prototype, 'close')]
  const { unmount } = await render(
    <CoreProvider client={client} route={routeEvents}>
      <CinemaTab />
    </CoreProvider>,
  )
  // Exactly one bitmap may be made, and successfully. A second one or a failed attempt would
  // lengthen or change this list.
  await expect.poll(() => made.mock.settledResults.map(({ type }) => type)).toEqual(['fulfilled'])
  expect(closed).not.toHaveBeenCalled()
  await unmount()
  // The contexts are the objects on which close was called. Comparing them with the bitmap made
  // above shows that this very one was released, and once.
  await expect.poll(() => closed.mock.contexts).toEqual([made.mock.settledResults[0]?.value])
})

test('without a film the saved drawing stands there, and says whether it is still that of the board', async ({
  core,
}) => {
  const { client, projectId, read } = await drawnProject(core, 'render_pcb_svg')
  await render(
    <CoreProvider client={client} route={routeEvents}>
      <CinemaTab />
    </CoreProvider>,
  )
  const summary = page.getByRole('region', { name: 'Saved PCB routing reference' })
  await expect.element(summary).toHaveTextContent('Preview matches PCB')
  // The drawing stays as it is while the file gains a line break, so the match can no longer be
  // claimed.
  await client.writeFile(projectId, 'board.kicad_pcb', `${await read('board.kicad_pcb')}\n`)
  await expect.element(summary).toHaveTextContent('Unverified')
})

const board = { sourceId: 'sensor', manifestSha256: 'a'.repeat(64) }
/**
 * A completed run unless told otherwise. It has no startedAt, so the choice of runs shows its id.
 */
const run = (id: string, more: Partial<RouteRunRecord> = {}): RouteRunRecord => ({
  id,
  projectId: 'p',
  status: 'completed',
  router: 'qel_router',
  ...more,
})

/** The routing view of a core service that answers with these runs, each with a film of two frames. */
async function shown(runs: RouteRunRecord[], answers: Record<string, unknown> = {}, member?: typeof board) {
  // The same id as in the runs and the prepared answers, since the view checks whether its project
  // is the active one.
  useUiStore.setState({ activeProjectId: 'p' })
  const line = (runId: string, seq: number) =>
    JSON.stringify({
      kind: 'frame',
      runId,
      seq,
      event: { kind: 'attempt' },
      elapsedMs: 0,
      shapes: [{ k: 'trace', id: 1, layer: 0, net: 1, pts: [0, 0, 5, 5] }],
    } satisfies RouteFrame)
  const core = coreThat((request) => {
    // Answers given by the test come first, so a test can replace any of the usual ones below.
    if (request in answers) return answers[request]
    // `GET /route/runs/r1/frames` yields the id r1 and a film, `GET /route/runs/r1` the id alone.
    // Other requests don't match, and the empty array leaves both undefined.
    const [, id, isFilm] = /^GET \/route\/runs\/(\w+)(\/frames)?/.exec(request) ?? []
    // A film is sent as one JSON object per line, here with seq 0 and 1.
    if (id) return isFilm ? new Response(`${line(id, 0)}\n${line(id, 1)}`) : runs.find((one) => one.id === id)
    if (request === 'GET /projects/p/route-runs') return runs
    if (request === 'GET /projects/p') return { name: 'Timer', files: [{ path: 'board.kicad_pcb' }] }
    if (request === 'GET /tools/manifest') return [{ name: 'route_run' }, { name: 'route_cancel' }]
    if (request === 'GET /routers')
      return { routers: [{ id: 'qel_router', displayName: 'Grid', ready: true, strengths: [] }] }
    return {}
  })
  await render(<ProjectCinema projectId="p" scopeReady {...(member && { board: member })} />, core.options)
  return core
}

test('runs of another board, or of an earlier state of the assembly, are not shown', async () => {
  const older = { ...board, manifestSha256: 'b'.repeat(64) }
  // r4 names no board and r3 another manifest, so r2 is the first run that fits and the one to be
  // opened.
  await shown([run('r4'), run('r3', { board: older }), run('r2', { board }), run('r1', { board })], {}, board)
  await vi.waitFor(() => expect(useCinemaStore.getState().activeRunId).toBe('r2'))
  const choice = page.getByRole('combobox', { name: 'Recorded run' })
  // The text of a select is that of its options in a row, so this also proves that r4 and r3 are
  // missing.
  await expect.element(choice).toHaveTextContent(/^r2r1$/)
  const field = choice.element()
  await choice.selectOptions('r1')
  await vi.waitFor(() => expect(useCinemaStore.getState().activeRunId).toBe('r1'))
  expect(useCinemaStore.getState().runs.get('r1')?.frames).toHaveLength(2)
  // Compares the element itself: a select mounted anew for the other run would look the same but
  // lose the focus.
  expect(choice.element(), 'whoever goes through the runs by keyboard stays where they are').toBe(field)
})

test('a run that has stopped tells why', async () => {
  const runs = [run('r1', { status: 'failed', error: 'No room for net A.' })]
  await shown(runs)
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Routing stopped using qel_router\./)
  await page.getByText('Failure details').click()
  await expect.element(page.getByText('No room for net A.')).toBeVisible()
})

test('what the core service refuses is shown as a failure', async () => {
  // The request itself succeeds here; the refusal lies inside the result, as isError.
  const refusal = { result: { isError: true, text: 'This PCB has no outline.' } }
  await shown([], { 'POST /tools/route_run': refusal })
  await button('Set up routing').click()
  await button('Start routing').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('This PCB has no outline.')
})

test('a run on its way can be cancelled, and nothing else begins meanwhile', async () => {
  // A run that is already running when the view opens has to offer the cancel button too, though
  // it wasn't started here.
  const { requests } = await shown([run('r1', { status: 'running' })])
  await button('New run').click()
  await expect.element(button('Routing…')).toBeDisabled()
  await button('Cancel run').click()
  await vi.waitFor(() => expect(requests).toContain('POST /tools/route_cancel'))
})
