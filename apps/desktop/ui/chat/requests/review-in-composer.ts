import type { MessageRecord } from '@orvenix/model/threads'
import { basename } from '../../kit/file-kinds.ts'
import { addToDraft } from '../../state/add-to-draft.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { QuestionPart } from './pending-requests.ts'

// Both put a text into the message field for the user to look at. Nothing is sent.

/** Prepares the answer to a question that has closed meanwhile. Tells whether it could: only in the open chat. */
export function reviewClosedQuestion(threadId: string, part: QuestionPart, answer: string): boolean {
  const { activeThreadId, drafts, focusComposer } = useUiStore.getState()
  if (activeThreadId !== threadId || part.answer !== '' || !answer.trim()) return false
  const followUp = `About your earlier question: ${part.question}\nMy answer: ${answer.trim()}`
  if (!drafts[threadId]?.endsWith(followUp)) addToDraft(threadId, followUp)
  focusComposer()
  return true
}

/** Brings back a prompt whose run has failed, unless the user is writing something else. */
export function reviewFailedPrompt({ threadId, contentMd, parts }: MessageRecord): boolean {
  const { activeThreadId, drafts, attachments, setDraft, addAttachment, focusComposer } = useUiStore.getState()
  if (activeThreadId !== threadId) return false
  if (!drafts[threadId]?.trim() && !attachments[threadId]?.length) {
    setDraft(threadId, contentMd)
    for (const part of parts) {
      if (part.type !== 'image') continue
      const { path, mime } = part
      addAttachment(threadId, { path, mime, label: basename(path) })
    }
  }
  focusComposer()
  return true
}
