/*
 * Draws two error notices from the workspace's view store, and each returns null when its part of
 * the state is clear. One stands for a draft that could not be saved or for older changes still on
 * the device, the other for an error of the artwork itself. Both can offer a retry that the
 * workspace carries out. Neither keeps state of its own, so a notice goes only when the store
 * changes.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { isOccupied } from '../workspace/artwork-state.ts'
import type { ArtworkWorkspace } from '../workspace/artwork-workspace.ts'

const OLDER_CHANGES =
  'This device has changes that were begun before this draft was saved. Retry to replace it with them, or save the artwork to let go of them.'

/** The artwork couldn't be kept and is still on the screen, or it was found when others had saved theirs. */
export function DraftNotice({ workspace }: { workspace: ArtworkWorkspace }) {
  const state = useStore(workspace.view)
  const { draftSaveError, draftSaving, hasOlderChanges } = state
  // Either condition is enough. When both hold, the save error gives the title and the text, as
  // OLDER_CHANGES is only the fallback of `??`.
  if (draftSaveError === null && !hasOlderChanges) return null
  return (
    <FeedbackNotice
      tone="error"
      title={draftSaveError === null ? 'Earlier changes not saved' : 'Draft not saved'}
      actions={
        <Button size="sm" disabled={draftSaving || isOccupied(state)} onClick={workspace.retryDraftSave}>
          {draftSaving ? 'Retrying draft save…' : 'Retry draft save'}
        </Button>
      }
    >
      <p>{draftSaveError ?? OLDER_CHANGES}</p>
      {draftSaveError !== null && (
        <p>Your changes are kept in this window. Retry to save them before closing the app.</p>
      )}
    </FeedbackNotice>
  )
}

/** What went wrong with the artwork that is on the screen. */
export function ArtworkNotice({ workspace }: { workspace: ArtworkWorkspace }) {
  const error = useStore(workspace.view, (state) => state.error)
  const restoreFailed = useStore(workspace.view, (state) => state.restoreFailed)
  // An empty message hides the notice just as null does, and the restore button goes with it, even
  // while restoreFailed is set.
  if (!error) return null
  return (
    <FeedbackNotice
      tone="error"
      title="Artwork needs attention"
      actions={
        restoreFailed && (
          <Button size="sm" onClick={workspace.retryRestore}>
            Retry saved artwork
          </Button>
        )
      }
    >
      <p>{error}</p>
      {restoreFailed && <p>The draft stays visible. Retry before changing or saving it.</p>}
    </FeedbackNotice>
  )
}
