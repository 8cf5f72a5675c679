/*
 * Proposes a layout for the requested goal, or one for each goal in a set order.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { EnclosureLayoutChoice, EnclosureLayoutRequest, LayoutGoal } from './layout-records.ts'
import { proposeEnclosureLayout } from './propose-layout.ts'

const GOALS: LayoutGoal[] = ['compact', 'assembly', 'ports']

/** A layout for each goal, or why there is none. */
export function layoutChoices({ design, boards, goal }: EnclosureLayoutRequest): EnclosureLayoutChoice[] {
  return (goal ? [goal] : GOALS).map((one) => {
    try {
      return { goal: one, proposal: proposeEnclosureLayout(design, boards, one) }
    } catch (error) {
      // An error becomes the text of its own goal, so the other goals still get their layouts.
      return { goal: one, error: messageOf(error) }
    }
  })
}
