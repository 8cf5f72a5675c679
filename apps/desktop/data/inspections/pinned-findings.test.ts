/*
 * Checks that a finding pinned from a check report is found again only while its report and its
 * PCB are the same. The first half works through `pinRoot` on the report of a single board, the
 * second on a member board, where `boards` and `check` form a matching pair that later cases alter
 * in one respect. The digest `pcb` ties them together: it stands in the report, in the board
 * source and in the check, so changing it in one place breaks the match.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { expect, test } from 'vitest'
import { captureAssemblySelection } from './assembly.ts'
import type { AssemblyPcbCheck } from './assembly-boards.ts'
import {
  assemblyCheckFindingOwned,
  assemblyCheckFindingRow,
  captureAssemblyCheckFinding,
  captureRootCheckFinding,
  rootCheckFindingRow,
} from './pinned-findings.ts'

const pcb = 'c'.repeat(64)
const manifestSha256 = 'a'.repeat(64)

/**
 * Item 0 has no `pos` on purpose, so item 1 is the one that can be pinned and is the default of
 * `pinRoot`.
 */
const overlap = (x: number, text = 'Courtyards overlap') => ({
  type: 'courtyards_overlap',
  description: text,
  items: [{ description: 'Part without a place' }, { description: 'Footprint U1', pos: { x, y: 0 } }],
})
const report = (...violations: object[]) => ({ pcbRevision: { sha256: pcb, bytes: 12 }, violations })
/**
 * Gives an equal report that is another object, as one read again would be. Recognition therefore
 * has to rest on the JSON text, not on identity.
 */
const saved = (value: object): unknown => JSON.parse(JSON.stringify(value))

const pinRoot = (value: unknown, row = 0, item = 1) => captureRootCheckFinding('core', 'p', value, row, item)

test('an item of a report is pinned where it has a place, and found again in the same report', () => {
  const both = report(overlap(0), overlap(4))
  const pinned = pinRoot(both, 1)
  expect(pinned).toEqual({
    endpoint: 'core',
    projectId: 'p',
    sourceSha256: pcb,
    reportFingerprint: JSON.stringify(both),
    point: { x: 4, y: 0 },
    description: 'Courtyards overlap',
    itemDescription: 'Footprint U1',
  })
  expect(pinRoot(both)?.point).toEqual({ x: 0, y: 0 })
  expect(rootCheckFindingRow('core', 'p', saved(both), pinned)).toBe(1)
  expect(rootCheckFindingRow('other core', 'p', both, pinned)).toBe(null)
  // The finding and the PCB are the same here, but the report has lost its other row, so its
  // fingerprint differs.
  expect(rootCheckFindingRow('core', 'p', report(overlap(4)), pinned)).toBe(null)
  // The fingerprint matches, but rows 0 and 1 both fit the pin. With two candidates no row is
  // named.
  const twice = report(overlap(4), overlap(4))
  expect(rootCheckFindingRow('core', 'p', twice, pinRoot(twice))).toBe(null)
})

// JSON cannot write infinity, so 1e999 is put into the text and parses to `Infinity`. A
// `boardSource` of null still marks a member board, because the key's presence is what counts.
test.each<[string, unknown, number?, number?]>([
  ['an item without a place', report(overlap(1)), 0, 0],
  ['a place beyond all numbers', JSON.parse(JSON.stringify(report(overlap(7))).replace('"x":7', '"x":1e999'))],
  ['a finding that is not there', report(overlap(1)), 1],
  ['a report that names no PCB', { violations: [overlap(1)] }],
  ['a report of a member board', { ...report(overlap(1)), boardSource: null }],
  ['no report', null],
])('nothing is pinned from %s', (_case, value, row, item) => expect(pinRoot(value, row, item)).toBe(null))

const source = { id: 's', name: 'Sensor', location: 'project', directory: 's' } as const
const boards: ProjectBoardSources = {
  projectId: 'p',
  mode: 'assembly',
  manifestSha256,
  assembly: {
    contract: 'tallvine.assembly.v1',
    sources: [source],
    instances: ['indoor', 'outdoor'].map((id) => ({ id, sourceId: 's', name: id })),
    connections: [],
  },
  sources: [{ source, status: 'available', pcbSha256: pcb }],
  observedAt: '2027-01-01T10:00:00Z',
  editing: 'explicit-source-tools',
}
const board = { sourceId: 's', manifestSha256 }
const check: AssemblyPcbCheck = {
  projectId: 'p',
  board,
  sourceSha256: pcb,
  state: 'source-unchanged',
  comparesSchematic: false,
  report: { ...report(overlap(1), overlap(4)), boardSource: { projectId: 'p', ...board } },
}

test('a finding of a member board stays with the instance that the user was viewing', () => {
  const outdoor = captureAssemblySelection(boards, 'outdoor')
  // Without a preferred selection the pin goes to the first instance of the source, though both
  // share one PCB.
  expect(captureAssemblyCheckFinding(boards, check, 1, 1)?.selection.instanceId).toBe('indoor')
  const pinned = captureAssemblyCheckFinding(boards, check, 1, 1, outdoor)!
  expect(pinned).toMatchObject({ selection: outdoor, reportRowIndex: 1, reportItemIndex: 1, point: { x: 4, y: 0 } })
  expect(assemblyCheckFindingRow(boards, check, pinned)).toBe(1)
  // Row 0 holds the finding at x 1, while the pin says x 4, so the same description isn't enough.
  expect(assemblyCheckFindingRow(boards, check, { ...pinned, reportRowIndex: 0 })).toBe(null)

  const edited = { ...boards, sources: [{ ...boards.sources[0]!, pcbSha256: 'd'.repeat(64) }] }
  for (const changed of [edited, { ...boards, manifestSha256: 'b'.repeat(64) }]) {
    expect(assemblyCheckFindingOwned(changed, pinned)).toBe(false)
    expect(assemblyCheckFindingRow(changed, check, pinned)).toBe(null)
  }
})

test.each<[string, Partial<AssemblyPcbCheck>]>([
  ['is about an older PCB', { state: 'source-changed' }],
  [
    'is another board’s',
    { report: { ...report(overlap(1)), boardSource: { projectId: 'p', ...board, sourceId: 'x' } } },
  ],
  ['names no board', { report: report(overlap(1)) }],
])('nothing is pinned from a report that %s', (_case, differs) =>
  expect(captureAssemblyCheckFinding(boards, { ...check, ...differs }, 0, 1)).toBe(null),
)
