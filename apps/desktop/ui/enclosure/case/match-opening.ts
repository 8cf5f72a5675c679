import type { EnclosureDesigner } from '../design/designer.ts'
import { refreshEnclosureOpenings } from '../geometry/openings.ts'

/** Brings an opening to its port as the board is saved now, and lets it follow that from then on. Runs within `designer.run`. */
export async function matchOpening(designer: EnclosureDesigner, index: number): Promise<void> {
  const { design } = designer.view.getState()
  const opening = design?.openings[index]
  if (!design || !opening) return
  const plain = { ...design, detailedFit: false, assemblyCheck: false }
  const { boards = null } = await designer.call('check', { design: plain })
  if (designer.signal.aborted) return
  designer.update({ fitBoards: boards })
  const openings = design.openings.with(index, { ...opening, followBoard: true })
  designer.edit(refreshEnclosureOpenings({ ...design, openings }, boards ?? []), 'Match opening to port')
  designer.set({ notice: 'Opening matched to its port. Make a new preview to check the fit.' })
}
