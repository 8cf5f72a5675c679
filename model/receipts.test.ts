import { describe, expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import {
  AssemblyBoardModelRevision,
  AssemblySchematicPreviewRevision,
  BoardModelRevision,
  PcbPreviewRevision,
  ProductVideoInputRevision,
  RootSchematicPreviewRevision,
} from './receipts.ts'

const sha256 = 'a'.repeat(64)
const boardSource = { projectId: 'lamp', sourceId: 'left', manifestSha256: sha256 }
const fromPcb = {
  source: 'board.kicad_pcb',
  sourceSha256: sha256,
  artifactSha256: sha256,
  generatedAt: '2026-05-04T12:30:00Z',
}

test('the receipt of a drawing drops keys that it does not know', () => {
  const receipt = { ...fromPcb, contract: 'tallvine.pcb-preview-revision.v1', artifact: 'renders/pcb.svg' }
  expect(PcbPreviewRevision.parse({ ...receipt, boardSource })).toEqual(receipt)
  const dependencySnapshot = { revision: sha256, files: [], unresolved: [], revisions: 1 }
  expect(PcbPreviewRevision.safeParse({ ...receipt, dependencySnapshot }).success).toBe(false)
})

test('only the model receipt of a member always has a list of warnings', () => {
  const receipt = {
    ...fromPcb,
    contract: 'tallvine.board-model-revision.v1',
    artifact: 'renders/board.glb',
    dependencies: 'unverified',
  }
  expect(BoardModelRevision.parse(receipt)).toEqual(receipt)
  expect(AssemblyBoardModelRevision.parse({ ...receipt, boardSource })).toEqual({
    ...receipt,
    boardSource,
    warnings: [],
  })
  expect(BoardModelRevision.safeParse({ ...receipt, pendingModels: 0 }).success).toBe(false)
})

describe('schematic drawings', () => {
  const file = (path: string) => ({ path, sha256 })
  const nativeSheet = (pageNumber: number, nativePath = 'board.kicad_sch') => ({
    identity: `/${pageNumber}`,
    hierarchyPath: '/',
    nativePath,
    pageNumber,
  })
  const sheet = (path: string, native?: object) => ({ path, name: 'Power', sha256, nativeSheet: native })
  const content = {
    contract: 'tallvine.schematic-preview-revision.v1',
    sourceRevision: sha256,
    sourceFiles: [file('board.kicad_sch'), file('board.kicad_pro')],
    sheets: [sheet('renders/schematic/1.svg', nativeSheet(1)), sheet('renders/schematic/sub/2.svg')],
    generatedAt: '2026-05-04T12:30:00.25Z',
    dependencies: 'unverified',
  }
  const SOURCE = 'Use distinct native source paths within the declared board directory'
  const DRAWING = 'Use distinct versioned schematic SVG paths'
  const NATIVE = 'Every circuit page needs one distinct native sheet instance from the captured sources'

  test('only the root needs the native identity of every sheet', () => {
    expect(issues(AssemblySchematicPreviewRevision, { ...content, boardSource })).toEqual([])
    expect(issues(RootSchematicPreviewRevision, { ...content, projectId: 'lamp' })).toEqual([
      ': Working circuit sheets require captured native identities',
    ])
    expect(issues(AssemblySchematicPreviewRevision, { ...content, boardSource, projectId: 'lamp' })).toHaveLength(1)
  })

  test.each<[string, object, string[]]>([
    [
      'source files',
      {
        sourceFiles: ['a.kicad_sch', '../b.kicad_sch', 'c.KICAD_SCH', 'a.kicad_sch', 'board.kicad_pro'].map(file),
        sheets: [sheet('renders/schematic/1.svg')],
      },
      [
        `sourceFiles.1.path: ${SOURCE}`,
        `sourceFiles.2.path: ${SOURCE}`,
        `sourceFiles.3.path: ${SOURCE}`,
        'sourceFiles: The native root schematic is required',
      ],
    ],
    [
      'drawings',
      {
        sheets: [
          'renders/schematic/1.svg',
          'renders/2.svg',
          'renders/schematic/3.SVG',
          'renders/schematic/../4.svg',
          'renders/schematic/1.svg',
        ].map((path) => sheet(path)),
      },
      [1, 2, 3, 4].map((index) => `sheets.${index}.path: ${DRAWING}`),
    ],
    [
      'native sheets',
      {
        sheets: [
          nativeSheet(1),
          nativeSheet(1),
          { ...nativeSheet(2), identity: '/1' },
          nativeSheet(2),
          nativeSheet(3, 'other.kicad_sch'),
        ].map((native, index) => sheet(`renders/schematic/${index}.svg`, native)),
      },
      [1, 2, 3, 4].map((index) => `sheets.${index}.nativeSheet: ${NATIVE}`),
    ],
  ])('every wrong entry is listed: %s', (_case, change, expected) => {
    expect(issues(AssemblySchematicPreviewRevision, { ...content, boardSource, ...change })).toEqual(expected)
  })

  test('257 source files fit, though only 256 sheets do', () => {
    const many = (length: number) => ({
      ...content,
      boardSource,
      sourceFiles: [file('board.kicad_sch'), ...Array.from({ length: length - 1 }, (_, i) => file(`${i}.kicad_sch`))],
    })
    expect(issues(AssemblySchematicPreviewRevision, many(257))).toEqual([])
    expect(issues(AssemblySchematicPreviewRevision, many(258))).toHaveLength(1)
  })
})

test('a product video names each of its models once', () => {
  const outputs = [{ path: 'exports/product-video.mp4', sha256 }]
  const video = (...paths: string[]) => ({
    contract: 'tallvine.video-input-revision.v1',
    inputs: paths.map((path) => ({ path, sha256 })),
    outputs,
  })
  expect(issues(ProductVideoInputRevision, video('renders/board.glb', 'case.STL'))).toEqual([])
  expect(issues(ProductVideoInputRevision, video('case.stl', 'case.stl'))).toEqual([
    ': Revision paths must be distinct',
  ])
  expect(issues(ProductVideoInputRevision, video('case.step'))).toHaveLength(1)
})
