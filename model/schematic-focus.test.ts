/*
 * Checks when a request to show a component needs a sheet and a snapshot of the source files, and
 * what such a snapshot must contain. One valid request serves as the base; a case spreads its
 * change over it and compares the complete list of issues, so an extra message fails a case as
 * surely as a missing one.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { SchematicFocus } from './schematic-focus.ts'

const hash = 'a'.repeat(64)
/**
 * Well-formed like `hash`, so a case that uses it fails for the mismatch and not for the format.
 */
const other = 'b'.repeat(64)
const focus = {
  id: '12345678-1234-4234-8234-123456789abc',
  projectId: 'lamp',
  requestedAt: 1,
  reference: 'U1',
  value: '',
  sourcePath: 'board.kicad_sch',
  sourceSha256: hash,
  svgPath: 'renders/schematic/board.svg',
  svgSha256: hash,
  points: [{ x: 1, y: 2, unit: 1 }],
  page: { width: 297, height: 210 },
}
const sheet = { identity: '/power', hierarchyPath: '/Power' }
const power = { path: 'power.kicad_sch', sha256: hash }
const onPowerSheet = { sourcePath: 'power.kicad_sch', sheet }

/**
 * Nothing stands before the colon because the rule is reported on the request as a whole, not on
 * one of its fields.
 */
const UNQUALIFIED = ': Qualified focus requires native sheet identity and the complete source file snapshot'
const NOT_ONCE = ': The source snapshot must include the exact focused native file once'

// The two rules are judged independently, so one request can break both. A member board needs a
// sheet even though its path is still the root schematic's. A file listed twice is refused
// although one of its entries matches path and hash. The wrong file extension doesn't stop the
// later rule, hence two issues for the board file.
test.each<[string, object, string[]]>([
  ['the root schematic alone', {}, []],
  ['a sheet with its snapshot', { ...onPowerSheet, sourceFiles: [power] }, []],
  ['a sheet without a snapshot', onPowerSheet, [UNQUALIFIED]],
  ['a member board without a sheet', { board: { sourceId: 'left', manifestSha256: hash } }, [UNQUALIFIED]],
  ['a snapshot of another revision', { ...onPowerSheet, sourceFiles: [{ ...power, sha256: other }] }, [NOT_ONCE]],
  ['a file listed twice', { ...onPowerSheet, sourceFiles: [power, { ...power, sha256: other }] }, [NOT_ONCE]],
  [
    'no sheet, and a snapshot without the file',
    { sourcePath: 'power.kicad_sch', sourceFiles: [{ ...power, path: 'board.kicad_sch' }] },
    [UNQUALIFIED, NOT_ONCE],
  ],
  ['a board file', { sourcePath: 'board.kicad_pcb' }, ['sourcePath: Focus requires a native schematic', UNQUALIFIED]],
])('%s', (_case, change, found) => {
  expect(issues(SchematicFocus, { ...focus, ...change })).toEqual(found)
})

// Points and page are plain objects, which strip what they don't know; the request and its sheet
// are strict objects.
test('unknown keys are dropped from points and page, and refused elsewhere', () => {
  const later = { later: true }
  expect(
    SchematicFocus.parse({ ...focus, points: [{ ...focus.points[0], ...later }], page: { ...focus.page, ...later } }),
  ).toEqual(focus)
  expect(issues(SchematicFocus, { ...focus, sheet: { ...sheet, ...later } })).toHaveLength(1)
  expect(issues(SchematicFocus, { ...focus, ...later })).toHaveLength(1)
})
