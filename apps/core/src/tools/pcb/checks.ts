/*
 * Checks a saved board or schematic, by KiCad or by our own code in a worker, and writes the
 * findings into the project as a JSON report. Both tools first take the last report, then read the
 * design and the settings it is judged by, and leave the checking to withEngine. While KiCad is at
 * work, the built-in findings may be saved first; the final ones then replace them at the same
 * path. Each report carries digests of what was read, by which hasKicadReport later tells whether
 * it is about the same design.
 */
import { isDeepStrictEqual } from 'node:util'
import { CheckSummary } from '@orvenix/model/check-reports'
import {
  DRC_REPORT_PATH,
  ERC_REPORT_PATH,
  KICAD_PROJECT_PATH,
  KICAD_RULES_PATH,
  PCB_PATH,
  SCHEMATIC_PATH,
} from '@orvenix/model/project-files'
import { type Check, type CheckProof, settingsRevision } from '@orvenix/model/standing'
import * as z from 'zod'
import { PARITY_RULES, PCB_RULES, SCHEMATIC_RULES } from '../../board/checks/rules.ts'
import { countFindings } from '../../board/checks/findings.ts'
import type { Board } from '../../projects/boards.ts'
import { timestamp } from '../../base/clock.ts'
import { boardFindings, schematicFindings } from '../../kicad/checks.ts'
import { BUILT_IN, withEngine } from '../../kicad/engine.ts'
import { isProbe, withProbe } from '../../kicad/own-rules.ts'
import { inWorker } from '../../heavy/in-worker.ts'
import { expectedPcb, expectedSourceSha256 } from '../../design/saved-pcb.ts'
import { type SchematicFiles, schematicFiles } from '../../design/saved-schematic.ts'
import { isProjectPath } from '../../projects/project.ts'
import { soundRecord } from '../../projects/record-file.ts'
import { defineTool } from '../tool.ts'
import { checkLines, newErrors } from './check-lines.ts'

/**
 * The board is judged by its own rules, and against its schematic where there is one and
 * schematicParity isn't turned off.
 */
