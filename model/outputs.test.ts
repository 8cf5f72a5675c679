/*
 * Checks which receipts of saved outputs are accepted, and with which messages the others are
 * refused. Each case changes one valid receipt and compares the complete list of issues, so an
 * additional complaint fails the test too.
 */
import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { OutputRevision } from './outputs.ts'

const sha256 = 'a'.repeat(64)
const PCB = 'inputs: PCB exports require the captured native PCB'
const SCHEMATIC = 'inputs: Schematic exports require the captured root and native hierarchy inputs'
const PACKAGE = 'inputs: Packaging records the saved manufacturing inputs'

// Duplicate PCB inputs break two rules, and their messages come in the order of the checks.
// "exports/fab.zip" is refused because it is the receipt's own artifact: a package can't be its
// own input.
test.each<[basis: string, inputs: string[], expected: string[]]>([
  ['pcb', ['board.kicad_pcb'], []],
  ['pcb', ['boards/board.kicad_pcb'], [PCB]],
  ['pcb', ['board.kicad_pcb', 'board.kicad_pro'], [PCB]],
  ['pcb', ['board.kicad_pcb', 'board.kicad_pcb'], [PCB, 'inputs: Use distinct input files']],
  ['schematic', ['board.kicad_sch', 'board.kicad_pro', 'power.KICAD_SCH'], []],
  ['schematic', ['power.kicad_sch'], [SCHEMATIC]],
  ['schematic', ['board.kicad_sch', 'parts.kicad_sym'], [SCHEMATIC]],
  ['saved-files', ['exports/top.gbr', 'exports/drill.drl'], []],
  ['saved-files', ['exports/fab.zip'], [PACKAGE]],
  ['saved-files', ['exports/top.gbr.revision.json'], [PACKAGE]],
  ['saved-files', ['renders/pcb.svg'], [PACKAGE]],
])('an output with basis "%s" made from %j', (basis, inputs, expected) => {
  expect(issues(OutputRevision, receipt({ basis, inputs: inputs.map((path) => ({ path, sha256 })) }))).toEqual(expected)
})

test('an output lies in the folder of the renders or of the exports', () => {
  // "renders" without a slash is the folder itself, not something in it.
  for (const artifact of ['reports/drc.json', 'renders']) {
    expect(issues(OutputRevision, receipt({ artifact }))).toEqual(['artifact: Use a saved output path'])
  }
})

/**
 * The change is spread last, so it replaces whole fields.
 */
const receipt = (change: object) => ({
  contract: 'tallvine.output-revision.v1',
  projectId: 'lamp',
  artifact: 'exports/fab.zip',
  artifactSha256: sha256,
  basis: 'pcb',
  inputs: [{ path: 'board.kicad_pcb', sha256 }],
  generatedAt: '2026-05-04T12:30:00Z',
  dependencies: 'unverified',
  ...change,
})
