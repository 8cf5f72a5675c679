/*
 * Runs the placement controller against a running core and this device's database. `boardToPlace`
 * creates a project with a board, and its `open` stands for a screen that opens and has finished
 * restoring; the tests open several in turn to see what survives. Kept drafts outlive `close`, so
 * a test that needs a new page first takes the draft out of memory with `takeEarlier`. Results are
 * read from the view's state, the places of parts by reference, the files of the project and the
 * copies on the device, and polled where the work goes on in the background.
 */
import { expect, vi } from 'vitest'
import type { TestCore } from '../../../../../tests/core-process.ts'
import { board, footprint, PLACEMENT_BOARD } from '../../../../../tests/placement-board.ts'
import { test } from '../../../../../tests/page-running-core.ts'
import { placementCore } from '../../../data/accessors/placement.ts'
import { CoreClient } from '../../../data/connection/client.ts'
import { sha256Text } from '../../../data/inspections/digests.ts'
import { openPlacementDraft } from '../../drawings/positioning/placement-entry.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { createDeviceDatabase } from '../../kit/device-db.ts'
import { isDirty } from '../drafts/draft-state.ts'
import { placementDrafts } from '../drafts/kept-drafts.ts'
import { encodePlacementDraft } from '../drafts/placement-draft.ts'
import { placementSourceDraftPath, placementSourceKey } from '../drafts/placement-source.ts'
import { runPlacementJob } from '../geometry/moves/run-job.ts'
import { createPlacementController } from './create-controller.ts'
import type { RunJob } from './desk.ts'
import { shownSession } from './workspace-state.ts'

const PCB_PATH = 'board.kicad_pcb'

/** What this device keeps of drafts. */
const copies = createDeviceDatabase({
  name: 'placement-lab-autosave',
  store: 'sessions',
  messages: { unavailable: '', busy: '', interrupted: '' },
})
/**
 * A draft can have several copies whose names begin with the same key, so the match is by prefix.
 */
const copiesOf = async (key: string) => (await copies.keys()).filter((name) => name.startsWith(key))

/** A project with this board. `open` shows its placement, `baseline` is the board as it is saved now. */
async function boardToPlace(core: TestCore, pcb = PLACEMENT_BOARD) {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id: projectId } = await client.createProject('Timer')
  await client.writeFile(projectId, PCB_PATH, pcb)
  const baseline = async () => {
    const sha256 = await sha256Text(await client.readFile(projectId, PCB_PATH))
    return { projectId, path: PCB_PATH, sha256 }
  }
  async function open({ canvas = true } = {}) {
    const source = await baseline()
    const core = placementCore(client, () => {})
    // Runs the job on the spot. The clone keeps it apart from the draft's session, as sending it
    // to a worker would.
    const run: RunJob = async (job) => runPlacementJob(structuredClone(job))
    const controller = createPlacementController({ core, baseline: source, canvas, run, examples: async () => [] })
    const close = controller.open()
    controller.setProject(await client.getProject(projectId))
    const state = controller.view.getState
    // `setProject` does not return the restore it starts. `busy` is set at once in that call and
    // cleared at its end, so this waits for the whole restore.
    await vi.waitUntil(() => !state().busy)
    return {
      ...controller,
      close,
      state,
      // The unchanged board gives { R1: [110, 110], C1: [130, 110] }.
      places: () => Object.fromEntries(shownSession(state())!.parts.map(({ ref, x, y }) => [ref, [x, y]])),
      // Goes through `change`, so each call is one step of the history, and none while the draft
      // is blocked.
      move: (ref: string, dx: number) =>
        controller.change(({ parts }) => {
          parts.find((part) => part.ref === ref)!.x += dx
        }),
    }
  }
  return { client, id: projectId, open, baseline, deviceKey: async () => keyOf(client.baseUrl, await baseline()) }
}

/**
 * The baseline is part of the key, so a board that was saved anew has another key than before.
 */
const keyOf = (...source: Parameters<typeof placementSourceKey>) =>
  `orvenix-placement-source:${placementSourceKey(...source)}`