export const verifyDrc = defineTool({
  name: 'verify_drc',
  toolset: 'verify',
  title: 'Check the board',
  description: `Checks the saved PCB, also against its schematic: each error by name, warnings by their kinds. All of them stand in ${DRC_REPORT_PATH}.`,
  args: z.object({
    schematicParity: z
      .boolean()
      .default(true)
      .describe('Whether to compare the PCB with the schematic, if there is one.'),
    expectedSourceSha256,
  }),
  answer: CheckSummary,
  forAgents: (answer, { project }) => checkLines(answer, project),
  readOnly: true,
  savesFiles: true,
  job: true,
  async run({ schematicParity, expectedSourceSha256: expected }, at) {
    const { board, signal } = at
    // Has to come before any save: both saves below write to this path, and the findings would
    // then be compared with themselves.
    const last = await lastReport(board, DRC_REPORT_PATH)
    const { sha256, data } = await expectedPcb(board, expected)
    const { settings, settingsSha256, files, damaged } = await judgedBy(board, 'drc')
    const ownRules = files[KICAD_RULES_PATH]
    const unread = `The board's own rules in ${board.prefix}${KICAD_RULES_PATH} were not checked.`
    // Only a file with a rule in it gets a probe. KiCad's findings must then include the probe's
    // own, or it hasn't taken up the rules.
    const probed = ownRules?.includes('(rule') ? withProbe(ownRules, data.toString()) : undefined
    // This and unreadSheets are set while an engine runs and read by save, so a save can tell only
    // what was found out before it.
    let isRefused = false
    let unreadSheets: string[] = []
    const hasSchematic = await board.has(SCHEMATIC_PATH)
    const compares = schematicParity && hasSchematic
    const sheets = compares ? await schematicFiles(board) : undefined
    const rules = [...PCB_RULES, ...(compares ? PARITY_RULES : [])]
    const task = { data, path: board.prefix + PCB_PATH, settings, compares }
    // The sheets are known once they have been read for the check. One that comes later would have been compared, too.
    const about = () => ({
      pcbRevision: { sha256, bytes: data.length },
      schematicParityChecked: compares,
      sources: [
        { path: PCB_PATH, sha256 },
        ...(sheets ? checkedSheets(sheets) : []),
        ...(hasSchematic ? [] : [{ path: SCHEMATIC_PATH, sha256: null }]),
      ],
      settingsSha256,
    })
    // Joins all that limits the findings into one note, which comes after by in the report and so
    // replaces by.note, its first part. The digests are asked for here and not earlier, when the
    // sheets may not have been read yet.
    const save = async (findings: object, by: CheckedBy) => {
      const notes = [
        by.note,
        damaged,
        by.engine === BUILT_IN
          ? ownRules?.includes('(rule') && unread
          : isRefused && `${unread} KiCad can't read them.`,
        hasSchematic && !compares && 'The board was not compared with its schematic.',
        unreadSheets.length > 0 &&
          `The board was compared with a part of its schematic only. ${unreadSheets.join(' ')}`,
      ]
      // With nothing to tell, the empty text becomes undefined, and JSON.stringify then leaves the
      // key out of the report.
      const note = notes.filter(Boolean).join(' ') || undefined
      const report = { ...about(), ...by, note, rules, ...findings }
      return { note, path: await writeReport(board, signal, DRC_REPORT_PATH, report) }
    }
    // Later entries win: the rules with the probe take the place of the plain ones, and the board
    // is the very data whose digest the report names.
    const checked = await withEngine(at, {
      doing: 'checks the board',
      files: { ...files, ...(probed && { [KICAD_RULES_PATH]: probed }), [PCB_PATH]: data },
      async byKicad(kicad) {
        // Both run side by side. Violations and unconnected items are KiCad's; the worker adds
        // offBoard to the violations and supplies the whole comparison with the schematic.
        const [{ violations, unconnected_items }, { offBoard, schematic_parity, unread: missed }] = await Promise.all([
          boardFindings(kicad),
          inWorker('completeCheck', task, signal, { read: sheets?.read }),
        ])
        unreadSheets = missed
        // With a probe, violations of [probe, clearance] mean that the rules were read, and
        // [clearance] is what remains. If only [clearance] comes back, they were refused, and the
        // note says so.
        isRefused = probed !== undefined && !violations.some(isProbe)
        const found = violations.filter((finding) => !isProbe(finding))
        return { violations: [...found, ...offBoard], unconnected_items, schematic_parity }
      },
      async byUs(until) {
        const own = await inWorker('checkBoard', { ...task, ownRules }, until, { read: sheets?.read })
        unreadSheets = own.unread
        return own.findings
      },
      // Saves the built-in findings with the name of who is still checking. The final save passes
      // no awaited, so that key is gone once the check is done.
      async meanwhile(own, kicad) {
        if (await hasKicadReport(board, DRC_REPORT_PATH, about())) return
        await save(own, { engine: BUILT_IN, awaited: kicad })
      },
    })
    const { result: findings, engine } = checked
    const { path, note } = await save(findings, { engine, note: checked.note })
    // Before KiCad 6 the rules stood in the board itself.
    const hasRules = KICAD_PROJECT_PATH in files || data.includes('(net_class ')
    // A damaged project file has its key in files too, so it gets the note about damage but not
    // this one.
    const usual = `${board.prefix}${KICAD_PROJECT_PATH} is missing: the usual rules were taken, which need not be this board's.`
    // The findings are an object of lists, all of which are counted together. Any further key put
    // in there would be counted as well.
    return {
      counts: countFindings(Object.values(findings).flat()),
      path,
      engine,
      // Not in the report, whose note tells what is still to be checked.
      note: hasRules ? note : [note, usual].filter(Boolean).join(' '),
      ...since(last, engine, findings),
    }
  },
})

/**
 * KiCad's window checks no schematic before every part has its own reference. On the command line it does, and says nothing
 * of them. A sheet whose file is missing it takes for an empty one.
 */
const UNSEEN_BY_KICAD = ['unannotated', 'duplicate_reference', 'missing_sheet', 'missing_symbol']

/**
 * Our own check runs in any case here: it is the whole result without KiCad, and adds to KiCad's
 * what that doesn't tell.
 */
