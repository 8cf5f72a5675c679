/*
 * Turns the open placement draft into a question for the assistant. Both askers read the workspace
 * state once, have a surface built from it and hand that over with one of three fixed prompts.
 * Where no surface comes back, nothing is asked.
 */
import { askAboutSurface } from '../../state/assistant.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { placementSurface } from '../workspace/surface.ts'

const ABOUT_SELECTION =
  'Review the selected footprints in my placement draft. Explain placement concerns and suggest the next step before making changes.'
const ABOUT_DRAFT =
  'Review this placement draft and suggest the next step. Explain geometry concerns separately from electrical checks. The saved PCB is unchanged.'
const ABOUT_COPY =
  'Help me continue from this exported placement copy. Explain how to work on this copy separately, route it and run checks without replacing the original PCB.'

export function askAboutDraft(workspace: PlacementController): void {
  const state = workspace.view.getState()
  const surface = placementSurface(workspace, state)
  // One selected part is enough for the selection prompt; with none the question is about the
  // whole draft.
  if (surface) askAboutSurface(surface, state.selection.length > 0 ? ABOUT_SELECTION : ABOUT_DRAFT)
}

/** How to go on with the board that was exported last. */
export function askAboutCopy(workspace: PlacementController): void {
  const state = workspace.view.getState()
  const surface = placementSurface(workspace, state)
  if (!surface) return
  // The details travel as JSON text, so they are parsed, given `exportedCopy` and written out
  // again with their other keys kept.
  const details = JSON.stringify({ ...JSON.parse(surface.details), exportedCopy: state.exported })
  askAboutSurface({ ...surface, label: 'Placement / Exported unrouted copy', details }, ABOUT_COPY)
}
