/*
 * Asks before the user turns away from something unfinished: from a preview that hasn't been
 * applied, or from the present draft when another file is to take its place. Staying only closes
 * the dialog; going ahead is left to the controller, which already knows what was asked for.
 */
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { isDirty } from '../drafts/draft-state.ts'
import type { DialogFrame } from './copy-dialogs.tsx'

export const LeaveDialog = ({ workspace, onClose }: DialogFrame) => (
  <Dialog open title="Leave this preview?" className="w-narrow" onClose={onClose}>
    <p>The preview has not been applied. Your earlier layout edits stay available when you return.</p>
    <div className="zq-actions mt-5">
      <Button onClick={onClose}>Keep reviewing</Button>
      <Button variant="primary" onClick={workspace.leavePreview}>
        Leave preview & return to PCB
      </Button>
    </div>
  </Dialog>
)

/**
 * No file is passed on: `confirmReplace` has to find the waiting choice in the workspace.
 */
export function ReplaceDialog({ workspace, onClose }: DialogFrame) {
  // Decides both the warning and the red button, so the two can't disagree on whether edits would
  // be lost.
  const dirty = useStore(workspace.view, isDirty)
  return (
    <Dialog open title="Replace this placement draft?" className="w-narrow" onClose={onClose}>
      <p>
        {dirty
          ? 'You have unsaved placement edits. Cancel and save the draft first if you want to keep them.'
          : 'The current layout will be replaced. Your saved draft and source files stay available in this project.'}
      </p>
      <div className="zq-actions mt-5">
        <Button onClick={onClose}>Keep current draft</Button>
        <Button variant={dirty ? 'danger' : 'primary'} onClick={workspace.confirmReplace}>
          Open selected file
        </Button>
      </div>
    </Dialog>
  )
}
