/*
 * Turns the `dialog` value in the workspace store into the dialog that belongs to it, and gives
 * each a way to close that sets the value back to null. The footprint library stands apart: it is
 * mounted throughout and decides by its own `library` state whether to show anything.
 */
import { useStore } from 'zustand'
import { PlacementEnclosure } from '../case/placement-enclosure.tsx'
import type { PlacementController } from '../workspace/controller.ts'
import { CopyDialog, ExportDialog } from './copy-dialogs.tsx'
import { HelpDialog } from './help-dialog.tsx'
import { LibraryDialog } from './library-dialog.tsx'
import { LeaveDialog, ReplaceDialog } from './leave-dialogs.tsx'

interface Props {
  workspace: PlacementController
}

/** All that opens above the placement editor, one at a time. */
export function PlacementDialogs({ workspace }: Props) {
  const { baseline, set, view } = workspace
  const dialog = useStore(view, (state) => state.dialog)
  // The enclosure needs a session to draw, so while there is no history, 'case' opens nothing.
  const present = useStore(view, (state) => state.history?.present)
  const frame = { workspace, onClose: () => set({ dialog: null }) }
  return (
    <>
      {dialog === 'export' && <ExportDialog {...frame} />}
      {dialog === 'copy' && <CopyDialog {...frame} />}
      {dialog === 'leave' && <LeaveDialog {...frame} />}
      {dialog === 'replace' && <ReplaceDialog {...frame} />}
      {dialog === 'help' && <HelpDialog onClose={frame.onClose} />}
      {dialog === 'case' && present && (
        <PlacementEnclosure projectId={baseline.projectId} session={present} onClose={frame.onClose} />
      )}
      <LibraryDialog workspace={workspace} />
    </>
  )
}
