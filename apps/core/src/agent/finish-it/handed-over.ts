import type { AcceptCode } from '@orvenix/model/board-checks'
import type { FinishItMilestone, FinishItMilestoneId } from '@orvenix/model/finish-it'
import { SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { Finding } from '../../board/checks/findings.ts'
import { faultsOf } from '../../design/board-measurements.ts'
import { type BoardWork, check, Declined, inspectParts, listed } from '../guide/board-work.ts'
import { checked, type Found, reviewed } from './steps.ts'

/** What an agent is told that is to finish a board by itself. `findings` are those before its work. */
export const jobOf = (
  findings: Finding[],
): string => `Finish this board, without asking on the way: the user may be away.

1. Finish the schematic. Add parts with circuit_build, change others with schematic_edit, then run verify_erc.
2. Place the footprints with pcb_place.
3. Route the copper with route_run, and save it with route_apply.
4. Verify the board with verify_drc and verify_erc.
5. Settle the findings: mend what is an error, and check again. Leave what only a person can decide, and say what that is.

Pass over what is done already. The user sees from the tools that you use how far you are. After your answer both checks run once more: the board is finished when they find no error.
${findings.length > 0 ? `\nNow they find:${listed(findings)}` : ''}`

/** The milestone that an agent works on with a tool; undefined for those that belong to none. */
export function milestoneOf(tool: string, current: FinishItMilestoneId | null): FinishItMilestoneId | undefined {
  // Whoever draws checks the drawing on the way.
  if (tool === 'verify_erc' && (current === null || current === 'schematic')) return 'schematic'
  return MILESTONE_OF_TOOL[tool]
}

const MILESTONE_OF_TOOL: Record<string, FinishItMilestoneId> = {
  circuit_build: 'schematic',
  circuit_search_parts: 'schematic',
  circuit_describe_part: 'schematic',
  schematic_edit: 'schematic',
  board_add: 'build',
  pcb_place: 'build',
  pcb_edit: 'build',
  pcb_footprint: 'build',
  route_run: 'route',
  route_apply: 'route',
  verify_drc: 'verify',
  verify_erc: 'verify',
}

/** What both checks find on a board, whoever has worked on it. */
export async function lookOver(work: BoardWork): Promise<Omit<Found, 'before'>> {
  const { total } = await inspectParts(work, {})
  if (total === 0) throw new Declined('The board has no parts yet.')
  const hasSchematic = await work.board.has(SCHEMATIC_PATH)
  const reports = [await check(work, 'verify_drc'), ...(hasSchematic ? [await check(work, 'verify_erc')] : [])]
  return {
    findings: reports.flatMap(({ findings }) => findings),
    rules: reports.flatMap(({ rules }) => rules),
    notes: reports.flatMap(({ notes }) => notes),
    proofs: Object.assign({}, ...reports.map(({ proofs }) => proofs)) as Found['proofs'],
  }
}

/** The checks by which each milestone is judged; the others by all of them. */
const JUDGED_BY: Partial<Record<FinishItMilestoneId, AcceptCode[]>> = {
  schematic: ['A1', 'A2', 'A3'],
  build: ['A4', 'A5', 'A6', 'A7'],
  route: ['A8', 'A9'],
}

/** What has come of a milestone that an agent has worked on, or passed over. */
export function judged(
  { id, status }: FinishItMilestone,
  { findings, notes }: Pick<Found, 'findings' | 'notes'>,
): Partial<FinishItMilestone> {
  if (id === 'review') return reviewed({ findings, notes })
  const own = JUDGED_BY[id]?.flatMap((code) => faultsOf(code, findings)) ?? findings
  const { status: verdict, note } = checked(own)
  return verdict === 'failed' ? { status: verdict, note } : { status: id === 'verify' ? verdict : status }
}