test('a layout is found again where it was left, and saved beside the board', async ({ core }) => {
  const { client, id, open } = await boardToPlace(core)
  const first = await open()
  expect(first.state()).toMatchObject({ error: null, notice: null, savedRevision: 0, source: PCB_PATH })
  // Two steps, from 110 to 115 and on to 120. The undo on the second screen can reach 115 only if
  // the history outlived the first one.
  first.move('R1', 5)
  first.move('R1', 5)
  first.close()

  const second = await open()
  expect(second.places()).toEqual({ R1: [120, 110], C1: [130, 110] })
  second.undo()
  expect(second.places().R1).toEqual([115, 110])
  await second.save()
  expect(second.state()).toMatchObject({ error: null, notice: expect.stringMatching(/^Layout saved\./) })
  expect(isDirty(second.state())).toBe(false)
  // The places are the saved ones again, but the revision has moved on: two moves and an undo make
  // 3, which is saved, then redo makes 4 and undo 5. The draft therefore counts as changed.
  second.redo()
  second.undo()
  expect(isDirty(second.state())).toBe(true)

  const draftPath = placementSourceDraftPath(second.baseline)
  await second.load(draftPath)
  expect(second.state()).toMatchObject({ notice: 'Saved placement draft restored.', source: draftPath, net: 'off' })
  expect(isDirty(second.state())).toBe(false)
  expect(await client.readFile(id, PCB_PATH)).toBe(PLACEMENT_BOARD)
})

test('a layout that somebody else has saved is replaced only after the user was told', async ({ core }) => {
  const { client, id, open } = await boardToPlace(core)
  const { baseline, state, move, save } = await open()
  const draftPath = placementSourceDraftPath(baseline)
  // Encoded before the move, so this layout still has R1 at 110 and differs from the one that is
  // saved below.
  const theirs = encodePlacementDraft(baseline, shownSession(state())!).join('')
  move('R1', 5)
  await client.writeFile(id, draftPath, theirs)
  await save()
  expect(state().error).toMatch(/^Layout was not saved: another layout .* Your edits are still here\.$/)
  expect(await client.readFile(id, draftPath)).toBe(theirs)
  // Cut off after 99 characters, the layout can no longer be read. The first save says so and
  // leaves it alone, and only the second one, now that the user knows, replaces it.
  await client.writeFile(id, draftPath, theirs.slice(0, 99))
  await save()
  expect(state().error).toMatch(/^Layout was not saved: .* can’t be read\. Save again to replace it\./)
  await save()
  expect(state()).toMatchObject({ error: null, savedRevision: 1 })
  expect(await client.readFile(id, draftPath)).not.toBe(theirs)
})

test('as long as nothing is changed, the layout is the one that another window has saved', async ({ core }) => {
  const { client, id, open } = await boardToPlace(core)
  const here = await open()
  const draftPath = placementSourceDraftPath(here.baseline)
  const saveElsewhere = async (x: number) => {
    // The session in the history must not be altered, so the other window's layout is made from a
    // clone.
    const layout = structuredClone(shownSession(here.state())!)
    layout.parts.find(({ ref }) => ref === 'R1')!.x = x
    await client.writeFile(id, draftPath, encodePlacementDraft(here.baseline, layout).join(''))
  }
  await saveElsewhere(111)
  // Stands for the news that the project has changed. The draft has no edits, so it takes the
  // layout over and still counts as unchanged.
  here.setProject(await client.getProject(id))
  await vi.waitUntil(() => here.places()['R1']?.[0] === 111)
  expect(isDirty(here.state())).toBe(false)
  here.close()

  await saveElsewhere(112)
  const again = await open()
  // The kept draft already has a history, so this screen follows the saved layout instead of
  // restoring. That begins by looking at the file, before `busy` is set, so `open` may return too
  // early and the place has to be waited for.
  await vi.waitUntil(() => again.places()['R1']?.[0] === 112)
  again.move('R1', 5)
  await saveElsewhere(113)
  again.setProject(await client.getProject(id))
  await again.save()
  expect(again.state().error).toMatch(/another layout/)
  // 112 from the other window plus the move by 5. The later 113 was neither loaded over the edit
  // nor overwritten by the save.
  expect(again.places()['R1']?.[0]).toBe(117)
})

