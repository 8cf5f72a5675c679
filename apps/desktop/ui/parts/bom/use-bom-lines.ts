/*
 * Derives the view of the parts list in steps: the snapshot's lines, the hardware edits laid over
 * them, then listing and filtering. The totals come from the lines before listing, so a filter
 * leaves them as they are.
 */
import type { ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { useMemo } from 'react'
import type { PartsView } from '../../state/tables.ts'
import type { Hardware } from '../hardware/use-hardware.ts'
import { filterLines, isHardware, listedLines, readBatch, totalOf, withHardware } from './bom-lines.ts'

/**
 * One shared array keeps the memos below valid while there is no snapshot; a new one per render
 * would run them again.
 */
const NO_LINES: ProjectBomSnapshot['lines'] = []

/** The parts list with the user's last edits, and what the view shows of it. */
export function useBomLines(
  snapshot: ProjectBomSnapshot | undefined,
  { state, parts }: Hardware,
  { query, kinds, buildQuantity }: PartsView,
) {
  const read = snapshot?.lines ?? NO_LINES
  const isEditable = state.status === 'ok'
  const lines = useMemo(() => (isEditable ? withHardware(read, parts) : read), [read, parts, isEditable])
  const listed = useMemo(() => listedLines(lines), [lines])
  const shown = useMemo(() => filterLines(listed, query, kinds), [listed, query, kinds])
  return {
    lines,
    shown,
    isFiltered: query !== '' || kinds.length > 0,
    partsPerBuild: totalOf(lines),
    hardwareParts: totalOf(lines.filter(isHardware)),
    batch: readBatch(buildQuantity),
  }
}
export type BomLines = ReturnType<typeof useBomLines>
