import { useUiStore } from './ui-store.ts'

/** Puts a text into a message field, after what has been written there. */
export function addToDraft(draftKey: string, text: string): void {
  const { drafts, setDraft } = useUiStore.getState()
  const draft = drafts[draftKey]
  setDraft(draftKey, draft?.trim() ? `${draft}\n\n${text}` : text)
}
