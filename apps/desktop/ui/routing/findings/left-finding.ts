import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { CheckFinding } from '../../../data/inspections/check-reports.ts'
import type { FindingSearch } from './finding-words.ts'

/** Whose findings a view lists. */
export interface CheckedBoard {
  projectId: string
  /** In a project of several boards. */
  board?: BoardSourceSelection | null
}

interface LeftFinding extends CheckedBoard {
  row: number
  finding: CheckFinding
  /** Among which findings it was chosen. */
  search: FindingSearch
  /** Of which report these were, if one was chosen. */
  source: string
}

/** From where the user has last gone to look at the board or at the schematic. */
let left: LeftFinding | null = null

export const leaveFinding = (finding: LeftFinding): void => {
  left = finding
}

export const forgetLeftFinding = (): void => {
  left = null
}

/** The finding to which the user comes back when the checks of this board open again. */
export const leftFinding = ({ projectId, board }: CheckedBoard): LeftFinding | null =>
  left?.projectId === projectId && left.board?.sourceId === board?.sourceId ? left : null

/** The board to whose findings the user comes back, in a project of several. */
export const leftBoard = (projectId: string): BoardSourceSelection | null =>
  (left?.projectId === projectId && left.board) || null
