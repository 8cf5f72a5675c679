/*
 * Turns the placement state into the summary that the assistant reads, with the details packed
 * into one JSON string. It only reads the state, so it can be called on each render.
 */
import type { AssistantSurface } from '../../state/ui-store.ts'
import { isDirty } from '../drafts/draft-state.ts'
import { placementSourceDraftPath } from '../drafts/placement-source.ts'
import type { PlacementController } from './controller.ts'
import { type PlacementState, shownSession } from './workspace-state.ts'

/** What the assistant is told of the draft on show; null before there is one. */
export function placementSurface(
  { baseline }: Pick<PlacementController, 'baseline'>,
  state: PlacementState,
): AssistantSurface | null {
  // While a preview is shown this is the proposed session, so the size and the selected parts
  // below are those of the proposal and not of the draft.
  const session = shownSession(state)
  if (!session) return null
  // Filtering the session's parts keeps their order on the board, whatever the order of selection,
  // and drops ids that the shown session doesn't have.
  const selection = new Set(state.selection)
  const selected = session.parts.filter(({ id }) => selection.has(id))
  return {
    projectId: baseline.projectId,
    label: 'PCB / Placement draft',
    priority: 25,
    details: JSON.stringify({
      source: baseline,
      openedFrom: state.source,
      draftPath: placementSourceDraftPath(baseline),
      savedPCB: 'unchanged by this editor',
      unsaved: isDirty(state),
      preview: state.preview?.label ?? null,
      dimensionsMm: session.board,
      selected: selected.map(({ ref, value, footprint, x, y, angle }) => ({ ref, value, footprint, x, y, angle })),
      placementFindings: state.analysis.findings.length,
      coverage: 'Geometry only; electrical, routing and manufacturing checks are separate',
    }),
  }
}
