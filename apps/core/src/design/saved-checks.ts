import { counted, enumerated } from '@orvenix/common/counted'
import type { OrderCheckStatus } from '@orvenix/model/orders'
import { DRC_REPORT_PATH, ERC_REPORT_PATH, PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { type Check, checkStanding, type Doubt, type OpenFinding } from '@orvenix/model/standing'
import { PARITY_RULES } from '../board/checks/rules.ts'
import type { Board } from '../projects/boards.ts'
import type { ReadableProject } from '../projects/project.ts'

/** What is known of a check, in the words by which orders and agents hear of it. */
export interface SavedCheck {
  status: OrderCheckStatus
  /** Why it has to run again, or for the first time. */
  toDo: string[]
  /** What it has found, the worst first, and what nobody has looked at. */
  findings: string[]
}

const ABOUT = {
  drc: { name: 'DRC', subject: 'board', source: PCB_PATH, report: DRC_REPORT_PATH },
  erc: { name: 'ERC', subject: 'schematic', source: SCHEMATIC_PATH, report: ERC_REPORT_PATH },
}

export async function savedCheck(board: Board<ReadableProject>, check: Check): Promise<SavedCheck> {
  const { name, subject, source, report } = ABOUT[check]
  const undone = (status: OrderCheckStatus, ...toDo: string[]) => ({ status, toDo, findings: [] })
  if ((await board.digest(source)) === null) return undone('not_applicable')
  const { doubts, open, unchecked } = await checkStanding(board, check, board.boardSource)
  if (doubts.some(({ why, path }) => why === 'missing' && path === report)) {
    return undone('missing', `The ${subject} has not been checked (${name}).`)
  }
  if (doubts.length > 0) return undone('stale', whyOld(name, doubts))
  const findings = [...inWords(name, open), ...(unchecked ? [`${name}: ${unchecked}`] : [])]
  return { status: open.some(mustBeMended) ? 'fail' : 'pass', toDo: [], findings }
}

function whyOld(name: string, doubts: Doubt[]): string {
  if (doubts.every(({ why }) => why === 'unproven')) return `Nobody can tell what the last ${name} has checked.`
  const changed = (ending: string) => doubts.some(({ path }) => path.endsWith(ending))
  const what = changed(PCB_PATH) ? 'board has' : changed('.kicad_sch') ? 'schematic has' : 'design rules have'
  return `The ${what} changed since the last ${name}.`
}

const DIFFERENCES: readonly string[] = PARITY_RULES

/** A board that has other parts than its schematic isn't done, although KiCad only warns of it. */
export const mustBeMended = ({ type, severity }: Pick<OpenFinding, 'type' | 'severity'>): boolean =>
  severity === 'error' || DIFFERENCES.includes(type)

/** What makes a board useless, the worst first. */
const GRAVE: [about: string, types: readonly string[], concerned: (found: OpenFinding[]) => string[]][] = [
  ['open connections', ['unconnected_items'], netsOf],
  ['shorts', ['shorting_items', 'tracks_crossing'], netsOf],
  ['differences from the schematic', DIFFERENCES, partsOf],
]

function inWords(name: string, open: OpenFinding[]): string[] {
  const grave = GRAVE.flatMap(([about, types, concerned]) => {
    const found = open.filter(({ type }) => types.includes(type))
    return found.length > 0 ? [`The ${name} finds ${about}: ${enumerated(concerned(found))}.`] : []
  })
  const others = open.filter(({ type }) => !GRAVE.some(([, types]) => types.includes(type)))
  const errors = others.filter(({ severity }) => severity === 'error').length
  const counts = [
    ...(errors > 0 ? [counted(errors, 'error')] : []),
    ...(others.length > errors ? [counted(others.length - errors, 'warning')] : []),
  ]
  const also = grave.length > 0 ? 'also finds' : 'finds'
  return counts.length > 0 ? [...grave, `The ${name} ${also} ${counts.join(' and ')}.`] : grave
}

/** "GND (R5 and U1)". What is concerned by a finding is named in KiCad's words: "Pad 1 [GND] of R5 on F.Cu". */
function netsOf(found: OpenFinding[]): string[] {
  const byNets = new Map<string, OpenFinding[]>()
  for (const finding of found) {
    const named = finding.items.flatMap(({ description }) => /\[(.*)\]/.exec(description)?.[1] ?? [])
    const nets = [...new Set(named)].join(' with ')
    byNets.set(nets, [...(byNets.get(nets) ?? []), finding])
  }
  return [...byNets].map(([nets, those]) => {
    const parts = partsOf(those)
    return parts.length > 0 ? `${nets} (${enumerated(parts)})` : nets
  })
}

function partsOf(found: OpenFinding[]): string[] {
  const items = found.flatMap((finding) => finding.items)
  const parts = items.flatMap(({ description }) => /(?:^Footprint|^Symbol|\] of) (\S+)/.exec(description)?.[1] ?? [])
  return [...new Set(parts)]
}