test('a saved layout that can’t be read is told of once', async ({ core }) => {
  const { client, id, open, baseline } = await boardToPlace(core)
  await client.writeFile(id, placementSourceDraftPath(await baseline()), 'damaged')
  const reading = vi.spyOn(client, 'readFileBlob')
  const { setProject, state } = await open()
  expect(state().error).toMatch(/^Could not restore .*\. Opened board\.kicad_pcb instead\.$/)
  // Changes the project but not the version of the saved layout. `follow` has to return before it
  // reads anything, or the same error would come again.
  await client.writeFile(id, 'NOTES.md', 'Four layers.')
  reading.mockClear()
  setProject(await client.getProject(id))
  expect(reading).not.toHaveBeenCalled()
})

test('after a crash the copy on this device comes first, and one that cannot be opened is kept', async ({ core }) => {
  const { client, id, open, baseline, deviceKey } = await boardToPlace(core)
  const source = await baseline()
  const draft = (x: number) => {
    const text = board(footprint('R1', x, 110), footprint('C1', 130, 110))
    return encodePlacementDraft(source, runPlacementJob({ kind: 'load', text, name: PCB_PATH }).session).join('')
  }
  const key = await deviceKey()
  const draftPath = placementSourceDraftPath(source)
  await client.writeFile(id, draftPath, draft(111))

  // The damaged copy cannot be opened, so the saved layout with R1 at 111 is shown. The copy is
  // not thrown away: it is found in the device database under the same key afterwards.
  localStorage.setItem(key, draft(112).replace('kicad_pcb', 'damaged')) // as earlier versions did
  const skipped = await open()
  expect(skipped.state().error).toBe(`Could not restore device recovery. Opened ${draftPath} instead.`)
  expect([skipped.places().R1, isDirty(skipped.state())]).toEqual([[111, 110], false])
  skipped.close()
  expect(await copies.keys()).toContain(key)

  placementDrafts.takeEarlier(client.baseUrl, { ...source, sha256: '' }) // as on a new page
  // The digest of the layout that lies in the project marks the copy as begun beside it. So the
  // copy is current, and its 112 goes before the saved 111.
  const begunBeside = [await sha256Text(draft(111))]
  await copies.write(key, { begunBeside, keptAt: 1, value: new Blob([draft(112)]) })
  const recovered = await open()
  expect(recovered.state().notice).toBe('Recovered your placement edits from this device.')
  expect([recovered.places().R1, isDirty(recovered.state())]).toEqual([[112, 110], true])
  await recovered.save()
  // Once the recovered edits are saved, the copy has done its work. It is removed in the
  // background, hence the poll.
  await expect.poll(() => copiesOf(key)).toEqual([])
})

test('edits that are older than the saved layout wait until they are asked for, or the user saves', async ({
  core,
}) => {
  const { client, id, open, baseline, deviceKey } = await boardToPlace(core)
  const source = await baseline()
  const draft = (x: number) => {
    const text = board(footprint('R1', x, 110))
    return encodePlacementDraft(source, runPlacementJob({ kind: 'load', text, name: PCB_PATH }).session).join('')
  }
  await client.writeFile(id, placementSourceDraftPath(source), draft(110))
  // Begun when no layout was saved, so beside the saved one this copy is out of date and is only
  // offered.
  await copies.write(await deviceKey(), { begunBeside: [null], keptAt: 1, value: new Blob([draft(115)]) })
  const next = async () => {
    placementDrafts.takeEarlier(client.baseUrl, { ...source, sha256: '' }) // as on a new page
    return open()
  }

  // The first page only finds the copy and does nothing with it. The second has to offer it again,
  // so finding it must not use it up.
  await next()
  const { state, places, redo, undo, save } = await next()
  expect(state().notice).toMatch(/^Saved placement draft restored\. This device has other edits/)
  expect([places().R1, isDirty(state())]).toEqual([[110, 110], false])
  // The older edits wait as a redo step. Showing them makes the draft count as changed, as they
  // were never saved.
  redo()
  expect([places().R1, isDirty(state())]).toEqual([[115, 110], true])
  undo()
  await save()
  await expect.poll(async () => copiesOf(await deviceKey())).toEqual([])
  expect((await next()).state()).toMatchObject({ notice: 'Saved placement draft restored.', history: { future: [] } })
})

