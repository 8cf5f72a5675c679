/*
 * Checks how a saved output is judged by the receipt beside it, against a running core service.
 * Projects are written with an output, its inputs and a receipt, one of them is changed, and the
 * resulting state is compared. Labels and the need for review are checked apart from that, on
 * plain results without a service.
 */
import { expect, test as plainTest, vi } from 'vitest'
import { boardProject, digest, type Files, generatedAt, PCB } from '../../../../tests/board-project.ts'
import { test } from '../../../../tests/running-core.ts'
import { rootBoard } from '../connection/board-ref.ts'
import type { CoreClient } from '../connection/client.ts'
import {
  inspectOutputRevision,
  inspectOutputRevisions,
  outputInputsNeedReview,
  outputRevisionLabel,
  type OutputRevisionResult,
  type OutputRevisionTarget,
} from './output-revisions.ts'

const board = { sourceId: 'sensor', manifestSha256: digest('manifest') }
const zip = 'exports/files.zip'
/**
 * The order matters: receipts list the inputs as they stand here, gerbers first, and the first
 * doubt decides the state.
 */
const inputs = { 'exports/gerbers.zip': 'copper', 'exports/bom.csv': 'R1' }

/**
 * Without a `board` in `change` the receipt speaks for the root board. Digests are those of the
 * files as first written, so a file changed in the project no longer fits.
 */
const receipt = (projectId: string, change: object = {}) => ({
  contract: 'tallvine.output-revision.v1',
  projectId,
  artifact: zip,
  artifactSha256: digest('zip'),
  basis: 'saved-files',
  inputs: Object.entries(inputs).map(([path, content]) => ({ path, sha256: digest(content) })),
  generatedAt,
  dependencies: 'unverified',
  ...change,
})

/** By itself and among others an output is judged alike. */
async function inspected(client: CoreClient, target: OutputRevisionTarget): Promise<OutputRevisionResult> {
  const alone = await inspectOutputRevision(client, target)
  expect(await inspectOutputRevisions(client, [target])).toEqual({ [target.path]: alone })
  return alone
}

// The last two rows spoil both inputs in opposite ways. Gerbers gone and BOM changed gives
// "missing-input"; gerbers changed and BOM gone gives "input-changed".
test.for<[string, Files, OutputRevisionResult['state']]>([
  ['as it was made', {}, 'inputs-unchanged'],
  ['that has gone', { [zip]: null }, 'missing-artifact'],
  ['that was written again', { [zip]: 'zip 2' }, 'artifact-changed'],
  ['of which an input has gone', { 'exports/gerbers.zip': null, 'exports/bom.csv': 'R2' }, 'missing-input'],
  ['of which an input has changed', { 'exports/gerbers.zip': 'tin', 'exports/bom.csv': null }, 'input-changed'],
])('a packed output %s', async ([, changes, state], { core }) => {
  const { client, id, write } = await boardProject(core, { [zip]: 'zip', ...inputs, ...changes })
  // The receipt must name the project's ID, which is known only once the project exists.
  await write({ [`${zip}.revision.json`]: receipt(id) })
  expect(await inspected(client, { path: zip, board: rootBoard(id) })).toEqual({
    state,
    basis: 'saved-files',
  })
})

test('an output counts only for the board that its receipt names', async ({ core }) => {
  const { client, id, write } = await boardProject(core, {
    'sensor/board.kicad_pcb': PCB,
    'sensor/exports/a.step': '3D',
  })
  const path = 'sensor/exports/a.step'
  const sensor = { projectId: id, directory: 'sensor', selection: board }
  const inspect = async (change: object, output = path) =>
    (await inspected(client, { path: output, board: { ...sensor, ...change } })).state
  // No receipt has been written yet, so there is nothing to compare.
  expect(await inspect({})).toBe('untracked')
  // Paths in the receipt are relative to the board's folder: "exports/a.step", not
  // "sensor/exports/a.step".
  const saved = receipt(id, {
    board,
    artifact: 'exports/a.step',
    artifactSha256: digest('3D'),
    basis: 'pcb',
    inputs: [{ path: 'board.kicad_pcb', sha256: digest(PCB) }],
  })
  await write({ 'sensor/exports/a.step.revision.json': saved })
  expect(await inspect({})).toBe('inputs-unchanged')
  // The files are still unchanged here. Source and manifest digest must both agree with the
  // receipt, so a missing selection or a newer manifest is enough to refuse it.
  expect(await inspect({ selection: undefined })).toBe('scope-unverified')
  expect(await inspect({ selection: { ...board, manifestSha256: digest('newer manifest') } })).toBe('scope-unverified')
  await write({ 'sensor/exports/a.step.revision.json': { ...saved, projectId: 'other' } })
  expect(await inspect({})).toBe('scope-unverified')

  // Both paths are refused before any receipt is asked for. The first isn't in "display/"; the
  // second begins with "sensor/" but climbs out of it again.
  const look = vi.spyOn(client, 'outputReceipts')
  expect(await inspect({ directory: 'display' })).toBe('scope-unverified')
  expect(await inspect({}, 'sensor/../a.step')).toBe('scope-unverified')
  expect(look).not.toHaveBeenCalled()
})

// A result that hasn't arrived reads like an untracked one and asks for no review, whereas
// unverified ownership does.
plainTest.each<[OutputRevisionResult | undefined, string, boolean]>([
  [undefined, 'Source not checked', false],
  [{ state: 'inputs-unchanged', basis: 'saved-files' }, 'Packaged files unchanged · PCB not compared', false],
  [{ state: 'input-changed', basis: 'schematic' }, 'Schematic changed since export · Review output', true],
  [{ state: 'scope-unverified' }, 'Output ownership unverified', true],
])('%j is shown as "%s"', (result, label, needsReview) => {
  expect([outputRevisionLabel(result), outputInputsNeedReview(result)]).toEqual([label, needsReview])
})