export const verifyErc = defineTool({
  name: 'verify_erc',
  toolset: 'verify',
  title: 'Check the schematic',
  description: `Checks the saved schematic: each error by name, warnings by their kinds. All of them stand in ${ERC_REPORT_PATH}.`,
  args: z.object({}),
  answer: CheckSummary,
  forAgents: (answer, { project }) => checkLines(answer, project),
  readOnly: true,
  savesFiles: true,
  job: true,
  async run(_args, at) {
    const { board, signal } = at
    const last = await lastReport(board, ERC_REPORT_PATH)
    const drawn = await schematicFiles(board)
    const { settings, settingsSha256, files, damaged } = await judgedBy(board, 'erc')
    const ours = await inWorker('checkSheets', { settings }, signal, { read: drawn.read })
    // Can be a plain value, unlike in the board check, because the worker has already read the
    // sheets through drawn. Moved above that call, it could miss them.
    const about = { sources: checkedSheets(drawn), settingsSha256 }
    const save = async (sheets: object, by: CheckedBy) => {
      const note = [by.note, damaged].filter(Boolean).join(' ') || undefined
      const report = { ...about, ...by, note, rules: SCHEMATIC_RULES, sheets }
      return { note, path: await writeReport(board, signal, ERC_REPORT_PATH, report) }
    }
    const checked = await withEngine(at, {
      doing: 'checks the schematic',
      files,
      async byKicad(kicad) {
        const [root, ...others] = await schematicFindings(kicad)
        // Takes these kinds from all of our sheets and puts them in front of the root's
        // violations, so a duplicate reference found on a lower sheet stands under the root. If
        // KiCad gives no sheet at all, ours are the result.
        const unseen = ours.flatMap(({ violations }) => violations.filter(({ type }) => UNSEEN_BY_KICAD.includes(type)))
        return root ? [{ ...root, violations: [...unseen, ...root.violations] }, ...others] : ours
      },
      byUs: () => Promise.resolve(ours),
      async meanwhile(own, kicad) {
        if (await hasKicadReport(board, ERC_REPORT_PATH, about)) return
        await save(own, { engine: BUILT_IN, awaited: kicad })
      },
    })
    const { result: sheets, engine } = checked
    const { path, note } = await save(sheets, { engine, note: checked.note })
    const counts = countFindings(sheets.flatMap(({ violations }) => violations))
    // The sheets are wrapped because newErrors parses a whole report; the lists that aren't given
    // count as empty.
    return { counts, path, engine, note, ...since(last, engine, { sheets }) }
  },
})

/**
 * A loose object keeps the keys beyond engine. A strict choice of keys would drop the findings and
 * digests that since and hasKicadReport look at.
 */
const lastReport = (board: Board, name: string) => board.findRecord(name, z.looseObject({ engine: z.string() }))

/** Which errors are new. Two engines tell the same in other words. */
const since = (last: { engine: string } | null | undefined, engine: string, findings: object) =>
  last?.engine === engine ? { newErrors: newErrors(last, findings) } : {}

/** By what a check judges: as a value, as one digest, and as files for KiCad, all of them read only once. */
async function judgedBy(board: Board, check: Check) {
  const names = [KICAD_PROJECT_PATH, ...(check === 'drc' ? [KICAD_RULES_PATH] : [])]
  const files: Record<string, string> = {}
  // A file that isn't there gets no key, while an empty one does. Later tests with "in files"
  // depend on this difference.
  for (const name of names) {
    const text = await board.text(name)
    if (text !== null) files[name] = text
  }
  // The digest is taken from the texts already held, so it can't be about a later state of the
  // files than the one KiCad gets.
  const settingsSha256 = await settingsRevision({ text: (path) => files[path] ?? null }, check)
  const settings = soundRecord(Buffer.from(files[KICAD_PROJECT_PATH] ?? ''), z.unknown())
  // A missing file is not a damaged one, so undefined settings count as damage only if there was a
  // text.
  const isDamaged = KICAD_PROJECT_PATH in files && settings === undefined
  const damaged =
    isDamaged && `${board.prefix}${KICAD_PROJECT_PATH} is damaged: the usual rules were taken, not its own.`
  return { settings, settingsSha256, files, damaged }
}

/** A sheet that was missing can only come later where a project can hold it. */
const checkedSheets = ({ hashes, missing }: SchematicFiles): CheckProof['sources'] => [
  ...[...hashes].map(([path, sha256]) => ({ path, sha256 })),
  ...[...missing].flatMap((path) => (isProjectPath(path) ? [{ path, sha256: null }] : [])),
]

/**
 * Spread into the report as it is, so these names are also keys there.
 */
interface CheckedBy {
  engine: string
  note?: string | undefined
  /** Who is still checking, and will take the place of these findings. */
  awaited?: string
}

/** Whether KiCad has looked at the very same design before. Our own findings would tell less, and stay if the check is cancelled. */
async function hasKicadReport(board: Board, name: string, about: object): Promise<boolean> {
  const report = await lastReport(board, name)
  // A built-in report never stands in the way, even one about the same design: it is simply
  // written anew.
  if (!report || report.engine === BUILT_IN) return false
  // Only the keys of about are compared, so date, note and findings don't matter. One other
  // settingsSha256 is enough for false, and so are the same sources in another order.
  const said = Object.fromEntries(Object.keys(about).map((key) => [key, report[key]]))
  return isDeepStrictEqual(said, about)
}

/** In the form of KiCad's own reports, which the page reads too. Gives the path in the project. */
const writeReport = (
  { project, prefix, boardSource }: Board,
  signal: AbortSignal,
  name: string,
  report: object,
): Promise<string> =>
  project.change(async (writer) => {
    // Asked inside the change, right before the write, so a job cancelled during the check leaves
    // the earlier report as it was.
    signal.throwIfAborted()
    const about = { coordinate_units: 'mm', date: timestamp(), boardSource }
    await writer.write(prefix + name, JSON.stringify({ ...about, ...report }, null, 2))
    return prefix + name
  })
