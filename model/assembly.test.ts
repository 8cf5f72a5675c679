/*
 * Checks which assembly manifests, and which answers built around them, the schemas take. One
 * small valid `manifest` is the base, and most cases spread a change over it, so they differ from
 * valid input in that part alone. `issues` gives a `path: message` text for each problem: an empty
 * list means that the input is accepted.
 */
import { describe, expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { AssemblySchematicInspection, BoardSourceSelection, ProjectAssembly, ProjectBoardSources } from './assembly.ts'

const hash = 'a'.repeat(64)
const left = { id: 'left', name: 'Left', location: 'project', directory: 'boards/left' }
/**
 * An unresolved source carries a provenance in place of a directory.
 */
const cable = { id: 'cable', name: 'Cable', location: 'unresolved', provenance: { path: 'cable.kicad_pcb' } }
const instance = { id: 'one', sourceId: 'left', name: 'Left board' }
/**
 * Has no `connections`, which parsing fills in. A change replaces a whole top-level list, so a
 * case repeats the entries it still needs.
 */
const manifest = { contract: 'tallvine.assembly.v1', sources: [left], instances: [instance] }
const end = (instanceId: string, connector: string) => ({ instanceId, connector })

test('a manifest without connections has an empty list of them', () => {
  expect(ProjectAssembly.parse(manifest)).toEqual({ ...manifest, connections: [] })
})

describe('an assembly accepts', () => {
  // Ids are compared within one collection, so a source and an instance may both be called 'left'.
  // Ends are compared by instance and connector together, so J1 and J2 of one board are distinct.
  // The limit of the canvas, 1e6 either way, is itself allowed.
  test.each<[string, object]>([
    ['the same id in two collections', { instances: [{ ...instance, id: 'left' }] }],
    [
      'an instance of a source that is not imported',
      { sources: [cable], instances: [{ ...instance, sourceId: 'cable' }] },
    ],
    ['two unresolved sources of the same origin', { sources: [left, cable, { ...cable, id: 'cable-2' }] }],
    [
      'a loop between two connectors of one board',
      { connections: [{ id: 'c', name: 'C', a: end('one', 'J1'), b: end('one', 'J2') }] },
    ],
    [
      'a place at the edge of the canvas',
      { instances: [{ ...instance, presentation: { units: 'canvas-px', x: 1e6, y: -1e6 } }] },
    ],
  ])('%s', (_case, change) => expect(issues(ProjectAssembly, { ...manifest, ...change })).toEqual([]))
})

test('every breach of the rules between records is listed, in order', () => {
  // The issues come rule by rule, not record by record: repeated ids first, then directories,
  // instance sources and connections. The second source breaks two rules and so appears twice.
  // Connection 0 is listed three times, for two unknown instances and for joining an end to
  // itself.
  const broken = {
    ...manifest,
    sources: [left, { ...left, name: 'Again' }, cable],
    instances: [instance, { ...instance, sourceId: 'lost' }],
    connections: [
      { id: 'c', name: 'C', a: end('none', 'J1'), b: end('none', 'J1') },
      { id: 'c', name: 'C', a: end('one', 'J1'), b: end('gone', 'J1') },
    ],
  }
  expect(issues(ProjectAssembly, broken)).toEqual([
    'sources.1.id: IDs must be unique in their collection',
    'instances.1.id: IDs must be unique in their collection',
    'connections.1.id: IDs must be unique in their collection',
    'sources.1.directory: Declare a source directory once; use instances to repeat a physical board',
    'instances.1.sourceId: Instance source is not declared',
    'connections.0.a.instanceId: Connection instance is not declared',
    'connections.0.b.instanceId: Connection instance is not declared',
    'connections.0: A connection needs two distinct endpoints',
    'connections.1.b.instanceId: Connection instance is not declared',
  ])
})

describe('an assembly refuses', () => {
  // A length of 1 means that a case breaks one rule and nothing besides. Appending `left` to the
  // 129 generated sources serves this, as the instance still finds its source declared.
  test.each<[string, object]>([
    ['no instances', { instances: [] }],
    [
      '129 sources',
      { sources: Array.from({ length: 129 }, (_, n) => ({ ...cable, id: `s${n}` })).concat(left as never) },
    ],
    ['an unresolved source without provenance', { sources: [left, { ...cable, provenance: undefined }] }],
    ['an unresolved source with a folder', { sources: [left, { ...cable, directory: '.' }] }],
    ['a folder with a leading dot segment', { sources: [{ ...left, directory: './boards' }] }],
    [
      'a place beyond the canvas',
      { instances: [{ ...instance, presentation: { units: 'canvas-px', x: 1_000_001, y: 0 } }] },
    ],
    ['an unknown key', { version: 1 }],
  ])('%s', (_case, change) => expect(issues(ProjectAssembly, { ...manifest, ...change })).toHaveLength(1))
})

test('the answer on board sources may grow, the manifest inside it may not', () => {
  const answer = {
    projectId: 'p',
    mode: 'assembly',
    assembly: { ...manifest, connections: [] },
    manifestSha256: hash,
    sources: [{ source: left, status: 'available', pcbPath: 'boards/left/board.kicad_pcb' }],
    observedAt: '2026-05-04T12:30:00.5Z',
    editing: 'explicit-source-tools',
  }
  // The extra key is dropped, not passed on: otherwise the result would differ from `answer`.
  expect(ProjectBoardSources.parse({ ...answer, later: true })).toEqual(answer)
  expect(issues(ProjectBoardSources, { ...answer, assembly: { ...answer.assembly, later: true } })).toHaveLength(1)
})

test('a board selection names no project, a schematic inspection must', () => {
  const board = { sourceId: 'left', manifestSha256: hash, projectId: 'p' }
  const counts = { components: 1, nets: 1, sheets: 1 }
  const inspection = {
    contract: { name: 'orvenix.schematic-inspection', version: '4.0.0' },
    _board: board,
    ownership: 'independent-source-snapshot',
    scope: 'complete-saved-hierarchy',
    hierarchy: {
      aggregateRevision: hash,
      complete: true,
      counts,
      sheets: [{ nativePath: 'board.kicad_sch', hierarchyPath: '/', sha256: hash }],
      issues: [],
      pagination: { returned: 1, total: 1, truncated: false },
    },
  }
  // The same `board` is refused here because it has a `projectId`, and accepted below within the
  // inspection, where its absence is the breach.
  expect(issues(BoardSourceSelection, board)).toHaveLength(1)
  expect(issues(AssemblySchematicInspection, inspection)).toEqual([])
  expect(
    issues(AssemblySchematicInspection, { ...inspection, _board: { ...board, projectId: undefined } }),
  ).toHaveLength(1)
})
