/*
 * Checks how saved schematic drawings are judged against the files they were made from, for a root
 * board and for a member of an assembly. `saved` holds two sheets with a drawing each, and
 * `receipt` records their digests: a test saves both, changes something and looks at the outcome.
 * The receipt is written in a second step, since it names the project's id, which `boardProject`
 * returns. The last test needs no project and checks an answer of the inspection tool.
 */
import { expect } from 'vitest'
import { assemblyOf, boardProject, digest, type Files, generatedAt } from '../../../../tests/board-project.ts'
import { test } from '../../../../tests/running-core.ts'
import {
  captureAssemblySchematicInspection,
  inspectAssemblySchematicPreview,
  inspectRootSchematicPreview,
  type SchematicPreviewInspection,
} from './schematic-inspection.ts'

const receiptPath = 'renders/schematic.revision.json'
const saved = {
  'board.kicad_sch': '(kicad_sch)',
  'power.kicad_sch': '(kicad_sch power)',
  'renders/schematic/1.svg': '<svg>root</svg>',
  'renders/schematic/2.svg': '<svg>power</svg>',
}

/**
 * The digest is taken from `saved`, not from the project, so a later write to the drawing leaves
 * the receipt describing the old content.
 */
const sheet = (page: number, nativePath: keyof typeof saved, drawing: keyof typeof saved) => ({
  path: drawing,
  name: nativePath,
  sha256: digest(saved[drawing]),
  nativeSheet: { identity: `/${page}`, hierarchyPath: `/${page}`, nativePath, pageNumber: page },
})

/**
 * `owner` says whose drawings these are: `projectId` for a root board, `boardSource` for a member.
 */
const receipt = (owner: object) => ({
  contract: 'tallvine.schematic-preview-revision.v1',
  sourceRevision: digest('hierarchy'),
  sourceFiles: (['board.kicad_sch', 'power.kicad_sch'] as const).map((path) => ({ path, sha256: digest(saved[path]) })),
  sheets: [
    sheet(1, 'board.kicad_sch', 'renders/schematic/1.svg'),
    sheet(2, 'power.kicad_sch', 'renders/schematic/2.svg'),
  ],
  generatedAt,
  dependencies: 'unverified',
  ...owner,
})

// 'artifact-changed' tells of the drawing shown, 'source-changed' of the design. A changed drawing
// is still returned, hence '<svg/>'. The receipt doesn't list board.kicad_pro, yet its appearance
// counts as a change of the source. 600 KiB exceed the limit of 512 KiB: that is
// 'scope-unverified' and not 'missing-preview', as there is a receipt.
test.for<[string, Files, SchematicPreviewInspection['state'], string | null]>([
  ['as they were made', {}, 'source-unchanged', '<svg>root</svg>'],
  ['of an older sheet', { 'power.kicad_sch': '(kicad_sch)' }, 'source-changed', '<svg>root</svg>'],
  ['of a sheet that has gone', { 'power.kicad_sch': null }, 'source-changed', '<svg>root</svg>'],
  ['older than the project file', { 'board.kicad_pro': '{}' }, 'source-changed', '<svg>root</svg>'],
  ['of which the first was changed', { 'renders/schematic/1.svg': '<svg/>' }, 'artifact-changed', '<svg/>'],
  ['of which the first has gone', { 'renders/schematic/1.svg': null }, 'artifact-changed', null],
  ['without a receipt', { [receiptPath]: null }, 'missing-preview', null],
  ['with a receipt of 600 KiB', { [receiptPath]: ' '.repeat(600 * 1024) }, 'scope-unverified', null],
  ['of another project', { [receiptPath]: receipt({ projectId: 'other' }) }, 'scope-unverified', null],
])('schematic drawings %s', async ([, changes, state, svg], { core }) => {
  const { client, id, write } = await boardProject(core, saved)
  // `changes` come last, so that a case can replace the receipt itself or remove it with null.
  await write({ [receiptPath]: receipt({ projectId: id }), ...changes })
  expect(await inspectRootSchematicPreview(client, id)).toMatchObject({ board: null, state, svg })
})

test('a page is chosen by its path, and one that has gone is said to have', async ({ core }) => {
  const { client, id, write } = await boardProject(core, saved)
  await write({ [receiptPath]: receipt({ projectId: id }) })
  const power = await inspectRootSchematicPreview(client, id, 'renders/schematic/2.svg')
  expect([power.sheet?.name, power.svg]).toEqual(['power.kicad_sch', '<svg>power</svg>'])
  await expect(inspectRootSchematicPreview(client, id, 'renders/schematic/3.svg')).rejects.toThrow(
    'Select a page again.',
  )
})

test("a member's drawings are its own, as long as the boards are those of which it was chosen", async ({ core }) => {
  const manifest = assemblyOf('sensor')
  const board = { sourceId: 'sensor', manifestSha256: digest(JSON.stringify(manifest)) }
  const files = Object.entries(saved).map(([path, content]) => [`sensor/${path}`, content] as const)
  const { client, id, write } = await boardProject(core, {
    ...Object.fromEntries(files),
    'sensor/board.kicad_pcb': '(kicad_pcb )',
    'tallvine.assembly.json': manifest,
  })
  // Paths within the receipt have no `sensor/` in front: they count from the member's own
  // directory.
  await write({ [`sensor/${receiptPath}`]: receipt({ boardSource: { projectId: id, ...board } }) })
  expect(await inspectAssemblySchematicPreview(client, id, board)).toMatchObject({ board, state: 'source-unchanged' })
  // The boards of this project are in its assembly, with none at the root, so asking without a
  // board fails.
  await expect(inspectRootSchematicPreview(client, id)).rejects.toThrow('The root schematic source changed.')

  // A second member changes the manifest and thus its digest. The earlier selection no longer
  // holds, although the sensor's own files are the same.
  await write({ 'tallvine.assembly.json': assemblyOf('sensor', 'display') })
  await expect(inspectAssemblySchematicPreview(client, id, board)).rejects.toThrow('Select this board again.')
})

test('an answer about the hierarchy counts only for the board that was asked for', () => {
  const board = { sourceId: 'sensor', manifestSha256: digest('manifest') }
  const inspection = {
    contract: { name: 'orvenix.schematic-inspection', version: '4.0.0' },
    _board: { projectId: 'p', ...board },
    ownership: 'independent-source-snapshot',
    scope: 'complete-saved-hierarchy',
    hierarchy: {
      aggregateRevision: digest('hierarchy'),
      complete: true,
      counts: { components: 1, nets: 1, sheets: 1 },
      sheets: [],
      issues: [],
      pagination: { returned: 0, total: 0, truncated: false },
    },
  }
  const reply = { result: { json: inspection } }
  expect(captureAssemblySchematicInspection(reply, 'p', board)).toEqual(inspection)
  // `_board` names 'p', so the answer is refused for another project even though source and
  // manifest match.
  expect(() => captureAssemblySchematicInspection(reply, 'other', board)).toThrow('Inspect this source again.')
})
