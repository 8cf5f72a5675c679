/*
 * Runs outputFreshness over two tables, one for a single board and one for the members of an
 * assembly. Each row overrides a base set of checks in which the boards are known and nothing else
 * has been answered, so a result can be traced to the row's own override. The rows compare label
 * and warning; whether a result is marked as still being checked isn't compared.
 */
import { expect, test } from 'vitest'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { Check } from '../../../data/accessors/certain.ts'
import { type OutputChecks, outputFreshness } from './output-freshness.ts'
import type { SavedOutput } from './saved-outputs.ts'

/**
 * Without an argument this is a question not asked yet: no data, not under way, not failed.
 */
const is = <Answer>(data?: Answer): Check<Answer> => ({ data, isFetching: false, isError: false })
/**
 * Like a failed check below, this keeps the old answer, so rows can show whether an outdated
 * answer still warns.
 */
const again = <Answer>(data?: Answer): Check<Answer> => ({ ...is(data), isFetching: true })
const failed = <Answer>(data?: Answer): Check<Answer> => ({ ...is(data), isError: true })

/**
 * Holds just the mode, ids and statuses that outputFreshness reads, hence the cast.
 */
const boards = (mode: 'single' | 'assembly') =>
  is({
    mode,
    sources: [
      { source: { id: 'a' }, status: 'available' },
      { source: { id: 'gone' }, status: 'missing' },
    ],
  } as unknown as ProjectBoardSources)

/**
 * The row's values are spread last so that they replace these defaults.
 */
const checks = (given: Partial<OutputChecks> = {}): OutputChecks => ({
  boards: boards('single'),
  hasPcb: true,
  model: is(),
  drawing: is(),
  enclosure: is(),
  memberModels: is(),
  memberDrawings: new Map(),
  videos: new Map(),
  recorded: new Map(),
  ...given,
})

const VIDEO = 'exports/product-video.mp4'
const changed = { state: 'input-changed', basis: 'pcb' } as const

// Asking again treats warnings in two ways. Model and case keep theirs because it comes from the
// data still held, while video and recorded inputs lose theirs until a certain answer is there.
test.each<[string, Partial<OutputChecks>, label: string, warning: boolean]>([
  ['renders/board.glb', { model: is('source-changed') }, 'PCB changed · Review model', true],
  ['renders/board.glb', { model: again('source-changed') }, 'Checking model source…', true],
  ['renders/board.glb', { model: is('source-unchanged') }, 'PCB unchanged · Model dependencies unverified', false],
  ['renders/pcb.svg', { drawing: is('matches-source') }, 'Preview matches saved PCB', false],
  ['renders/pcb.svg', { hasPcb: false, drawing: is('untracked') }, 'PCB source missing · Saved output', true],
  ['exports/enclosure.stl', { enclosure: is('missing-pcb') }, 'Case source unverified', false],
  ['exports/enclosure.stl', { enclosure: again('changed') }, 'Checking case source…', true],
  [VIDEO, { videos: new Map([[VIDEO, is('inputs-changed')]]) }, 'Video model inputs changed', true],
  [VIDEO, { videos: new Map([[VIDEO, again('inputs-changed')]]) }, 'Checking video inputs…', false],
  [VIDEO, { videos: new Map([[VIDEO, is()]]) }, 'Checking video inputs…', false],
  ['a.csv', { recorded: new Map([['a.csv', is(changed)]]) }, 'PCB changed since export · Review output', true],
  ['a.csv', { recorded: new Map([['a.csv', again(changed)]]) }, 'Checking recorded inputs…', false],
  ['a.csv', { recorded: new Map([['a.csv', failed(changed)]]) }, 'Output source check unavailable', false],
  ['a.csv', {}, 'Source not checked', false],
  ['renders/board.glb', { boards: again(), model: is('source-changed') }, 'Checking board source…', false],
  ['renders/board.glb', { boards: failed() }, 'Board source check unavailable', false],
  ['a.csv', { boards: boards('assembly') }, 'Project output · Source unverified', false],
])('a single board’s %s (%#)', (path, given, label, warning) => {
  // No sourceId is given, which leads to the rules for a single board or for an assembly's unowned
  // outputs.
  expect(outputFreshness({ path } as SavedOutput, checks(given))).toMatchObject({ label, warning })
})

const model = (state: 'source-changed' | 'source-unchanged') => [{ sourceId: 'a', state }]

// The board “gone” is settled by its status, before any check is looked at. A drawing without an
// entry in memberDrawings reads as untracked, and a failed video check still warns from the answer
// it holds.
test.each<[string, string, Partial<OutputChecks>, label: string, warning: boolean]>([
  ['gone', 'x/renders/pcb.svg', {}, 'PCB source missing · Saved output', true],
  ['a', 'a/renders/board.glb', { memberModels: is(model('source-changed')) }, 'PCB changed since 3D export', true],
  ['a', 'a/renders/board.glb', { memberModels: again(model('source-changed')) }, 'Checking model source…', false],
  [
    'a',
    'a/renders/pcb.svg',
    { memberDrawings: new Map([['a', is('source-changed')]]) },
    'PCB changed · Review preview',
    true,
  ],
  [
    'a',
    'a/renders/pcb.svg',
    { memberDrawings: new Map([['a', again('source-changed')]]) },
    'Checking preview source…',
    false,
  ],
  ['a', 'a/renders/pcb.svg', {}, 'Source unverified', false],
  ['a', VIDEO, { videos: new Map([[VIDEO, failed('inputs-changed')]]) }, 'Video inputs could not be checked', true],
  ['a', 'a/exports/enclosure.stl', {}, 'Source not checked', false],
])('of the member “%s” %s (%#)', (sourceId, path, given, label, warning) => {
  const all = checks({ boards: boards('assembly'), ...given })
  expect(outputFreshness({ path, sourceId } as SavedOutput, all)).toMatchObject({ label, warning })
})
