/*
 * Checks the keeping of a drawing whose PCB has since changed, against a running core service. The
 * shared project holds a PCB, a drawing and a receipt made for the PCB text "older", so the source
 * is in doubt while the drawing still fits its digest. That is the one state in which a choice can
 * be captured; the failing cases each spoil it in one place and expect the reason.
 */
import { expect } from 'vitest'
import {
  assemblyOf,
  boardProject,
  digest,
  drawingReceipt,
  type Files,
  PCB,
  saveAfterEachLook,
} from '../../../../tests/board-project.ts'
import { test } from '../../../../tests/running-core.ts'
import { captureKeptOutput, inspectKeptOutputIdentity, keptOutputKey, keptOutputMatches } from './kept-outputs.ts'

const receiptPath = 'renders/pcb.svg.revision.json'
const receipt = drawingReceipt('older', '<svg/>')
const saved = { 'board.kicad_pcb': PCB, 'renders/pcb.svg': '<svg/>', [receiptPath]: receipt }

test('a drawing of an older PCB can be kept until anything changes', async ({ core }) => {
  const { client, id, write } = await boardProject(core, saved)
  const choice = await captureKeptOutput(client, id, 'pcb-preview')
  expect(choice).toEqual({
    sourceSha256: digest(PCB),
    artifactSha256: digest('<svg/>'),
    receiptSha256: digest(JSON.stringify(receipt)),
    keptAt: expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z$/) as string,
  })
  // Looks afresh at each call, so the same choice can be held against the project before and after
  // a write.
  const holds = async () => keptOutputMatches(choice, await inspectKeptOutputIdentity(client, id, 'pcb-preview'))
  expect(await holds()).toBe(true)
  // A new date alone ends the choice: the receipt is compared by the digest of its whole text,
  // though PCB and drawing are as before.
  await write({ [receiptPath]: { ...receipt, generatedAt: '2027-01-02T10:00:00Z' } })
  expect(await holds()).toBe(false)
})

// Each row lays its files over the saved project. With "older" as the PCB the receipt fits again
// and there is nothing to keep; an empty `boardSource` is refused because the key's mere presence
// counts.
test.for<[string, Files]>([
  ['Choose a single-board project before keeping this output.', { 'tallvine.assembly.json': assemblyOf('sensor') }],
  ['This output has no valid source record. Review it before keeping a version.', { [receiptPath]: '{' }],
  ['This output has no verified project-root source record.', { [receiptPath]: { ...receipt, boardSource: {} } }],
  ['This output already matches its saved PCB source.', { 'board.kicad_pcb': 'older' }],
  ['The saved output changed. Review its current file before keeping it.', { 'renders/pcb.svg': '<svg> </svg>' }],
  ['This item is no longer available.', { 'board.kicad_pcb': null }],
])('nothing is kept: %s', async ([reason, changes], { core }) => {
  const { client, id } = await boardProject(core, { ...saved, ...changes })
  await expect(captureKeptOutput(client, id, 'pcb-preview')).rejects.toThrow(reason)
})

test('nothing is kept when the PCB changes meanwhile', async ({ core }) => {
  const project = await boardProject(core, saved)
  saveAfterEachLook(project)
  await expect(captureKeptOutput(project.client, project.id, 'pcb-preview')).rejects.toThrow(
    'The PCB or output record changed while you were choosing. Review it again.',
  )
})

test('a choice belongs to one core service, however its address is written', () => {
  expect(keptOutputKey('http://core/', 'p', 'board-model')).toBe('["http://core","p","board-model"]')
})
