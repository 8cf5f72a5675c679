import { readBoards } from './case-actions.ts'
import type { EnclosureDesigner } from './designer.ts'
import type { EnclosureLayoutProposal } from '../geometry/layout/layout-records.ts'

/** Looks for a layout for each goal, and moves nothing. Runs within `designer.run`. */
export async function compareLayouts(designer: EnclosureDesigner): Promise<void> {
  const { design } = designer.view.getState()
  if (!design) return
  const boards = await readBoards(designer, { ...design, detailedFit: false, assemblyCheck: false })
  if (designer.signal.aborted) return
  designer.update({ layoutProposals: await designer.searchLayouts(design, boards) })
}

export function applyLayout(
  { camera, takeLayout, update }: EnclosureDesigner,
  { design }: EnclosureLayoutProposal,
): void {
  camera.framed = false // the boards may lie somewhere else altogether
  takeLayout(design, 'Arrange boards and port openings')
  update({
    notice: 'Layout applied to the draft. Review fit and preview before export. Undo restores the previous layout.',
  })
}
