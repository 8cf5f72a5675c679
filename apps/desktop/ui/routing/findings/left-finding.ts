import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { CheckFinding } from '../../../data/inspections/check-reports.ts'

/** Whose findings a view lists. */
export interface CheckedBoard {
  projectId: string
  /** In a project of several boards. */
  board?: BoardSourceSelection | null
}

interface LeftFinding extends CheckedBoard {
  row: number
  finding: CheckFinding
}

/** From where the user has last gone to look at the board or at the schematic. */
let left: LeftFinding | null = null

export const leaveFinding = (finding: LeftFinding): void => {
  left = finding
}

export const forgetLeftFinding = (): void => {
  left = null
}

/** The finding to which the user comes back when the project's checks open again. */
export const leftFinding = (projectId: string): LeftFinding | null => (left?.projectId === projectId ? left : null)
