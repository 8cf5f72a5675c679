import { CheckSummary } from '@orvenix/model/check-reports'
import { DRC_REPORT_PATH, ERC_REPORT_PATH, KICAD_RULES_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import * as z from 'zod'
import { PARITY_RULES } from '../board/checks/check-parity.ts'
import { PCB_RULES } from '../board/checks/check-pcb.ts'
import { SCHEMATIC_RULES } from '../board/checks/check-schematic.ts'
import { countFindings } from '../board/checks/findings.ts'
import { hierarchyRevision } from '../board/schematic/schematic-inspection.ts'
import type { Board } from '../boards.ts'
import { timestamp } from '../clock.ts'
import { inWorker } from '../heavy/in-worker.ts'
import { expectedPcb, expectedSourceSha256, projectSettings } from './saved-pcb.ts'
import { schematicFiles } from './saved-schematic.ts'
import { defineTool } from './tool.ts'

export const verifyDrc = defineTool({
  name: 'verify_drc',
  toolset: 'verify',
  title: 'Check the board',
  description: `Checks the saved PCB and writes what it finds to ${DRC_REPORT_PATH}. It knows these rules: ${[...PCB_RULES, ...PARITY_RULES].join(', ')}.`,
  args: z.object({
    schematicParity: z
      .boolean()
      .default(true)
      .describe('Whether to compare the PCB with the schematic, if there is one.'),
    expectedSourceSha256,
  }),
  answer: CheckSummary,
  readOnly: true,
  job: true,
  async run({ schematicParity, expectedSourceSha256: expected }, { board, signal }) {
    const { sha256, data } = await expectedPcb(board, expected)
    const settings = await projectSettings(board)
    const compares = schematicParity && (await board.find(SCHEMATIC_PATH)) !== undefined
    const sheets = compares ? await schematicFiles(board) : undefined
    const findings = await inWorker('checkBoard', { data, settings, compares }, signal, { read: sheets?.read })
    const ownRules = (await board.find(KICAD_RULES_PATH))?.data.includes('(rule')
    const note = ownRules ? `The board's own rules in ${board.prefix}${KICAD_RULES_PATH} were not checked.` : undefined
    const path = await writeReport(board, signal, DRC_REPORT_PATH, {
      pcbRevision: { sha256, bytes: data.length },
      schematicParityChecked: compares,
      rules: [...PCB_RULES, ...(compares ? PARITY_RULES : [])],
      note,
      ...findings,
    })
    return { counts: countFindings(Object.values(findings).flat()), path, note }
  },
})

export const verifyErc = defineTool({
  name: 'verify_erc',
  toolset: 'verify',
  title: 'Check the schematic',
  description: `Checks the saved schematic and writes what it finds to ${ERC_REPORT_PATH}. It knows these rules: ${SCHEMATIC_RULES.join(', ')}.`,
  args: z.object({}),
  answer: CheckSummary,
  readOnly: true,
  job: true,
  async run(_args, { board, signal }) {
    const { read, hashes } = await schematicFiles(board)
    const sheets = await inWorker('checkSheets', { settings: await projectSettings(board) }, signal, { read })
    const path = await writeReport(board, signal, ERC_REPORT_PATH, {
      schematicRevision: await hierarchyRevision(hashes),
      rules: SCHEMATIC_RULES,
      sheets,
    })
    return { counts: countFindings(sheets.flatMap(({ violations }) => violations)), path }
  },
})

/** In the form of KiCad's own reports, which the page reads too. Gives the path in the project. */
const writeReport = (
  { project, prefix, boardSource }: Board,
  signal: AbortSignal,
  name: string,
  report: object,
): Promise<string> =>
  project.change(async (writer) => {
    signal.throwIfAborted()
    const about = { coordinate_units: 'mm', date: timestamp(), boardSource }
    await writer.write(prefix + name, JSON.stringify({ ...about, ...report }, null, 2))
    return prefix + name
  })
