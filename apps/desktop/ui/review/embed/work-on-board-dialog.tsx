/*
 * Asks before it swaps the project's board for the one at `path`, and starts the swap. The text
 * depends on whether earlierFolder finds a folder of kept earlier files in the path, but the
 * request is the same in both cases. Success closes the dialog. An error leaves it open with a
 * notice, so the user can try again or cancel.
 */
import { earlierFolder } from '@orvenix/model/project-files'
import { useAdoptBoard } from '../../../data/accessors/project-creation.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { OpenInKicad } from '../../widgets/open-in-kicad.tsx'

interface Props {
  projectId: string
  /** The board that came with the project. */
  path: string
  /**
   * Runs on cancel and after success alike, so the caller can't tell from it whether the board was
   * replaced.
   */
  onClose: () => void
}

/** Puts a board that came with the project in the place of the one that it works on. */
export function WorkOnBoardDialog({ projectId, path, onClose }: Props) {
  // While isPending is set, both buttons and the closing of the dialog are blocked, so no second
  // request can start from here.
  const { mutate, isPending, error } = useAdoptBoard()
  return (
    <Dialog open className="w-narrow" title="Work on this board?" closeDisabled={isPending} onClose={onClose}>
      <div className="flex flex-col gap-3">
        <p className="wrap-anywhere">
          {earlierFolder(path) ? (
            <>
              The project goes on with what was kept in <b>{path}</b>, and all that was changed with it. What is there
              now is kept in backups/, too.
            </>
          ) : (
            <>
              The project goes on with a copy of <b>{path}</b> and its schematic, in board.kicad_pcb and
              board.kicad_sch. What is there now is kept in backups/.
            </>
          )}
        </p>
        <OpenInKicad projectId={projectId} board={undefined} />
        {error && <ErrorNotice error={error} />}
      </div>
      <div className="zq-actions mt-5">
        <Button disabled={isPending} onClick={onClose}>
          Cancel
        </Button>
        <Button
          variant="primary"
          disabled={isPending}
          onClick={() => mutate({ projectId, path }, { onSuccess: onClose })}
        >
          {isPending ? 'Taking over…' : 'Work on it'}
        </Button>
      </div>
    </Dialog>
  )
}