// In the first case the earlier draft is still in memory, in the second only its copy on the
// device is left. Both must lead to the same result.
test.for([
  ['while it is open', false],
  ['before a crash', true],
])('an arrangement outlives that KiCad saves the board, %s', async ([, crashes], { core }) => {
  const { client, id, open, baseline, deviceKey } = await boardToPlace(core)
  const earlier = await deviceKey()
  const before = await open()
  before.move('R1', 5)
  before.close()
  // `close` starts writing the copy without waiting for it. The second case depends on that copy,
  // so the test goes on only when it is there.
  await expect.poll(() => copiesOf(earlier)).toHaveLength(1)
  if (crashes) placementDrafts.takeEarlier(client.baseUrl, { ...(await baseline()), sha256: '' }) // as on a new page
  // The board changes in two ways: R1 gets another value and C1 moves from 130 to 131. The result
  // below joins the user's place for R1 with the new place of C1.
  await client.writeFile(id, PCB_PATH, board(footprint('R1', 110, 110, '22k'), footprint('C1', 131, 110)))

  const after = await open()
  expect(after.state().notice).toMatch(/^The saved PCB has changed\. Your arrangement was carried over to it/)
  expect([after.places(), isDirty(after.state())]).toEqual([{ R1: [115, 110], C1: [131, 110] }, true])
  await expect.poll(() => copiesOf(earlier)).toEqual([])
  // The arrangement now has a copy under the new revision, and the one under the earlier revision
  // is gone.
  expect(await copiesOf(await deviceKey())).toHaveLength(1)
  // The carry-over is a single step, so one undo shows the board as it was saved.
  after.undo()
  expect(after.places().R1).toEqual([110, 110])
})

test('a saved layout can be carried over to a board that was saved since', async ({ core }) => {
  const { client, id, open, baseline } = await boardToPlace(core)
  const first = await open()
  first.move('R1', 5)
  await first.save()
  // With the draft still in memory, its arrangement would be carried over at once. Here only the
  // saved layout is left, and that is merely offered.
  placementDrafts.takeEarlier(client.baseUrl, { ...(await baseline()), sha256: '' }) // as on a new page
  await client.writeFile(id, PCB_PATH, board(footprint('R1', 110, 110), footprint('C1', 131, 110)))

  const { state, places, redo } = await open()
  expect(state().notice).toMatch(/^The saved PCB has changed since your last saved layout/)
  // The board is shown as it was saved and counts as unchanged. The redo then brings R1 to 115,
  // while C1 keeps its new place at 131.
  expect([places(), isDirty(state())]).toEqual([{ R1: [110, 110], C1: [131, 110] }, false])
  redo()
  expect([places(), isDirty(state())]).toEqual([{ R1: [115, 110], C1: [131, 110] }, true])
})

test('only this board is opened on the canvas, elsewhere every board', async ({ core }) => {
  const { open } = await boardToPlace(core)
  // A single part U1, so this file has another digest than the board of the project.
  const other = new File([board(footprint('U1', 1, 1))], 'other.kicad_pcb')
  const { load, state, close } = await open()
  await load(other.name, other)
  expect(state().error).toBe(
    'This is a different PCB. Open that board in its project before starting a placement draft.',
  )
  close()
  const classic = await open({ canvas: false })
  await classic.load(other.name, other)
  expect(classic.state()).toMatchObject({ error: null, savedRevision: -1, source: other.name })
  expect(classic.places()).toEqual({ U1: [1, 1] })
  // The kept draft still had its history, so the other board was added as a step and undo returns
  // to the first one.
  classic.undo()
  expect(Object.keys(classic.places())).toEqual(['R1', 'C1'])
})

test('what is wrong or waits for an answer leaves no step behind', async ({ core }) => {
  const {
    change,
    move,
    state,
    propose,
    discardPreview,
    undo,
    open: _open,
    ...opened
  } = await (await boardToPlace(core)).open()
  // The validation refuses a net weight of 101 after the edit has run. Revision 0 shows that the
  // altered copy never reached the history.
  change((session) => {
    session.netWeights = { GND: 101 }
  })
  expect(state()).toMatchObject({ error: 'Invalid net weights.', history: { revision: 0 } })
  opened.selectParts(['0'])
  await propose({ kind: 'resize', w: 50, h: 30, adjust: true }, 'Resize board')
  // The view already has the width of the preview, 50, while the draft keeps its 40, which shows
  // again once the preview is discarded.
  expect(state()).toMatchObject({ error: null, inspector: 'review', width: 50, preview: { label: 'Resize board' } })
  // An open preview blocks the move, the undo and the save alike, so the revision stays at 0.
  move('R1', 5)
  undo()
  await opened.save()
  expect(state().history!.revision).toBe(0)
  discardPreview()
  expect(state()).toMatchObject({ width: 40 })
  move('R1', 5)
  expect(state().history!.revision).toBe(1)
  await vi.waitUntil(() => state().checks === 'done' && state().context.gap)
})

