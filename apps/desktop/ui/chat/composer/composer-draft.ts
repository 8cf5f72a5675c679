import type { DraftAttachment, DraftBoardContext, UiFields } from '../../state/ui-store.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** Everything that goes out with one message. */
export interface ComposerDraft {
  text: string
  attachments: DraftAttachment[]
  contexts: DraftBoardContext[]
}

const NONE: never[] = [] // one list for all drafts: a new one at every reading would redraw the composer

export const draftText = (state: UiFields, key: string): string => state.drafts[key] ?? ''
export const draftAttachments = (state: UiFields, key: string): DraftAttachment[] => state.attachments[key] ?? NONE
export const draftContexts = (state: UiFields, key: string): DraftBoardContext[] =>
  state.draftBoardContexts[key] ?? NONE

/** Contexts of other projects stay with the draft, but go along with no message from this one. */
export const contextsOf = (contexts: DraftBoardContext[], projectId: string | null): DraftBoardContext[] =>
  contexts.filter((context) => context.projectId === projectId)

export function readDraft(key: string): ComposerDraft {
  const state = useUiStore.getState()
  return {
    text: draftText(state, key),
    attachments: draftAttachments(state, key),
    contexts: draftContexts(state, key),
  }
}

/**
 * What remains of a draft once some of it has been sent: whatever the user has added meanwhile. Items count as sent by
 * identity, and a text that was edited counts as new, even if it reads the same again.
 */
export function acknowledgeComposerDraft(
  current: ComposerDraft,
  submitted: ComposerDraft,
  textEditedSinceSubmission = false,
): ComposerDraft {
  return {
    text: !textEditedSinceSubmission && current.text === submitted.text ? '' : current.text,
    attachments: current.attachments.filter((attachment) => !submitted.attachments.includes(attachment)),
    contexts: current.contexts.filter((context) => !submitted.contexts.includes(context)),
  }
}
