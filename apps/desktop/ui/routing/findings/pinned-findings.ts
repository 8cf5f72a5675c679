import { record } from '@orvenix/common/record'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { AssemblyPcbCheckReceipt, PcbCheckSourceReceipt } from '@orvenix/model/receipts'
import {
  type AssemblySelection,
  assemblySelectionState,
  availableSource,
  captureAssemblySourceSelection,
  namesBoard,
} from '../../../data/inspections/assembly.ts'
import type { AssemblyPcbCheck } from '../../../data/inspections/assembly-boards.ts'
import { drcFindings, reportFingerprint } from '../../../data/inspections/check-reports.ts'
import type { AssemblyCheckFinding, RootCheckFinding } from '../../state/findings.ts'

// A finding that is shown on its board is bound to the very report and PCB in which it was found. Who shows it, or comes
// back to its report, asks here whether it still is there.

/** One item of a finding, with its place on the board; null where the report gives none. */
function locatedItem(report: unknown, rowIndex: number, itemIndex: number) {
  const finding = drcFindings(report)[rowIndex]
  const item = finding?.items[itemIndex]
  if (!finding || !item?.pos || !Number.isFinite(item.pos.x) || !Number.isFinite(item.pos.y)) return null
  return {
    reportFingerprint: reportFingerprint(report),
    point: { ...item.pos },
    description: finding.description,
    itemDescription: item.description,
  }
}

const isSamePoint = (one: { x: number; y: number } | undefined, other: { x: number; y: number }) =>
  one?.x === other.x && one.y === other.y

/** The PCB that a single board's report is about. Reports of member boards name their board, and are none. */
function rootSourceSha256(report: unknown): string | undefined {
  const fields = record(report)
  return fields && !('boardSource' in fields)
    ? PcbCheckSourceReceipt.safeParse(fields).data?.pcbRevision.sha256
    : undefined
}

/** Pins an item of a single board's report. `endpoint` is the core service that has served it. */
export function captureRootCheckFinding(
  endpoint: string,
  projectId: string,
  report: unknown,
  rowIndex: number,
  itemIndex: number,
): RootCheckFinding | null {
  const sourceSha256 = rootSourceSha256(report)
  if (!endpoint || !projectId || !sourceSha256) return null
  const item = locatedItem(report, rowIndex, itemIndex)
  return item && { endpoint, projectId, sourceSha256, ...item }
}

/** Where the pinned finding stands in the report, unless that is another one or has several that look the same. */
export function rootCheckFindingRow(
  endpoint: string,
  projectId: string,
  report: unknown,
  pinned: RootCheckFinding | null | undefined,
): number | null {
  if (!pinned || pinned.endpoint !== endpoint || pinned.projectId !== projectId) return null
  if (rootSourceSha256(report) !== pinned.sourceSha256) return null
  if (reportFingerprint(report) !== pinned.reportFingerprint) return null
  const { description, itemDescription, point } = pinned
  const rows = drcFindings(report).flatMap((finding, row) =>
    finding.description === description &&
    finding.items.some((item) => item.description === itemDescription && isSamePoint(item.pos, point))
      ? [row]
      : [],
  )
  return rows.length === 1 ? rows[0]! : null
}

/** Pins an item of a member board's report to the instance that the user was viewing, or else to the board's first one. */
export function captureAssemblyCheckFinding(
  boards: ProjectBoardSources,
  { projectId, board, sourceSha256, state, report }: AssemblyPcbCheck,
  rowIndex: number,
  itemIndex: number,
  preferred?: AssemblySelection | null,
): AssemblyCheckFinding | null {
  const isCurrent =
    state === 'source-unchanged' && projectId === boards.projectId && board.manifestSha256 === boards.manifestSha256
  const receipt = isCurrent && AssemblyPcbCheckReceipt.safeParse(report).data
  if (!receipt || receipt.pcbRevision.sha256 !== sourceSha256 || !namesBoard(receipt.boardSource, projectId, board)) {
    return null
  }
  const selection = captureAssemblySourceSelection(boards, board.sourceId, preferred)
  if (!selection || availableSource(boards, board.sourceId)?.pcbSha256 !== sourceSha256) return null
  const item = locatedItem(report, rowIndex, itemIndex)
  return item && { selection, reportRowIndex: rowIndex, reportItemIndex: itemIndex, sourceSha256, ...item }
}

/** Whether the board on which the finding is pinned is still the one that was checked. */
export const assemblyCheckFindingOwned = (
  boards: ProjectBoardSources,
  { selection, sourceSha256 }: AssemblyCheckFinding,
): boolean =>
  assemblySelectionState(boards, selection) === 'owned' &&
  availableSource(boards, selection.sourceId)?.pcbSha256 === sourceSha256

/** Where the pinned finding stands in the member board's report. */
export function assemblyCheckFindingRow(
  boards: ProjectBoardSources,
  check: AssemblyPcbCheck,
  pinned: AssemblyCheckFinding | null | undefined,
): number | null {
  if (!pinned || !assemblyCheckFindingOwned(boards, pinned)) return null
  const { selection, sourceSha256, reportRowIndex, reportItemIndex } = pinned
  if (check.sourceSha256 !== sourceSha256 || check.board.sourceId !== selection.sourceId) return null
  const found = captureAssemblyCheckFinding(boards, check, reportRowIndex, reportItemIndex, selection)
  const isSame =
    found?.reportFingerprint === pinned.reportFingerprint &&
    found.description === pinned.description &&
    found.itemDescription === pinned.itemDescription &&
    isSamePoint(found.point, pinned.point)
  return isSame ? reportRowIndex : null
}
