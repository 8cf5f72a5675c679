/*
 * Tests which routing run a view shows, and whether a reviewed run may be applied. The selection
 * cases pass small records built by `run` straight to the selector. The review cases start from
 * one applicable run, `reviewed`, and overwrite single fields, so that a refusal can be traced to
 * the field that changed.
 */
import { expect, test } from 'vitest'
import { type OwnedRouteRun, parseRouteReview, type RouteRunSelection, selectOwnedRouteRun } from './route-review.ts'

const board = { sourceId: 'sensor', manifestSha256: 'a'.repeat(64) }
/**
 * The same source under another manifest, which counts as a different board.
 */
const older = { ...board, manifestSha256: 'b'.repeat(64) }

// Lists begin with the newest run. In the fourth row r1 is already in `seen`, so nothing has begun
// and r2 stays, owned through `current`. In the fifth r2 isn't in `seen`, so the view moves on to
// it. The third gives no `seen`, and without it no run counts as new.
test.each<[string, OwnedRouteRun[], RouteRunSelection, string | null]>([
  ['the newest of the board when none is shown', [run('r3', older), run('r2', board), run('r1', board)], {}, 'r2'],
  ['none when no run is for the board', [run('r1'), run('r2', older)], { currentId: 'r2' }, null],
  ['the one that is shown', [run('r2', board), run('r1', board)], { currentId: 'r1', followNew: true }, 'r1'],
  [
    'one that the list does not hold yet',
    [run('r1', board)],
    { currentId: 'r2', current: run('r2', board), followNew: true, seen: new Set(['r1']) },
    'r2',
  ],
  [
    'one that has begun since',
    [run('r2', board), run('r1', board)],
    { currentId: 'r1', followNew: true, seen: new Set(['r1']) },
    'r2',
  ],
  [
    'the same one when the view does not follow',
    [run('r2', board), run('r1', board)],
    { currentId: 'r1', seen: new Set(['r1']) },
    'r1',
  ],
])('shows %s', (_case, runs, selection, id) => {
  expect(selectOwnedRouteRun(runs, { projectId: 'p', board }, selection)).toBe(id)
})

/**
 * This has to stay a function declaration: the table above calls it while the module loads, which
 * works only because declarations are hoisted.
 */
function run(id: string, of?: typeof board): OwnedRouteRun {
  return { id, projectId: 'p', ...(of && { board: of }) }
}

/**
 * The backslashes are deliberate. The parser turns them into slashes before it compares the path
 * with the run's own.
 */
const candidate = {
  available: true,
  reopenable: true,
  path: '.orvenix\\runs\\r1\\candidate.kicad_pcb',
  sha256: 'c'.repeat(64),
}
const reviewed = {
  id: 'r1',
  projectId: 'p',
  status: 'completed',
  startingPcbRevision: 'd'.repeat(64),
  canonicalMatchesStart: true,
  candidate,
  application: { state: 'manual', reason: null as string | null },
  result: { open: ['GND'], quality: { text: 'Good.' } },
}
const review = (change: object = {}) =>
  parseRouteReview({ result: { json: { run: { ...reviewed, ...change } } } }, 'p', 'r1')

test('a finished candidate of an unchanged board can be applied', () => {
  expect(review()).toEqual({
    runId: 'r1',
    candidatePath: '.orvenix/runs/r1/candidate.kicad_pcb',
    canApply: true,
    applied: false,
    reason: 'The saved PCB is unchanged since this run. Apply rechecks its source and candidate before saving.',
    expectedPcbRevision: reviewed.startingPcbRevision,
    available: true,
    resultState: 'unverified',
    openNets: ['GND'],
    quality: 'Good.',
    warnings: [],
    applicationState: 'manual',
  })
  // A pending application may be applied too, and its own reason replaces the general sentence.
  const held = review({ application: { state: 'pending', reason: 'Waits for you.' } })
  expect([held.canApply, held.reason]).toEqual([true, 'Waits for you.'])
})

// The reasons are tried in a fixed order, from applied down to not ready. The last two rows pass
// all the specific tests, and `application.reason` is null, so they end at the general sentence.
test.each<[string, object]>([
  ['This candidate was applied.', { application: { state: 'applied', reason: null } }],
  ['No validated candidate is available', { candidate: { ...candidate, reopenable: false } }],
  ['The saved PCB or routing inputs changed after this run.', { canonicalMatchesStart: false }],
  [
    'Quality warnings need review',
    { result: { open: [], quality: { text: '', warnings: [{ kind: 'a', text: 'b' }] } } },
  ],
  ['This run is not ready for application.', { candidate: { ...candidate, sha256: null } }],
  ['This run is not ready for application.', { status: 'running' }],
])('a candidate is not applied: %s', (reason, change) => {
  expect(review(change)).toMatchObject({ canApply: false, reason: expect.stringContaining(reason) as string })
})

test('a run is reviewed only for its own project and board', () => {
  expect(() => review({ id: 'r2' })).toThrow('This routing run belongs to another project.')
  // The run names a board while the caller asks for none, which is a mismatch as well.
  expect(() => review({ board })).toThrow('This routing run belongs to another board source.')
  const elsewhere = { ...candidate, path: '.orvenix/runs/r2/candidate.kicad_pcb' }
  expect(() => review({ candidate: elsewhere })).toThrow('The route candidate is outside its recorded run directory.')

  const member = (change: object) =>
    parseRouteReview(
      { json: { _board: { projectId: 'p', ...board }, run: { ...reviewed, ...change } } },
      'p',
      'r1',
      board,
    )
  // The reply is for the right board, but the run inside it records none.
  expect(() => member({})).toThrow('Select the run’s recorded source.')
  expect(member({ board, sourceDirectory: 'boards/sensor' }).candidatePath).toBe(
    'boards/sensor/.orvenix/runs/r1/candidate.kicad_pcb',
  )
})
