/*
 * Offers the ways to fill the assembly: a panel of cards, a hint that points at the canvas, and a
 * notice for an empty stage. What is offered or enabled is derived from the workspace's view
 * store, so the components keep no state of their own. Clicks go to the session, to the
 * workspace's navigation or to callbacks of the parent, and the changed store then decides what is
 * drawn next.
 */
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { isBusy, isEditable, lacksBoard, lacksCase } from './mechanical-view.ts'
import { AT_PARTS } from './workspace-state.ts'
import type { Workspace } from './workspace.ts'

interface Props {
  workspace: Workspace
  onImport: () => void
  onFormats: () => void
}

/** The ways to add a case or another model. */
export function AddEntry({ workspace, onImport, onFormats }: Props) {
  const { go, session, view } = workspace
  // Importing and adding wait until the view is editable, while generating an enclosure is held
  // back only by running work. The two flags are therefore not interchangeable.
  const editable = useStore(view, isEditable)
  const busy = useStore(view, isBusy)
  // A missing board or case decides whether its card is there at all; being editable only decides
  // whether that card can be pressed.
  const offersBoard = useStore(view, lacksBoard)
  const offersCase = useStore(view, lacksCase)
  // Selecting a boolean instead of the designer itself means that the panel isn't drawn again for
  // changes inside the designer, only when one appears or goes.
  const hasDesigner = useStore(view, ({ designer }) => designer !== null)
  return (
    <aside aria-label="Add enclosure" className="zq-panel zq-float zq-mechanical-right max-h-(--side-height)">
      <header className="zq-head">
        <h2>Add enclosure</h2>
        <WorkspaceMenu
          align="end"
          ariaLabel="Add enclosure options"
          label={<Icon name="more" width={16} height={16} aria-hidden />}
        >
          <button type="button" onClick={() => go({ panel: null })}>
            Hide panel
          </button>
        </WorkspaceMenu>
      </header>
      <div className="zq-body grid auto-rows-max gap-2">
        <Way icon="cube" name="Import 3D model" disabled={!editable} onClick={onImport}>
          Use your existing case or part
        </Way>
        {offersBoard && (
          <Way
            icon="pcb"
            name="Add PCB model"
            disabled={!editable}
            onClick={() => {
              // The session changes the assembly first, then the view moves on to the parts. The
              // card for the board below follows the same order as the one for the case.
              session.addBoard()
              go(AT_PARTS)
            }}
          >
            The board of this project
          </Way>
        )}
        {offersCase && (
          <Way
            icon="plus"
            name="Add generated enclosure"
            disabled={!editable}
            onClick={() => {
              session.addCase()
              go(AT_PARTS)
            }}
          >
            Made for your board
          </Way>
        )}
        {hasDesigner && (
          <Way icon="sparkles" name="Generate enclosure" disabled={busy} onClick={workspace.openEnclosure}>
            Start from your boards
          </Way>
        )}
      </div>
      <footer>
        <p className="zq-hint">STL · STEP · OBJ · GLB</p>
        <Button variant="ghost" size="sm" className="-ml-2.5" onClick={onFormats}>
          Other supported formats…
        </Button>
      </footer>
    </aside>
  )
}

/**
 * The children are the small second line of the card, below the name.
 */
interface WayProps {
  icon: IconName
  name: string
  disabled: boolean
  onClick: () => void
  children: ReactNode
}

const Way = ({ icon, name, disabled, onClick, children }: WayProps) => (
  <button
    type="button"
    className="zq-card flex w-full items-center gap-3 p-3 disabled:opacity-50"
    disabled={disabled}
    onClick={onClick}
  >
    <Icon name={icon} className="flex-none text-muted" aria-hidden />
    <span className="zq-lines">
      <b>{name}</b>
      <small>{children}</small>
    </span>
    <Icon name="chevronRight" width={16} height={16} className="flex-none text-muted" aria-hidden />
  </button>
)

/** Points at the canvas, where a file can be dropped as well. */
export const DropHint = ({ disabled, onClick }: { disabled: boolean; onClick: () => void }) => (
  <button
    type="button"
    className="zq-mechanical-drop grid justify-items-center gap-1 text-sm text-muted @max-[900.01px]:hidden"
    disabled={disabled}
    onClick={onClick}
  >
    <svg viewBox="0 0 60 34" width={60} height={34} fill="none" stroke="currentColor" aria-hidden>
      <path d="M54 30C48 12 28 4 8 8" strokeDasharray="4 4" />
      <path d="M14 2L7 8l8 5" strokeLinecap="round" strokeLinejoin="round" />
    </svg>
    <Icon name="upload" aria-hidden />
    <span>
      Drop a model
      <br />
      onto the canvas
    </span>
  </button>
)

/** Stands on the stage as long as that is empty. */
export function NoModels({
  workspace: { projectId, showBoards, view },
  addEntry,
  disabled,
  onImport,
}: {
  workspace: Workspace
  addEntry: boolean
  disabled: boolean
  onImport: () => void
}) {
  // While the sources are still being read this is false, so the notice first appears in its form
  // for a single project and changes once the mode is known.
  const isAssembly = useBoardSources(projectId).data?.mode === 'assembly'
  // No designer counts as not ready, just like a busy one: the button for the boards is then shown
  // but can't be pressed.
  const isReady = useStore(view, ({ designer }) => designer !== null && !designer.view.busy)
  // Outside an assembly this is false, which React draws as nothing, so both places below can use
  // it without asking again.
  const boards = isAssembly && (
    <Button variant="primary" disabled={!isReady} onClick={showBoards}>
      Show the boards
    </Button>
  )
  // In this form the import button and the title are left out, and with them `disabled` and
  // `onImport` have no effect. Only the button for the boards can remain as an action.
  if (addEntry) {
    return (
      <div className="zq-mechanical-empty @max-[480.01px]:hidden">
        <EmptyState icon="cube" action={boards}>
          Drop a model
          <br />
          onto the canvas
        </EmptyState>
      </div>
    )
  }
  // One button is primary at a time: in an assembly that is the one for the boards and importing
  // steps back to secondary, otherwise importing is the primary one.
  return (
    <div className="zq-mechanical-empty">
      <EmptyState
        icon="cube"
        title="Your mechanical workspace"
        action={
          <div className="zq-actions">
            {boards}
            <Button variant={isAssembly ? 'secondary' : 'primary'} disabled={disabled} onClick={onImport}>
              Import 3D model
            </Button>
          </div>
        }
      >
        {!isAssembly && 'Import a model or open a project with a PCB to start assembling.'}
      </EmptyState>
    </div>
  )
}
