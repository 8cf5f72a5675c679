/*
 * Checks how saved outputs of a board are judged against the files they were made from: drawing,
 * 3D model, design-rule report and enclosure. Each case starts from a project in which outputs and
 * receipts agree, overlays a few changed files, and asks the inspections for their verdict through
 * the client of a running core. The tables pair two kinds of output so that one change shows its
 * effect on both.
 */
import { expect, vi } from 'vitest'
import {
  boardProject,
  digest,
  drawingReceipt,
  drcReport,
  type Files,
  modelReceipt,
  PCB,
} from '../../../../tests/board-project.ts'
import { test } from '../../../../tests/running-core.ts'
import {
  inspectBoardModelRevision,
  inspectEnclosureSourceRevision,
  inspectPcbCheckRevision,
  inspectPcbPreviewRevision,
} from './board-revisions.ts'

/**
 * The receipts are made from the same PCB and output contents as stand beside them, so without
 * changes nothing is out of date.
 */
const saved = {
  'board.kicad_pcb': PCB,
  'renders/pcb.svg': '<svg/>',
  'renders/pcb.svg.revision.json': drawingReceipt(PCB, '<svg/>'),
  'renders/board.glb': 'glTF',
  'renders/board.glb.revision.json': modelReceipt(PCB, 'glTF'),
}
/**
 * A null in place of the content means that the project lacks the file.
 */
const outputsGone = { 'renders/pcb.svg': null, 'renders/board.glb': null }
const outputsChanged = { 'renders/pcb.svg': '<svg> </svg>', 'renders/board.glb': 'glTF 2' }
/**
 * Puts the same change into both receipts, so that one row of the table covers the drawing and the
 * model.
 */
const receipts = (change: object) => ({
  'renders/pcb.svg.revision.json': { ...drawingReceipt(PCB, '<svg/>'), ...change },
  'renders/board.glb.revision.json': { ...modelReceipt(PCB, 'glTF'), ...change },
})
/** They would have shown this sheet, had it been there. */
const dependencies = { revision: digest('[]'), files: [{ path: 'power.kicad_sch', sha256: null }], unresolved: [] }
const none = { 'renders/pcb.svg.revision.json': null, 'renders/board.glb.revision.json': null }
/**
 * One isn't JSON at all, the other is JSON but no receipt; both count as having none.
 */
const broken = { 'renders/pcb.svg.revision.json': '{', 'renders/board.glb.revision.json': '[]' }

// Where two things are wrong, the rows fix which is reported: a missing PCB before a missing
// output, and a changed output before a changed PCB. A single added newline is enough to give the
// PCB another digest. The sheet that was recorded as absent makes the outputs outdated as soon as
// it exists.
test.for<[string, Files, string]>([
  ['as they were made', {}, 'current'],
  ['without receipts', none, 'untracked'],
  ['with broken receipts', broken, 'untracked'],
  ['with a receipt that names another file', receipts({ artifact: 'renders/other.svg' }), 'untracked'],
  ['gone, like the PCB', { ...outputsGone, 'board.kicad_pcb': null }, 'missing-source'],
  ['gone', outputsGone, 'missing-artifact'],
  ['changed, like the PCB', { ...outputsChanged, 'board.kicad_pcb': `${PCB}\n` }, 'artifact-changed'],
  ['older than the PCB', { 'board.kicad_pcb': `${PCB}\n` }, 'source-changed'],
  ['with the same dependencies', receipts({ dependencySnapshot: dependencies }), 'current'],
  [
    'with other dependencies',
    { ...receipts({ dependencySnapshot: dependencies }), 'power.kicad_sch': '(kicad_sch)' },
    'source-changed',
  ],
])('a drawing and a model %s', async ([, changes, state], { core }) => {
  const { client, id } = await boardProject(core, { ...saved, ...changes })
  // Drawing and model share their fault states but name the good one differently, which "current"
  // stands for in the table.
  expect([await inspectPcbPreviewRevision(client, id), await inspectBoardModelRevision(client, id)]).toEqual(
    state === 'current' ? ['matches-source', 'source-unchanged'] : [state, state],
  )
})

test('a drawing in a folder is judged for the PCB that the caller knows', async ({ core }) => {
  // Only the files move into the folder; the paths inside the receipts stay as they were, since
  // they are read relative to the board's folder.
  const files = Object.entries(saved).map(([path, content]) => [`sensor/${path}`, content] as const)
  const { client, id } = await boardProject(core, Object.fromEntries(files))
  expect(await inspectPcbPreviewRevision(client, id, 'sensor', digest(PCB))).toBe('matches-source')
  // The drawing itself is still in order here. The call fails because the caller's digest isn't
  // that of the PCB now in the folder.
  await expect(inspectPcbPreviewRevision(client, id, 'sensor', digest('older'))).rejects.toThrow(
    'PCB changed while checking its preview. Recheck project sources.',
  )
  await expect(inspectPcbPreviewRevision(client, id, '../sensor')).rejects.toThrow('portable project-relative path')
  // A failed request must reach the caller, and not pass for a missing receipt, which would be
  // "untracked".
  vi.spyOn(client, 'outputReceipts').mockRejectedValue(new Error('No connection.'))
  await expect(inspectPcbPreviewRevision(client, id)).rejects.toThrow('No connection.')
})

const enclosure = (pcb: string, version = '2.0.0') => ({
  contract: { name: 'orvenix.enclosure', version },
  pcbRevision: digest(pcb),
})

// Version 3.0.0 leaves the enclosure "untracked" although its PCB digest is right. Added design
// rules affect the report alone, for an enclosure is compared with nothing but the PCB.
test.for<[string, Files, string, string]>([
  ['of this PCB', {}, 'source-unchanged', 'unchanged'],
  ['that are missing', { 'reports/drc.json': null, 'enclosure.json': null }, 'missing-report', 'untracked'],
  ['in another form', { 'reports/drc.json': {}, 'enclosure.json': enclosure(PCB, '3.0.0') }, 'untracked', 'untracked'],
  ['of a PCB that has gone', { 'board.kicad_pcb': null }, 'missing-source', 'missing-pcb'],
  ['of an older PCB', { 'board.kicad_pcb': `${PCB}\n` }, 'source-changed', 'changed'],
  ['by other rules', { 'board.kicad_dru': '(version 1)' }, 'checked-otherwise', 'unchanged'],
])('a check report and an enclosure %s', async ([, changes, check, fit], { core }) => {
  const report = await drcReport(PCB)
  const files = { 'board.kicad_pcb': PCB, 'reports/drc.json': report, 'enclosure.json': enclosure(PCB, '1.0.0') }
  const { client, id } = await boardProject(core, { ...files, ...changes })
  expect([await inspectPcbCheckRevision(client, id), await inspectEnclosureSourceRevision(client, id)]).toEqual([
    check,
    fit,
  ])
})