test('connections are shown only where their parts stand', async ({ core }) => {
  const { close, move, state, undo } = await (await boardToPlace(core)).open()
  await expect.poll(() => state().airwires).toHaveLength(1)
  move('R1', 5)
  // Checked without waiting: the old connections have to disappear with the move itself, before
  // new ones are worked out.
  expect(state().airwires).toEqual([])
  undo()
  // Also without waiting: after the undo the parts stand where the connections were found, so
  // these are shown again at once.
  expect(state().airwires).toHaveLength(1)
  close()
})

test('what was asked for in the drawing of the board is where the editor begins', async ({ core }) => {
  const { id: projectId, open, baseline } = await boardToPlace(core)
  useUiStore.setState({ activeProjectId: projectId })
  const { sha256: sourceSha256 } = await baseline()
  async function begunWith(entry: { tool: 'resize' } | { tool: 'compare'; ref: string; sourceSha256: string }) {
    openPlacementDraft({ projectId, ...entry })
    const { state, close } = await open()
    close()
    return state()
  }
  // C1 is the second part of the board, and its id is '1'.
  expect(await begunWith({ tool: 'compare', ref: 'C1', sourceSha256 })).toMatchObject({
    selection: ['1'],
    library: { target: '1' },
  })
  expect(await begunWith({ tool: 'resize' })).toMatchObject({ inspector: 'board', inspectorOpen: true, library: null })
  const missing = await begunWith({ tool: 'compare', ref: 'U9', sourceSha256 })
  expect(missing.error).toBe('That reference is not present in this draft. Choose a component to compare.')
  // C1 is in the draft, but the digest is compared before the part is looked up, so the entry is
  // refused.
  const older = await begunWith({ tool: 'compare', ref: 'C1', sourceSha256: 'older' })
  expect(older.error).toMatch(/^The saved PCB changed after selecting that part\./)
})

test('a working copy that fails after its screen has gone is told on the next one, once', async ({ core }) => {
  const { client, id, open } = await boardToPlace(core)
  const { continueCopy, close, exportPcb } = await open()
  await exportPcb()
  // Another reference in the board gives it another digest than the draft began with, so the copy
  // must fail.
  await client.writeFile(id, PCB_PATH, PLACEMENT_BOARD.replace('R1', 'R7'))
  // Not awaited here, so that `close` aborts the operation while the copy is still being made. The
  // promise resolves all the same, as `perform` catches the failure.
  const copying = continueCopy()
  close()
  await copying
  const next = await open()
  expect(next.state().error).toMatch(/^The original PCB changed\./)
  next.close()
  // The first screen took the message away when it showed it, so the next one begins without an
  // error.
  expect((await open()).state().error).toBeNull()
})

test('an exported board goes on in a project of its own', async ({ core }) => {
  const { client, id, open } = await boardToPlace(core)
  // The copy is opened only while its source is the active project. Otherwise `continueCopy` would
  // create it and stay here.
  useUiStore.setState({ activeProjectId: id })
  const { move, exportPcb, continueCopy, state } = await open()
  move('R1', 5)
  await exportPcb()
  expect(state()).toMatchObject({
    error: null,
    dialog: 'copy',
    copyName: expect.stringMatching(/^Timer.* — placement copy$/),
  })
  // R1 was moved from 110 to 115, so the file holds the arranged layout and not the saved board.
  expect(await client.readFile(id, state().exported!.path)).toMatch(/\(at 115 110\b/)
  await continueCopy()
  expect(state().error).toBeNull()
  const { activeProjectId, boardTab } = useUiStore.getState()
  expect([activeProjectId === id, boardTab]).toEqual([false, 'cinema'])
  // The new project has the exported text as its board, under the path of the original.
  expect(await client.readFile(activeProjectId!, PCB_PATH)).toBe(await client.readFile(id, state().exported!.path))
})
