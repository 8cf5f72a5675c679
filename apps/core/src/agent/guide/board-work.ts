import { parseJsonl } from '@orvenix/common/jsonl'
import { record } from '@orvenix/common/record'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { CheckSummary } from '@orvenix/model/check-reports'
import { PcbInspection, PcbSaveResult } from '@orvenix/model/pcb-inspection'
import { PCB_PATH } from '@orvenix/model/project-files'
import { RoutedNets } from '@orvenix/model/route-runs'
import { type Check, CheckProof } from '@orvenix/model/standing'
import * as z from 'zod'
import { type Finding, openFindings } from '../../board/checks/findings.ts'
import { boardOf, inspectBoardSources } from '../../projects/boards.ts'
import type { ReadableProject } from '../../projects/project.ts'
import { Refusal } from '../../base/refusal.ts'
import type { BoardWork, Turn } from '../turn.ts'
import { bulleted } from './wording.ts'

export type { BoardWork }

/** The guide can't go on. The message is what it answers. */
export class Declined extends Refusal {
  constructor(message: string) {
    super(409, 'declined', message)
  }
}

/** Calls a tool. When it refuses, so does the guide, with the tool's own words. */
export async function callOrDecline(turn: Turn, tool: string, args: Record<string, unknown>) {
  const { isError, text, json } = await turn.call(tool, args)
  if (isError) throw new Declined(text || `${tool} has failed without a reason.`)
  return record(json) ?? {}
}

/** `ofProject`: whatever the user wants has to do with all boards, so none is chosen. */
export async function workOn(turn: Turn, ofProject = false): Promise<BoardWork> {
  if (!turn.project) throw new Declined('This chat belongs to no project. Open or create one first.')
  const selection = ofProject ? undefined : await chosenBoard(turn.project, turn)
  return {
    turn,
    board: await boardOf(turn.project, selection),
    call: (tool, args) => callOrDecline(turn, tool, { ...args, ...(selection && { board: selection }) }),
  }
}

const View = z.object({ board: z.object({ sourceId: z.string() }) })

/** In a project with several boards the one in view, the only one there is, or the one that the user names. */
async function chosenBoard(project: ReadableProject, turn: Turn): Promise<BoardSourceSelection | undefined> {
  const { context, ask } = turn
  const { manifestSha256, sources } = await inspectBoardSources(project, project.id)
  if (!manifestSha256) {
    await adoptChosenBoard(project, turn)
    return undefined
  }
  const boards = sources.flatMap(({ source, status }) => (status === 'available' ? [source] : []))
  const [view] = parseJsonl(context?.details ?? '')
  const inView = View.safeParse(view).data?.board.sourceId
  const names = boards.map(({ name }) => name)
  const titles = context?.label.split(' · ') ?? [] // such as "History · Controller"
  const chosen =
    boards.find(({ id }) => id === inView) ??
    boards.find(({ name }) => titles.includes(name)) ??
    (boards.length > 1 ? boards[names.indexOf(await ask('Which board?', names))] : boards[0])
  if (!chosen) throw new Declined('This project has no such board.')
  return { sourceId: chosen.id, manifestSha256 }
}

/** A folder that came with several boards works on the one that the user chooses. */
async function adoptChosenBoard(project: ReadableProject, turn: Turn): Promise<void> {
  const files = (await project.files()).map(({ path }) => path)
  // Those that a tool has kept are taken back by their names.
  const boards = files.filter((path) => path.endsWith('.kicad_pcb') && !path.startsWith('backups/'))
  if (boards.length === 0 || boards.includes(PCB_PATH)) return
  const chosen = await turn.ask('Which of its boards does this project work on?', boards)
  if (!boards.includes(chosen)) throw new Declined('This project has no such board.')
  await callOrDecline(turn, 'board_adopt', { path: chosen })
  turn.say(aboutWorkingCopy(chosen))
}

/** Whoever goes on with the board that he has brought along would see nothing of what changes here. */
export const aboutWorkingCopy = (path: string): string =>
  path === PCB_PATH
    ? ''
    : `This project works on \`${PCB_PATH}\`, a copy of \`${path}\`. Open the copy when you go on in KiCad. Their schematics share any sheets below the first.\n\n`

/** The parts that the inspection finds, and the revision of the board in which they stand so. */
export async function inspectParts({ call }: Pick<BoardWork, 'call'>, query: object) {
  const { revision, results } = PcbInspection.parse(await call('pcb_inspect', { kinds: ['components'], ...query }))
  const { rows: parts = [], total = 0 } = results.components ?? {}
  return { revision, parts, total }
}

/** What a check has found, and by which rules. */
export interface Checked {
  findings: Finding[]
  rules: string[]
  /** What it didn't look at. */
  notes: string[]
  /** What it did look at. */
  proofs: Partial<Record<Check, CheckProof>>
}

/** What the reports of both checks can hold. */
interface Report {
  rules: string[]
  note?: string
  violations?: Finding[]
  unconnected_items?: Finding[]
  schematic_parity?: Finding[]
  sheets?: { violations: Finding[] }[]
}

/** Runs a check and reads its report, the errors first. What the designer accepts is left out. */
export async function check({ board, call }: BoardWork, tool: 'verify_drc' | 'verify_erc'): Promise<Checked> {
  const { path } = CheckSummary.parse(await call(tool))
  const report = JSON.parse((await board.project.read(path)).toString()) as Report
  const proofs = { [tool === 'verify_drc' ? 'drc' : 'erc']: CheckProof.parse(report) }
  const { rules, note, violations = [], unconnected_items = [], schematic_parity = [], sheets = [] } = report
  const all = [...violations, ...unconnected_items, ...schematic_parity, ...sheets.flatMap((sheet) => sheet.violations)]
  const findings = openFindings(all).toSorted((a, b) => Number(b.severity === 'error') - Number(a.severity === 'error'))
  return { findings, rules, notes: note ? [note] : [], proofs }
}

/** Routes the board beside the saved one. `apply` saves the result, unless the board has been changed since. */
export async function route({ board, call }: BoardWork): Promise<RoutedNets & { apply: () => Promise<PcbSaveResult> }> {
  const { sha256 } = await board.read(PCB_PATH)
  const routed = RoutedNets.parse(await call('route_run', { expectedSourceSha256: sha256 }))
  const apply = async () =>
    PcbSaveResult.parse(await call('route_apply', { runId: routed.runId, expectedPcbRevision: sha256 }))
  return { ...routed, apply }
}

const LISTED = 5

/** The gravest findings as a list. */
export function listed(findings: Finding[]): string {
  const lines = findings.map(({ severity, description, items }) => {
    const places = items.map((item) => item.description).join(', ')
    return `${severity}: ${description}${places && ` (${places})`}`
  })
  return `\n\n${bulleted(lines, LISTED)}`
}
