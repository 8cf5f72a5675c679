import { FIT_SLACK } from '@orvenix/common/board-in-case'
import { type EnclosureDesign, matingAllowance } from '@orvenix/model/enclosure'
import { keepsItsSize } from '../design-boards.ts'
import { HOLDER_BAND } from './board-options.ts'
import type { LayoutGoal } from './layout-records.ts'

/** What a search for a layout keeps free, in millimetres. */
export interface Spacing {
  boardGap: number
  /** Between boards and walls. */
  margin: number
  /** From boards to obstacles. */
  clearance: number
  /** Whether the case keeps its size. */
  fixedCase: boolean
}

const LEAST_GAP: Record<LayoutGoal, number> = { compact: 3, assembly: 8, ports: 3 }
const LEAST_MARGIN = 1

export function spacingFor(design: EnclosureDesign, goal: LayoutGoal): Spacing {
  const allowance = matingAllowance(design)
  const clearance = design.space.clearance + allowance
  const around = clearance + (design.holders?.length ? HOLDER_BAND + allowance : 0)
  return {
    boardGap: Math.max(LEAST_GAP[goal], 2 * around),
    margin: Math.max(LEAST_MARGIN, around),
    clearance,
    fixedCase: keepsItsSize(design),
  }
}

/** Up to a whole number. What rounding has added to a sum doesn't count. */
export const wholeMillimetres = (length: number): number => Math.ceil(length - FIT_SLACK)
