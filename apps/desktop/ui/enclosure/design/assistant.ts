/*
 * Turns the designer's state into the text that an assistant receives about the enclosure on
 * screen. The state is only read: a selection of it becomes JSON, next to a label that names the
 * open panel or the stage of the case.
 */
import type { AssistantSurface } from '../../state/ui-state.ts'
import type { DesignerState } from './designer-state.ts'

const INSTRUCTION =
  'This is mechanical enclosure work. The enclosure contains only the explicitly selected source paths; this selection does not establish project assembly membership, installed positions or electrical connections. An unapplied preview is not a saved enclosure. Missing component models and unverified connector/cable dimensions limit fit evidence. Inspect the named source and explain next actions before editing; never claim electrical compatibility or manufacturer approval.'

/** What agents hear of the enclosure that the user looks at. */
export function enclosureSurface(projectId: string, state: DesignerState): AssistantSurface {
  const { design, preview, archive, report, reviewOpen } = state
  // Fields that are `undefined`, such as `mode` and `boards` without a design, vanish in
  // `JSON.stringify`, while `null` stays as an explicit "none". A preview counts as applied once
  // there is an archive. Problems stop at eight to bound the text, and a focused issue is told
  // only while the review is open.
  const details = {
    mode: design?.mode,
    step: state.step,
    selectedBoard: state.selectedBoard,
    selectedCase: state.selectedCase,
    boards: design?.boards.map(({ path, x, y, z, rotation }) => ({ path, x, y, z, rotation })),
    dimensions: design?.space,
    sourceModel: design?.source,
    preview: preview ? (archive ? 'applied' : 'unapplied') : null,
    previewVerificationPending: preview?.verificationPending ?? false,
    unsavedSettings: state.dirty,
    savedDesignRevision: state.revision,
    focusedIssue: reviewOpen ? state.focusedIssue : null,
    reviewStatus: report?.status,
    reviewProblems: report?.issues.slice(0, 8),
    error: state.error || state.fitError || null,
    instruction: INSTRUCTION,
  }
  return { projectId, label: `Mechanical / ${labelOf(state)}`, priority: 25, details: JSON.stringify(details) }
}

/**
 * The first match wins, so an open panel names the surface even when there is a preview behind it.
 */
function labelOf({ connectionsOpen, reviewOpen, exportOpen, preview, archive }: DesignerState): string {
  if (connectionsOpen) return 'Connections'
  if (reviewOpen) return 'Fit review'
  if (exportOpen) return 'Export'
  if (!preview) return 'Generate enclosure'
  return archive ? 'Saved enclosure' : 'Enclosure preview'
}
