/*
 * Tests the inspections of one member board: its saved 3D model, its design-rule report, and its
 * parts and outline. The model and report tests write a small assembly project into a running core
 * service and inspect it through the real client. They vary one file or receipt at a time and
 * expect the matching state. The last test needs no service: it answers the tool call itself, to
 * control the totals, the truncation and the owner in the reply.
 */
import { expect } from 'vitest'
import {
  assemblyOf,
  boardProject,
  digest,
  drcReport,
  type Files,
  modelReceipt,
  PCB,
  saveAfterEachLook,
} from '../../../../tests/board-project.ts'
import { test } from '../../../../tests/running-core.ts'
import type { TestCore } from '../../../../tests/core-process.ts'
import {
  type AssemblyBoardModelInspection,
  inspectAssemblyBoard,
  inspectAssemblyBoardModel,
  inspectAssemblyPcbCheck,
} from './assembly-boards.ts'

const LED_PCB = '(kicad_pcb (model "${KICAD9_3DMODEL_DIR}/led_smd.3dshapes/LED_0603.wrl"))'
const manifest = assemblyOf('sensor')
/**
 * The selection is tied to the manifest by digest, so it fits only while the stored manifest has
 * exactly these bytes.
 */
const board = { sourceId: 'sensor', manifestSha256: digest(JSON.stringify(manifest)) }
const receiptPath = 'sensor/renders/board.glb.revision.json'

/** An assembly with one member. Its receipts are made by the functions, which get the owner. */
async function memberProject(core: TestCore, files: Files, receipts: Record<string, (boardSource: object) => object>) {
  const project = await boardProject(core, {
    'tallvine.assembly.json': manifest,
    'sensor/board.kicad_pcb': PCB,
    ...files,
  })
  // The project id exists only after the project has been made. That is why receipts come as
  // functions and are written in a second step.
  const owner = { projectId: project.id, ...board }
  await project.write(Object.fromEntries(Object.entries(receipts).map(([path, make]) => [path, make(owner)])))
  return project
}

/**
 * The change is spread last, so a case can replace any field, the owner included, or blank one out
 * with undefined. The PCB text decides which source the receipt vouches for.
 */
const receipt =
  (change: object, pcb = PCB) =>
  (boardSource: object) => ({
    ...modelReceipt(pcb, 'glTF'),
    boardSource,
    warnings: ['No model for J1'],
    pendingModels: 2,
    ...change,
  })
const made = { warnings: ['No model for J1'], pendingModels: 2 }
/**
 * What the inspection tells when the receipt isn't this board's: the notes of a foreign receipt
 * must not be shown as its own.
 */
const unknown = { warnings: [], pendingModels: 0 }

// Each case gives the files that differ, the receipt, and the state and notes expected. The two
// cases without a lens version differ in the PCB alone: the missing version matters where the
// board names an LED model, and not on the plain PCB.
test.for<[string, Files, ReturnType<typeof receipt>, AssemblyBoardModelInspection['state'], object]>([
  ['as it was made', {}, receipt({}), 'source-unchanged', made],
  ['that has gone', { 'sensor/renders/board.glb': null }, receipt({}), 'missing-model', made],
  ['of another board', {}, receipt({ boardSource: { projectId: 'p', ...board } }), 'scope-unverified', unknown],
  ['that was written again', { 'sensor/renders/board.glb': 'glTF 2' }, receipt({}), 'artifact-changed', made],
  ['of an older PCB', {}, receipt({}, 'older'), 'source-changed', made],
  [
    'with LEDs of the old kind',
    { 'sensor/board.kicad_pcb': LED_PCB },
    receipt({ ledLensVersion: undefined }, LED_PCB),
    'source-changed',
    made,
  ],
  ['without LEDs', {}, receipt({ ledLensVersion: undefined }), 'source-unchanged', made],
])("a member's 3D model %s", async ([, files, make, state, notes], { core }) => {
  const { client, id } = await memberProject(
    core,
    { 'sensor/renders/board.glb': 'glTF', ...files },
    { [receiptPath]: make },
  )
  const found = await inspectAssemblyBoardModel(client, id, board)
  expect(found).toMatchObject({ board, path: 'sensor/renders/board.glb', state, ...notes })
  // The state is asked first because a removed file is null in the table, and the fallback after
  // it would wrongly expect the default text.
  expect((await found.model?.text()) ?? null).toBe(
    state === 'missing-model' ? null : (files['sensor/renders/board.glb'] ?? 'glTF'),
  )
})

