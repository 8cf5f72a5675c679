/*
 * Checks what a preview needs and throws a message at the first thing that is missing, then either
 * adds port openings to the design as it stands or has a new layout searched.
 */
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { withPortOpenings } from '../openings.ts'
import type { LayoutGoal } from './layout-records.ts'
import { proposeEnclosureLayout } from './propose-layout.ts'

/** The design as it is to be previewed. "keep" leaves the boards where they are. */
export function prepareEnclosurePreview(
  design: EnclosureDesign,
  boards: readonly EnclosureBoardInput[],
  layout: LayoutGoal | 'keep',
): EnclosureDesign {
  if (boards.length === 0) throw new Error('Choose at least one board first.')
  if (design.mode === 'imported') {
    if (!design.source?.path) throw new Error('Choose an existing case file first.')
    if (!design.confirmed) throw new Error('Check the inside dimensions of your existing case first.')
    // The layout goal has no effect on an imported case: no search runs, even when one is given.
    return withPortOpenings(design, boards)
  }
  const confirmed = { ...design, confirmed: true }
  return layout === 'keep'
    ? withPortOpenings(confirmed, boards)
    : proposeEnclosureLayout(confirmed, boards, layout).design
}
