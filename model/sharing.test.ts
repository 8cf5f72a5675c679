/*
 * Checks the limits on what a project share may publish and on what contributors exchange, then
 * the link and label made for a shared project. Small valid fixtures are spread and overridden per
 * case. The size cases sit close to or exactly on a limit, so they depend on the numbers in the
 * schemas, and where messages are compared the complete list has to match.
 */
import { describe, expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import {
  EditableBoardFiles,
  ProjectShareSnapshot,
  ProjectShareState,
  SharedBoard,
  sharedProjectUrl,
  sharedSourceLabel,
  TeamProjects,
} from './sharing.ts'

const MIB = 1024 * 1024
/**
 * These 11 characters are one short of a Base64 group of four. With an "A" appended they make 12
 * and pass, while alone they stand for a cut preview.
 */
const PNG = 'iVBORw0KGgo'
const project = '12345678-1234-4234-8234-123456789abc'
/**
 * `preview` has to be stated even when there is none: the schema allows null but not a missing
 * key.
 */
const board = {
  id: 'main',
  name: 'Main',
  sourceAvailable: true,
  checks: { state: 'no-report', findingCount: null },
  preview: null,
}
const snapshot = { schema: 'tallvine.project-share.v1', name: 'Lamp', capturedAt: '2026-05-04T12:30:00Z' }
const preview = (dataBase64: string) => ({ preview: { contentType: 'image/png', dataBase64 } })
const model = (dataBase64: string) => ({ model: { contentType: 'model/gltf-binary', dataBase64 } })

// Each visibility has a strict schema of its own, so a private share that still carries a link is
// refused rather than stripped of it.
describe('a share is', () => {
  const published = { publishedAt: '2026-05-04T12:30:00Z', revision: 'r1' }
  test.each<[string, object, boolean]>([
    ['private', { visibility: 'private' }, true],
    ['private with a link', { visibility: 'private', shareId: 'a'.repeat(16) }, false],
    ['restricted', { visibility: 'restricted', projectId: project, ...published }, true],
    ['restricted to no real project', { visibility: 'restricted', projectId: 'p', ...published }, false],
    ['unlisted', { visibility: 'unlisted', shareId: 'a'.repeat(16), ...published }, true],
  ])('%s', (_case, state, valid) => expect(ProjectShareState.safeParse(state).success).toBe(valid))
})

// "Z2xURg==" has 8 characters and passes; without its last "=" it has 7. "Zg==Z2xU" has 8 as well,
// but padding may only stand at the end. The model's check sets no message of its own, so the
// general "Invalid input" appears.
describe('a shared board', () => {
  test.each<[string, object, string[]]>([
    ['without pictures', {}, []],
    ['with both', { ...preview(`${PNG}A`), ...model('Z2xURg==') }, []],
    [
      'without saying that it has no preview',
      { preview: undefined },
      ['preview: Invalid input: expected object, received undefined'],
    ],
    ['with another picture', preview('/9j/4AAQ'), ['preview.dataBase64: Expected a base64 PNG preview']],
    ['with a cut preview', preview(PNG), ['preview.dataBase64: Expected a base64 PNG preview']],
    ['with a cut model', model('Z2xURg='), ['model.dataBase64: Invalid input']],
    ['with a model that holds a line break', model('Z2xU\nRg='), ['model.dataBase64: Invalid input']],
    ['with padding inside the model', model('Zg==Z2xU'), ['model.dataBase64: Invalid input']],
  ])('%s', (_case, change, found) => expect(issues(SharedBoard, { ...board, ...change })).toEqual(found))
})

test('a snapshot reports repeated boards and too many pictures together', () => {
  // 14 MiB is the most one model may hold, and two of them add up to 28 MiB, exactly the limit for
  // a snapshot.
  const large = { ...board, ...model('A'.repeat(14 * MIB)) }
  const full = [large, { ...large, id: 'second' }]
  expect(issues(ProjectShareSnapshot, { ...snapshot, boards: full })).toEqual([])
  // The third board repeats the id "main" and adds 12 characters to the full 28 MiB, so it breaks
  // both rules at once.
  expect(issues(ProjectShareSnapshot, { ...snapshot, boards: [...full, { ...board, ...preview(`${PNG}A`) }] })).toEqual(
    ['boards: Shared board IDs must be unique', 'boards: Shared project previews and models exceed the size limit'],
  )
  // An empty list breaks just the minimum of one board; its ids count as unique and its size is 0.
  expect(issues(ProjectShareSnapshot, { ...snapshot, boards: [] })).toHaveLength(1)
})

describe('editable files', () => {
  // White space must follow the opening keyword, so "(kicad_pcb_old" doesn't match while a line
  // break after "(kicad_sch" does. Both large files stay below the 10 MiB that `pcb` may have,
  // since that limit counts characters; the limit on the pair counts encoded bytes, and there 9
  // MiB of two-byte characters come to 18 MiB.
  test.each<[string, object, string[]]>([
    ['after blank lines', { pcb: '\n\n (kicad_pcb (version 1))', schematic: '(kicad_sch\n)' }, []],
    [
      'of another kind',
      { pcb: '(kicad_pcb_old )', schematic: '(kicad_pcb )' },
      ['pcb: Expected a KiCad PCB file', 'schematic: Expected a KiCad schematic file'],
    ],
    // Each line break takes two bytes in JSON.
    [
      'that grow beyond the limit as JSON',
      { pcb: `(kicad_pcb${'\n'.repeat(9 * MIB)})` },
      [': Editable board files exceed 16 MiB'],
    ],
    [
      'that grow beyond the limit as UTF-8',
      { pcb: `(kicad_pcb ${'µ'.repeat(9 * MIB)})` },
      [': Editable board files exceed 16 MiB'],
    ],
  ])('%s', (_case, files, found) => expect(issues(EditableBoardFiles, files)).toEqual(found))
})

test('one team project with a broken id makes the whole list invalid', () => {
  const team = { id: project, name: 'Lamp', role: 'viewer', publishedAt: null }
  // An unknown key is merely dropped, so a newer cloud answer can still be read.
  expect(TeamProjects.parse({ projects: [{ ...team, later: 1 }] })).toEqual({ projects: [team] })
  expect(issues(TeamProjects, { projects: [team, { ...team, id: 'x' }] })).toHaveLength(1)
})

test('a share link keeps only the origin of the web application, and takes no broken id', () => {
  // The path and the query of the address go, but the port 8443 stays because it belongs to the
  // origin.
  expect(sharedProjectUrl('Share_id-0123456', 'https://app.cloud.test:8443/dashboard?x=1')).toBe(
    'https://app.cloud.test:8443/share/Share_id-0123456',
  )
  // Dots and slashes aren't in the alphabet of a share id, so an id can't lead to another path.
  // The next case has a valid id and fails because its address has no scheme or host.
  expect(() => sharedProjectUrl('../../projects/0')).toThrow('invalid_format')
  expect(() => sharedProjectUrl('Share_id-0123456', '/dashboard')).toThrow('Invalid URL')
})

// `sourceState` wins where it is given: the first row says "missing" although `sourceAvailable` is
// true. Without it the flag decides between the first and the last label. `as const` keeps the
// states as literals, which the parameter's type requires.
test.each([
  [{ sourceState: 'missing', sourceAvailable: true }, 'PCB source missing'],
  [{ sourceState: 'schematic-only', sourceAvailable: false }, 'Schematic only'],
  [{ sourceAvailable: true }, 'PCB available'],
  [{ sourceAvailable: false }, 'PCB source missing'],
] as const)('the source of %j: %s', (source, label) => expect(sharedSourceLabel(source)).toBe(label))
