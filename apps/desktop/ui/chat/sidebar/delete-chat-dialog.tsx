/*
 * Asks before a chat is deleted, then clears what the UI store holds for it. The deletion is
 * awaited first: if it fails, the draft, the attachments and the open chat stay as they were, and
 * the dialog remains with the error for another try. If the deleted chat was the open one, a new
 * chat in its project takes its place.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { ThreadRecord } from '@orvenix/model/threads'
import { useThreadMutations } from '../../../data/accessors/threads.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { threadTitle } from './sidebar-groups.ts'

interface Props {
  thread: Pick<ThreadRecord, 'id' | 'title' | 'projectId'>
  onClose: () => void
}

/**
 * Searches at the time of the call, since the field may be another element by then. Gives null if
 * there is none.
 */
const messageField = () => document.querySelector<HTMLElement>('[data-testid="composer-input"]')

export function DeleteChatDialog({ thread, onClose }: Props) {
  const { mutateAsync: remove, isPending, error } = useThreadMutations().remove

  const submit = async () => {
    // A second submit during the deletion does nothing.
    if (isPending) return
    await remove(thread.id)
    // Read after the wait, because the user may have opened another chat meanwhile, which must
    // then stay open.
    const { activeThreadId, clearAttachments, setDraft, setDraftBoardContext, startNewChatInProject } =
      useUiStore.getState()
    // What was begun there would stay on this device, where nobody finds it.
    setDraft(thread.id, '')
    clearAttachments(thread.id)
    setDraftBoardContext(thread.id, null)
    const wasOpen = activeThreadId === thread.id
    if (wasOpen) startNewChatInProject(thread.projectId)
    onClose()
    // A frame later the dialog has had time to go and the new chat's field to appear.
    if (wasOpen) requestAnimationFrame(() => messageField()?.focus())
  }

  return (
    <Dialog
      open
      className="w-narrow"
      title="Delete chat?"
      closeDisabled={isPending}
      onClose={onClose}
      fallbackFocus={messageField}
    >
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page again.
          event.preventDefault()
          submit().catch(() => {}) // the dialog shows why
        }}
      >
        <p className="wrap-anywhere">
          Delete <b>{threadTitle(thread)}</b>? This cannot be undone.
        </p>
        {error && (
          <p role="alert" className="mt-2 text-danger">
            {messageOf(error) || 'Could not delete chat. Try again.'}
          </p>
        )}
        <div className="zq-actions mt-5">
          <Button disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="danger" disabled={isPending}>
            {isPending ? 'Deleting…' : 'Delete'}
          </Button>
        </div>
      </form>
    </Dialog>
  )
}
