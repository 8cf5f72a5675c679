import type { ProjectSummary } from '@orvenix/model/projects'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { openProject } from '../../state/opening.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  /** The project that holds the board. */
  copy: Pick<ProjectSummary, 'id' | 'name'>
  onClose: () => void
  onOpened: () => void
}

/** Asks whether a board that was downloaded while another project is open is to be opened in its place. */
export function DownloadedCopyDialog({ copy, onClose, onOpened }: Props) {
  const hasOpenEdits = useUiStore(({ activeProjectId, projectExitBlocks }) =>
    Object.values(projectExitBlocks).some(({ projectId }) => projectId === activeProjectId),
  )
  // All at once: with the project that closes, this dialog may go.
  const open = () => {
    const { activeProjectId, closeProject, setBoardOpen } = useUiStore.getState()
    if (activeProjectId && activeProjectId !== copy.id && !closeProject()) return
    if (!openProject(copy.id)) return
    setBoardOpen(true)
    onOpened()
  }
  return (
    <Dialog open className="w-narrow" title="Open downloaded copy?" onClose={onClose}>
      <p>
        A separate copy of <b>{copy.name}</b> is saved in Projects. Opening it keeps the current project’s files and
        conversations. Running tasks continue there.
      </p>
      {hasOpenEdits && (
        <p role="alert" className="mt-3 text-danger">
          Finish your open edits before switching projects. The downloaded copy will stay in Projects.
        </p>
      )}
      <div className="zq-actions mt-5">
        <Button onClick={onClose}>Keep working</Button>
        <Button variant="primary" disabled={hasOpenEdits} onClick={open}>
          Open downloaded copy
        </Button>
      </div>
    </Dialog>
  )
}
