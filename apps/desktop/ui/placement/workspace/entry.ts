import { takePlacementEntry } from '../../drawings/positioning/placement-entry.ts'
import type { PlacementController } from './controller.ts'
import { shownSession } from './workspace-state.ts'

const CHANGED = 'The saved PCB changed after selecting that part. Select the footprint again in this draft.'
const NOT_FOUND = 'That reference is not present in this draft. Choose a component to compare.'

/** Begins with what the user has asked for in the drawing of the saved board, if they come from there. */
export function takeEntry({ baseline, view, set, selectParts, setInspector }: PlacementController): void {
  const entry = takePlacementEntry(baseline.projectId, baseline.sourceId)
  if (!entry) return
  if (entry.tool === 'resize') return setInspector('board')
  if (entry.sourceSha256 !== baseline.sha256) return set({ error: CHANGED })
  const part = shownSession(view.getState())?.parts.find(({ ref }) => ref === entry.ref)
  if (!part) return set({ error: NOT_FOUND })
  selectParts([part.id])
  set({ library: { target: part.id } })
}
