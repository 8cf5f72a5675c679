import { useState } from 'react'
import type { CheckFinding } from '../../../data/inspections/check-reports.ts'
import { ALL, type FindingSearch } from './finding-words.ts'
import { type CheckedBoard, forgetLeftFinding, leaveFinding, leftFinding } from './left-finding.ts'

export interface SelectedFinding {
  /** Its place among all findings of the view. */
  row: number
  finding: CheckFinding
  /** The user has looked at it elsewhere, and comes back to it. */
  isReturn: boolean
}

const isSame = (one: CheckFinding | undefined, other: CheckFinding) =>
  one === other || JSON.stringify(one) === JSON.stringify(other)

/**
 * The finding whose details show. Once the view knows its report for sure, it shows the one that the user has left for the
 * board or the schematic, or else the one that is pinned on the board, by `findPinned`; later the view stays as the user has
 * it. In a new report the selection holds only if it stands there alike.
 */
export function useSelectedFinding(
  place: CheckedBoard,
  rows: readonly CheckFinding[],
  isSettled: boolean,
  findPinned: () => number | null,
) {
  const [chosen, setChosen] = useState<SelectedFinding | null>(null)
  const [hasLooked, setLooked] = useState(false)
  const selected = chosen && isSame(rows[chosen.row], chosen.finding) ? chosen : null

  const show = (row: number | null, isReturn: boolean) => {
    const finding = row === null ? undefined : rows[row]
    setChosen(row !== null && finding ? { row, finding, isReturn } : null)
  }
  if (isSettled && !hasLooked) {
    setLooked(true)
    if (!selected) show(leftRow(place, rows) ?? findPinned(), true)
  }
  return {
    selected,
    select: (row: number | null) => {
      forgetLeftFinding()
      show(row, false)
    },
    /** Takes back a selection, unless the user has made another one since. */
    unselect: (earlier: SelectedFinding | null) => setChosen((current) => (current === earlier ? null : current)),
    /** To be called when the user goes from the selected finding to what it is about. */
    leave: (search: FindingSearch, source = ALL) => {
      if (selected) leaveFinding({ ...place, row: selected.row, finding: selected.finding, search, source })
    },
    leavePinned: () => setLooked(true),
  }
}

function leftRow(place: CheckedBoard, rows: readonly CheckFinding[]): number | null {
  const left = leftFinding(place)
  return left && isSame(rows[left.row], left.finding) ? left.row : null
}
