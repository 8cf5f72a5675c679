import type { AssistantSurface } from '../../state/ui-state.ts'
import type { PartEditing } from './part-editing.ts'

/** What the agent gets to know of the chosen place and its part. */
export function partSurface(editing: PartEditing): AssistantSurface {
  const {
    projectId,
    board,
    place,
    tools,
    part,
    selection,
    texts,
    isProposal,
    isSourceChanged,
    busy,
    canPosition,
    failure,
  } = editing
  const isOutline = tools === 'outline'
  return {
    projectId,
    priority: 20,
    label: isOutline ? 'Board size · Placement draft' : `Board · ${part?.ref ?? 'Selected location'}`,
    details: JSON.stringify({
      board,
      pointMm: place,
      part: part ?? undefined,
      recordedSourceSha256: selection?.sourceSha256,
      editor: tools ?? 'location',
      featureStatus: isOutline
        ? 'Resizing opens a separate placement draft; saved-PCB positions here are a different editing operation'
        : undefined,
      proposedFields: tools !== null && isProposal ? texts : null,
      unappliedProposal: isProposal,
      sourceChanged: isSourceChanged,
      applying: busy,
      canPosition,
      error: failure ? `${failure.title} ${failure.text}` : null,
    }),
  }
}
