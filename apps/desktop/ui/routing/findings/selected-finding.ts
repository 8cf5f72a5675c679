import { useState } from 'react'
import type { CheckFinding } from '../../../data/inspections/check-reports.ts'

export interface SelectedFinding {
  /** Its place among all findings of the view. */
  row: number
  finding: CheckFinding
  /** It was pinned on the board, and the user comes back to it. */
  isReturn: boolean
}

const isSame = (one: CheckFinding | undefined, other: CheckFinding) =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

/**
 * The finding whose details show. Once the view knows its report for sure, `findPinned` may name the one that is pinned on
 * the board; later the view stays as the user has it. In a new report the selection holds only if it stands there alike.
 */
export function useSelectedFinding(rows: readonly CheckFinding[], isSettled: boolean, findPinned: () => number | null) {
  const [chosen, setChosen] = useState<SelectedFinding | null>(null)
  const [hasLooked, setLooked] = useState(false)
  const selected = chosen && isSame(rows[chosen.row], chosen.finding) ? chosen : null

  const select = (row: number | null, isReturn = false) => {
    const finding = row === null ? undefined : rows[row]
    setChosen(row !== null && finding ? { row, finding, isReturn } : null)
  }
  if (isSettled && !hasLooked) {
    setLooked(true)
    if (!selected) select(findPinned(), true)
  }
  return { selected, select, leavePinned: () => setLooked(true) }
}
