/*
 * Classifies the board sources of a parts list and words the result for the user. originCase
 * reduces multiplier and status to one of four cases, and the counts, status texts and reasons
 * build on that case, so they agree with each other. bomOrigins sums up sources and lines, and
 * originsBadge turns that summary into one line of text. schematicPlace stands apart: it compares
 * the project's current boards with the snapshot before it names a schematic to open.
 */
import { counted } from '@orvenix/common/counted'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { BomLine, BomSourceCoverage, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { type AssemblySelection, captureAssemblySourceSelection } from '../../../data/inspections/assembly.ts'
import { totalOf } from './bom-lines.ts'
import type { PartsFileState } from '../hardware/parts-file.ts'

// Where a parts list comes from, and how that is told.

export type HardwareStatus = PartsFileState['status']

/** "unread" stands for any other reason why a source's parts aren't known. */
export type OriginCase = 'excluded' | 'native' | 'netlist' | 'unread'

export function originCase({ multiplier, status }: BomSourceCoverage): OriginCase {
  // Comes before the status: a source used zero times is excluded even if its design is missing,
  // and so never asks for review.
  if (multiplier <= 0) return 'excluded'
  return status === 'native-schematic' ? 'native' : status === 'saved-netlist' ? 'netlist' : 'unread'
}

export const needsReview = (source: BomSourceCoverage): boolean => ['netlist', 'unread'].includes(originCase(source))

export interface BomOriginSummary {
  /**
   * Board instances, not designs: a source with multiplier 2 adds 2 here but at most 1 to
   * attention.
   */
  boards: number
  /** How many sources aren't known to be complete. */
  attention: number
  /**
   * Taken from the lines of kind "pcb", not from the sources' componentCount.
   */
  mountedParts: number
  hardwareParts: number
}

export function bomOrigins({
  coverage,
  lines,
}: {
  coverage: readonly BomSourceCoverage[]
  lines: readonly BomLine[]
}): BomOriginSummary {
  const included = coverage.filter((source) => originCase(source) !== 'excluded')
  return {
    boards: included.reduce((sum, { multiplier }) => sum + multiplier, 0),
    attention: included.filter(needsReview).length,
    mountedParts: totalOf(lines.filter(({ kind }) => kind === 'pcb')),
    hardwareParts: totalOf(lines.filter(({ kind }) => kind !== 'pcb')),
  }
}

export function originsBadge(
  { boards, hardwareParts, attention }: BomOriginSummary,
  hardware: HardwareStatus,
  refreshFailed: boolean,
): string {
  // Conditions that don't hold leave false in the array, and the filter drops them before joining.
  // The board count has no condition, so it shows even at zero. One netlist board with 6 screws
  // gives "1 board · 6 hardware parts · 1 design needs review".
  return [
    counted(boards, 'board'),
    hardwareParts > 0 && `${hardwareParts} hardware parts`,
    attention > 0 && counted(attention, 'design needs review', 'designs need review'),
    hardware === 'error' && 'Hardware unreadable',
    hardware === 'loading' && 'Reading hardware…',
    refreshFailed && 'Last read · Refresh failed',
  ]
    .filter(Boolean)
    .join(' · ')
}

export function hardwareText(status: HardwareStatus, parts: number): string {
  // Error and loading come before the count, so that a zero from a file not yet read isn't told as
  // "None added".
  if (status === 'error') return 'Could not read project hardware'
  if (status === 'loading') return 'Reading project hardware…'
  return parts > 0 ? `${parts} parts per build · Counted once across all boards` : 'None added'
}

export function originDetail(source: BomSourceCoverage): string {
  const { multiplier, componentCount } = source
  const boards = counted(multiplier, 'board')
  switch (originCase(source)) {
    case 'excluded':
      return 'Not included'
    case 'unread':
      return `${boards} · Parts unavailable`
    default: {
      // The factor shows only when there is more than one board: 2 boards of 12 parts give "24
      // parts · 2 boards × 12 parts", one board of 20 gives "20 parts · 1 board".
      const each = multiplier > 1 ? ` × ${componentCount} parts` : ''
      return `${componentCount * multiplier} parts · ${boards}${each}`
    }
  }
}

export const ORIGIN_STATUS: Record<OriginCase, string> = {
  excluded: 'Not counted',
  native: 'Schematic read',
  netlist: 'Saved netlist · Review source',
  unread: 'Needs review',
}

/** Why the parts of a source may not be all; null where nothing is in doubt. */
export function originReason(source: BomSourceCoverage): string | null {
  switch (originCase(source)) {
    case 'netlist':
      return 'Saved netlist only; schematic exclusions and freshness are unverified.'
    case 'unread':
      return source.reason || 'The saved design could not be read.'
    default:
      return null
  }
}

/** Where the schematic of a source shows. */
export type SchematicPlace = 'root' | AssemblySelection

/** Null unless the project's boards are known to be those from which the list was read. */
export function schematicPlace(
  boards: ProjectBoardSources | undefined,
  { projectId, manifestSha256 }: Pick<ProjectBomSnapshot, 'projectId' | 'manifestSha256'>,
  { sourceId }: BomSourceCoverage,
  previous?: AssemblySelection,
): SchematicPlace | null {
  if (!boards || boards.projectId !== projectId) return null
  // Without a sourceId the manifest hash is not compared; a single-board project is enough to
  // point to its root.
  if (sourceId === null) return boards.mode === 'single' ? 'root' : null
  // In an assembly the hashes must be equal, since a changed manifest may assign the sourceId
  // differently from when the list was read.
  if (boards.mode !== 'assembly' || boards.manifestSha256 !== manifestSha256) return null
  return captureAssemblySourceSelection(boards, sourceId, previous)
}