test("a member's report is shown once it is known to be its own", async ({ core }) => {
  const { client, id, write } = await memberProject(core, {}, {})
  const report = async (pcb: string, manifestSha256 = board.manifestSha256) => ({
    ...(await drcReport(pcb)),
    boardSource: { projectId: id, sourceId: 'sensor', manifestSha256 },
  })
  // Every call writes to the same path, so the steps build on one project and each report replaces
  // the one before; null stands for no report.
  const inspect = async (saved: object | null) => {
    await write({ 'sensor/reports/drc.json': saved })
    const { state, report: shown } = await inspectAssemblyPcbCheck(client, id, board)
    return [state, shown]
  }
  expect(await inspect(null)).toEqual(['missing-report', null])
  expect(await inspect(await report(PCB))).toEqual(['source-unchanged', await report(PCB)])
  // A report on an older PCB is out of date but still this board's own, so it is shown in full.
  expect(await inspect(await report('older'))).toEqual(['source-changed', await report('older')])
  // The PCB matches here, but the owner names another manifest. That alone is enough to withhold
  // the report.
  expect(await inspect(await report(PCB, digest('older manifest')))).toEqual(['scope-unverified', null])
})

test('a PCB that changes while its model or its report is looked at fails their inspection', async ({ core }) => {
  const project = await memberProject(core, {}, {})
  const { client, id } = project
  // From here on the PCB is changed behind the inspection's back, so what it read first and what
  // it finds later no longer agree.
  saveAfterEachLook(project, 'sensor/board.kicad_pcb')
  await expect(inspectAssemblyBoardModel(client, id, board)).rejects.toThrow('PCB changed while checking its model.')
  await expect(inspectAssemblyPcbCheck(client, id, board)).rejects.toThrow('Recheck sources before running DRC.')
  // A selection made under another manifest is refused as gone, with a different message from that
  // for a PCB that changes midway.
  const older = { ...board, manifestSha256: digest('older manifest') }
  await expect(inspectAssemblyPcbCheck(client, id, older)).rejects.toThrow('Board source changed or is unavailable.')
})

test("a member's parts are counted, and its outline measured, whatever its shape", async () => {
  const part = { ref: 'R1', value: '', footprint: '', x: 1, y: 2, rotation: 0, locked: false, flipped: false }
  const edge = {
    id: 'e',
    owner: 'board',
    locked: false,
    toolOwnedOutline: false,
    start: { x: 0, y: 0 },
    end: { x: 5, y: 3 },
  }
  // The segment spans x 0 to 5 and y 0 to 1, and the arc ends at x 5, y 3, so the expected box is
  // 0 to 5 by 0 to 3. The row on layer 1 is no part of the outline.
  const rows = [
    { ...edge, layer: 47, kind: 'segment', end: { x: 5, y: 1 } },
    { ...edge, layer: 47, kind: 'arc', start: { x: 2, y: 0 } },
    { ...edge, layer: 1, kind: 'segment' },
  ]
  // The given fields are spread over one listed part, so a total can be claimed that differs from
  // the rows. The owner can be replaced to imitate a reply about another board.
  const inspect = (components: object, geometry: object, owner: object = board) => {
    const json = {
      contract: { name: 'orvenix.pcb-inspection', version: '2.0.0' },
      coordinateSystem: { units: 'mm', origin: 'KiCad board origin', x: 'right', y: 'down' },
      revision: digest(PCB),
      results: { components: { rows: [part], ...components }, board_geometry: geometry },
      _board: { projectId: 'p', ...owner },
    }
    return inspectAssemblyBoard({ callTool: async () => ({ result: { json } }) }, 'p', board)
  }
  const outlineBounds = { minX: 0, minY: 0, maxX: 5, maxY: 3 }
  expect(await inspect({ total: 700 }, { rows, truncated: false })).toMatchObject({ partCount: 700, outlineBounds })
  // A total of 0 is less than the one listed part, so the count becomes 1. The edges are the same
  // as before, but a truncated list gives no outline.
  expect(await inspect({ total: 0 }, { rows, truncated: true })).toMatchObject({
    parts: [part],
    partCount: 1,
    outlineBounds: null,
  })
  // Geometry without rows is an error, unlike a truncated one, which merely leaves the outline
  // out.
  await expect(inspect({}, {})).rejects.toThrow('The selected board has no usable native geometry inspection.')
  await expect(inspect({}, { rows }, { ...board, sourceId: 'x' })).rejects.toThrow(
    'does not belong to the selected board',
  )
})
