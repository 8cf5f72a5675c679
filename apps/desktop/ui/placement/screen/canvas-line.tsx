/*
 * Lays out the two-row line above the canvas: the task tools and view controls on one side, the
 * state of the draft and its file actions on the other. All of it reads the same workspace store.
 * Without a shown session, the parts that need one are left out, while the task tools and the
 * draft menu stay, so that a file can still be opened.
 */
import { useStore } from 'zustand'
import { ViewLine } from '../../kit/bars/view-line.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { isDirty } from '../drafts/draft-state.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { shownSession } from '../workspace/workspace-state.ts'
import { DraftActions } from './header.tsx'
import { sizeText } from './numbers.ts'
import { TaskTools } from './task-tools.tsx'
import { ViewControls } from './view-row.tsx'

interface Props {
  workspace: PlacementController
  onOpenFile: () => void
}

/** On the canvas: all that is to be done with the draft, what of the board is shown, and how the draft stands. */
export function CanvasLine({ workspace, onOpenFile }: Props) {
  // Guards `DraftState`, which takes the session for granted and would throw without one.
  const hasDraft = useStore(workspace.view, (state) => shownSession(state) !== null)
  return (
    <ViewLine
      rows={2}
      status={
        <>
          {hasDraft && <DraftState workspace={workspace} />}
          <div className="zq-float zq-toolbar flex-none">
            <DraftActions workspace={workspace} onOpenFile={onOpenFile} />
          </div>
        </>
      }
    >
      <TaskTools workspace={workspace} />
      {hasDraft && <ViewControls workspace={workspace} />}
    </ViewLine>
  )
}

/**
 * Used as tooltip and as visible text, because the visible one is hidden on narrow windows.
 */
const SEPARATE = 'Edits stay separate from the original PCB'

/** Says that this is a draft, and whether it is saved. */
function DraftState({ workspace: { baseline, view } }: Pick<Props, 'workspace'>) {
  // The order matters: unsaved edits win over everything else. Revision 0 counts as untouched only
  // if the draft came from the baseline board; one opened from another source reads "Layout saved"
  // at revision 0 too.
  const standing = useStore(view, (state) => {
    if (isDirty(state)) return 'Unsaved changes'
    return state.history?.revision === 0 && state.source === baseline.path ? 'No changes yet' : 'Layout saved'
  })
  // Joined into one string inside the selector, so the store compares it by value; a new object
  // would look changed at each update.
  const facts = useStore(view, (state) => {
    const { board, parts } = shownSession(state)!
    return `${sizeText(board)} · ${parts.length} parts`
  })
  return (
    <Tooltip text={SEPARATE} className="min-w-0">
      <p className="zq-placement-state">
        <span>
          <b className="font-medium">Editing placement · {standing}</b>
          <span className="text-muted max-[1400.01px]:block">
            <span className="max-[1400.01px]:hidden"> · </span>
            {facts}
          </span>
        </span>
        <span className="text-muted max-[1400.01px]:hidden">{SEPARATE}</span>
      </p>
    </Tooltip>
  )
}
