/*
 * Checks the pure functions that turn source coverage and parts lines into the texts and the
 * schematic target of the origins view. Most cases are tables of input and expected text, built
 * from one default source with single fields overridden. The last test uses a reduced set of
 * project boards to check when a schematic may be opened.
 */
import type { BomLine, BomSourceCoverage } from '@orvenix/model/bill-of-materials'
import { expect, test } from 'vitest'
import { bomOrigins, hardwareText, type HardwareStatus, originDetail, originsBadge, schematicPlace } from './origins.ts'

/**
 * By default one native board with 20 parts, so a case names just the fields that matter to it.
 */
const source = (more: Partial<BomSourceCoverage> = {}): BomSourceCoverage => ({
  sourceId: null,
  name: 'Lamp',
  status: 'native-schematic',
  multiplier: 1,
  componentCount: 20,
  ...more,
})
const hardware: BomLine = { source: 'offboard', lineId: 'a', kind: 'fastener', refs: ['H1'], name: 'Screw', qty: 6 }

// Excluded sources add nothing: in the first case the missing source has multiplier 0, so it
// raises neither the boards nor the reviews. In the third, boards add up to 2 + 1 = 3, while
// reviews count sources and give 2.
test.each<[string, BomSourceCoverage[], BomLine[], HardwareStatus, boolean]>([
  ['1 board', [source(), source({ multiplier: 0, status: 'missing' })], [], 'ok', false],
  [
    '1 board · 6 hardware parts · 1 design needs review',
    [source({ status: 'saved-netlist' })],
    [hardware],
    'ok',
    false,
  ],
  [
    '3 boards · 2 designs need review · Hardware unreadable',
    [source({ status: 'missing', multiplier: 2 }), source({ status: 'unreadable' })],
    [],
    'error',
    false,
  ],
  ['1 board · Reading hardware… · Last read · Refresh failed', [source()], [], 'loading', true],
])('%s', (badge, coverage, lines, status, hasFailed) => {
  expect(originsBadge(bomOrigins({ coverage, lines }), status, hasFailed)).toBe(badge)
})

test.each([
  [source(), '20 parts · 1 board'],
  [source({ multiplier: 2, componentCount: 12 }), '24 parts · 2 boards × 12 parts'],
  [source({ multiplier: 2, status: 'missing' }), '2 boards · Parts unavailable'],
  [source({ multiplier: 0 }), 'Not included'],
])('what a source adds %#', (from, text) => {
  expect(originDetail(from)).toBe(text)
})

test('what the hardware adds', () => {
  expect(hardwareText('ok', 6)).toBe('6 parts per build · Counted once across all boards')
  expect(hardwareText('ok', 0)).toBe('None added')
})

test('a schematic opens only for the boards from which the list was read', () => {
  const snapshot = { projectId: 'p', manifestSha256: 'a'.repeat(64) }
  // Holds just the fields that schematicPlace and its helper need here, hence the cast through
  // unknown.
  const boards = {
    projectId: 'p',
    mode: 'assembly' as const,
    manifestSha256: snapshot.manifestSha256,
    assembly: { instances: [{ id: 'left', sourceId: 'sensor', name: 'Left' }] },
    sources: [
      { source: { id: 'sensor', name: 'Sensor', location: 'project', directory: 'sensor' }, status: 'available' },
    ],
  } as unknown as NonNullable<Parameters<typeof schematicPlace>[0]>
  const sensor = source({ sourceId: 'sensor' })
  expect(schematicPlace(boards, snapshot, sensor)).toMatchObject({ instanceId: 'left', sourceId: 'sensor' })
  expect(schematicPlace(boards, { ...snapshot, manifestSha256: 'b'.repeat(64) }, sensor)).toBeNull()
  // A null sourceId names no source of the assembly, so there is nothing to select.
  expect(schematicPlace(boards, snapshot, source())).toBeNull()
  // The same null sourceId leads to the root schematic once the project has a single board.
  expect(schematicPlace({ ...boards, mode: 'single' }, snapshot, source())).toBe('root')
})
