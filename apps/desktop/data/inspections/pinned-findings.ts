import { record } from '@orvenix/common/record'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { PcbCheckSourceReceipt, PcbPreviewRevision } from '@orvenix/model/receipts'
import { doubtsAbout, proofOfPicture } from '@orvenix/model/standing'
import {
  type AssemblySelection,
  assemblySelectionState,
  availableSource,
  captureAssemblySourceSelection,
  namesBoard,
} from './assembly.ts'
import type { AssemblyPcbCheck } from './assembly-boards.ts'
import { drcFindings, reportFingerprint } from './check-reports.ts'
import { hasCheckedPcb } from './check-state.ts'
import { sha256Text } from './digests.ts'
import { parseReceipt } from './inspected-files.ts'
import { pcbSvgHasNativeCoordinates } from './pcb-inspection.ts'

// A finding that is shown on its board is bound to the very report and PCB in which it was found. Who shows it, or comes
// back to its report, asks here whether it still is there.

interface PinnedFinding {
  /** The PCB that the report was made from. */
  sourceSha256: string
  /** The JSON text of the whole report, by which the finding is recognised again. */
  reportFingerprint: string
  /** On the PCB, in millimetres. */
  point: { x: number; y: number }
  description: string
  itemDescription: string
}

/** A check finding of a single-board project, pinned to be shown on its PCB. */
export interface RootCheckFinding extends PinnedFinding {
  /** The core service that served the report; the pin holds on no other. */
  endpoint: string
  projectId: string
}

/** The same for a member board of an assembly. */
export interface AssemblyCheckFinding extends PinnedFinding {
  selection: AssemblySelection
  reportRowIndex: number
  reportItemIndex: number
}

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
    hasCheckedPcb(state) && projectId === boards.projectId && board.manifestSha256 === boards.manifestSha256
  if (!isCurrent || !namesBoard(record(report)?.['boardSource'], projectId, board)) return null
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

/** Whether the drawing shows, in the board's own millimetres, the very PCB that was checked. */
export async function assemblyFindingPreviewMatches(
  drawing: string,
  receiptText: string,
  pcbSha256: string,
): Promise<boolean> {
  const receipt = parseReceipt(PcbPreviewRevision, receiptText)
  if (!receipt || !pcbSvgHasNativeCoordinates(drawing)) return false
  const digests = new Map<string, string>([
    [receipt.source, pcbSha256],
    [receipt.artifact, await sha256Text(drawing)],
  ])
  const files = { digest: (path: string) => digests.get(path) ?? null, text: () => null }
  return (await doubtsAbout(files, proofOfPicture(receipt))).length === 0
}
