/*
 * Checks which saved results of a board lose their standing when one of its files changes. The
 * board lives in a plain record of paths and texts. Proofs are made from the untouched design,
 * then held against a copy with the change applied, and the doubts come back as short lines such
 * as "DRC: changed".
 */
import { sha256 } from '@orvenix/common/sha256'
import { expect, test } from 'vitest'
import {
  type BoardFiles,
  checkStanding,
  doubtsAbout,
  proofOfOutput,
  proofOfPicture,
  proofOfSheets,
  settingsRevision,
} from './standing.ts'

type Saved = Record<string, string>

/**
 * Digests are computed from the texts on demand, so changing a text is enough to change its
 * digest. An absent path gives null in both methods.
 */
const filesOf = (saved: Saved): BoardFiles => ({
  text: (path) => saved[path] ?? null,
  digest: (path) => (saved[path] === undefined ? null : sha256(saved[path])),
})

const PROJECT = { board: { design_settings: { rules: { min_clearance: 0.2 }, drc_exclusions: [] } }, erc: {} }

const DESIGN: Saved = {
  'board.kicad_pcb': 'pcb',
  'board.kicad_sch': 'root',
  'power.kicad_sch': 'power',
  'board.kicad_pro': JSON.stringify(PROJECT),
  'renders/pcb.svg': 'drawing',
  'renders/schematic/1.svg': 'sheet',
  'exports/board-PTH.drl': 'holes',
}

/**
 * Takes the digest from the untouched design, never from the changed copy. A path that the design
 * lacks would get the digest of an empty text, so callers pass only paths listed there.
 */
async function fileThen(path: string) {
  return { path, sha256: await sha256(DESIGN[path] ?? '') }
}

/** Each saved file with the proof of its making, asked again after a change. */
async function doubtful(change: Saved): Promise<string[]> {
  const before = filesOf(DESIGN)
  // Each report also names a sheet that was absent, with a null digest. While it stays absent,
  // null equals null and raises no doubt; once it appears, its digest differs and the check counts
  // as changed.
  const report = async (check: 'drc' | 'erc', sources: string[]) =>
    JSON.stringify({
      sources: [...(await Promise.all(sources.map(fileThen))), { path: 'missing.kicad_sch', sha256: null }],
      settingsSha256: await settingsRevision(before, check),
    })
  const sheets = ['board.kicad_sch', 'power.kicad_sch']
  // The change is spread last so that it wins over the design and the reports.
  const saved = {
    ...DESIGN,
    'reports/drc.json': await report('drc', ['board.kicad_pcb', ...sheets]),
    'reports/erc.json': await report('erc', sheets),
    ...change,
  }
  const now = filesOf(saved)
  const [pcb, drawing, holes, sheet] = await Promise.all(
    ['board.kicad_pcb', 'renders/pcb.svg', 'exports/board-PTH.drl', 'renders/schematic/1.svg'].map(fileThen),
  )
  const common = { generatedAt: '2026-05-04T12:30:00Z', dependencies: 'unverified' } as const
  const standings = {
    DRC: (await checkStanding(now, 'drc')).doubts,
    ERC: (await checkStanding(now, 'erc')).doubts,
    drawing: await doubtsAbout(
      now,
      proofOfPicture({
        ...common,
        contract: 'tallvine.pcb-preview-revision.v1',
        source: 'board.kicad_pcb',
        sourceSha256: pcb!.sha256,
        artifact: 'renders/pcb.svg',
        artifactSha256: drawing!.sha256,
      }),
    ),
    sheets: await doubtsAbout(
      now,
      proofOfSheets({
        ...common,
        contract: 'tallvine.schematic-preview-revision.v1',
        sourceRevision: pcb!.sha256,
        sourceFiles: await Promise.all([...sheets, 'board.kicad_pro'].map(fileThen)),
        sheets: [{ ...sheet!, name: 'Root' }],
      }),
    ),
    export: await doubtsAbout(
      now,
      proofOfOutput({
        ...common,
        contract: 'tallvine.output-revision.v1',
        projectId: 'lamp',
        artifact: holes!.path,
        artifactSha256: holes!.sha256,
        basis: 'pcb',
        inputs: [pcb!],
      }),
    ),
  }
  // The order of the keys above sets the order of the lines, which the expected lists must follow.
  return Object.entries(standings).flatMap(([name, doubts]) => doubts.map(({ why }) => `${name}: ${why}`))
}

/**
 * Replaces whole top-level keys without merging deeper. A change to "board" must therefore repeat
 * the clearance of 0.2, or the rules would change as well.
 */
const withProject = (change: object) => ({ 'board.kicad_pro': JSON.stringify({ ...PROJECT, ...change }) })

test.each<[what: string, change: Saved, doubts: string[]]>([
  ['nothing', {}, []],
  ['the PCB', { 'board.kicad_pcb': 'moved' }, ['DRC: changed', 'drawing: changed', 'export: changed']],
  ['a sheet', { 'power.kicad_sch': 'other' }, ['DRC: changed', 'ERC: changed', 'sheets: changed']],
  ['a sheet that was missing', { 'missing.kicad_sch': 'come' }, ['DRC: changed', 'ERC: changed']],
  ['a rule of the designer', { 'board.kicad_dru': '(version 1)' }, ['DRC: changed']],
  [
    'a severity of the ERC',
    withProject({ erc: { rule_severities: { pin_not_driven: 'ignore' } } }),
    ['ERC: changed', 'sheets: changed'],
  ],
  [
    'an accepted finding',
    withProject({ board: { design_settings: { rules: { min_clearance: 0.2 }, drc_exclusions: ['clearance|1'] } } }),
    ['DRC: changed', 'sheets: changed'],
  ],
  // It may come to the usual rules, by which the checks go once it can't be read.
  ['a project file that is damaged', { 'board.kicad_pro': '{' }, ['DRC: changed', 'ERC: changed', 'sheets: changed']],
  ['the drawing itself', { 'renders/pcb.svg': 'painted over' }, ['drawing: damaged']],
])('what no longer holds after a change of %s', async (_what, change, doubts) => {
  expect(await doubtful(change)).toEqual(doubts)
})
