import { newChatDraftKey } from './draft-key.ts'
import { type DraftAttachment, useUiStore } from './ui-store.ts'

/** Puts a text into a message field, after what has been written there. */
export function addToDraft(draftKey: string, text: string): void {
  const { drafts, setDraft } = useUiStore.getState()
  const draft = drafts[draftKey]
  setDraft(draftKey, draft?.trim() ? `${draft}\n\n${text}` : text)
}

/** What was being written in a chat that has gone goes on in another one. */
export function moveDraft(from: string, to: string): void {
  const { drafts, attachments, setDraft, addAttachment, clearAttachments } = useUiStore.getState()
  if (drafts[from]) addToDraft(to, drafts[from])
  setDraft(from, '')
  for (const attachment of attachments[from] ?? []) addAttachment(to, attachment)
  clearAttachments(from)
}

/** Puts a file beside the user's next message in a project, once. */
export function attachToMessage(projectId: string, attachment: DraftAttachment): void {
  const { activeThreadId, attachments, addAttachment } = useUiStore.getState()
  const key = activeThreadId ?? newChatDraftKey(projectId)
  if (!attachments[key]?.some(({ path }) => path === attachment.path)) addAttachment(key, attachment)
}
