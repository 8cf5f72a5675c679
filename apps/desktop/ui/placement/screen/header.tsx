/*
 * Provides the heading of the classic layout and, inside it, the actions on the draft as a whole,
 * which the canvas line uses too. The actions read from the workspace store whether a draft is
 * shown, whether the workspace is blocked and whether there are unsaved edits, and enable
 * themselves by that. Saving and downloading go straight to the controller; export, enclosure,
 * help and the library only set state that opens a dialog elsewhere.
 */
import { useStore } from 'zustand'
import { cn } from '../../kit/cn.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { TaskButton } from '../../kit/bars/task-button.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { isDirty } from '../drafts/draft-state.ts'
import type { PlacementController } from '../workspace/controller.ts'
import { isBlocked, shownSession } from '../workspace/workspace-state.ts'

interface Props {
  workspace: PlacementController
  onOpenFile: () => void
}

/** In the classic layout: what the draft is called, how it stands, and what is done with it as a whole. */
export function PlacementHeader(props: Props) {
  // Undefined while no session is shown, in which case the header invites the user to begin
  // instead of naming a draft.
  const name = useStore(props.workspace.view, (state) => shownSession(state)?.name)
  return (
    <header className="zq-placement-header">
      <Icon name="pcb" className="text-muted" aria-hidden />
      <div className="min-w-0 flex-1">
        <h2 className="text-md">Placement</h2>
        <p className="truncate text-sm text-muted">{name ?? 'Give every component its place'}</p>
      </div>
      <div className="flex flex-wrap items-center gap-2">
        <DraftActions {...props} />
      </div>
    </header>
  )
}

/**
 * Serves both layouts. On the canvas it leaves out the saved state, which the canvas line tells in
 * its own words, and the enclosure entry, and it words the file entry differently.
 */
export function DraftActions({ workspace, onOpenFile }: Props) {
  const { canvas, view } = workspace
  // Goes by the session on show, so opening a file and reading the help remain possible without a
  // draft, while entries that need one are disabled or absent.
  const hasDraft = useStore(view, (state) => shownSession(state) !== null)
  // Kept apart from `hasDraft`, because a workspace can have a draft and still be blocked, as when
  // a preview waits for an answer. Help is the one entry that ignores it.
  const blocked = useStore(view, isBlocked)
  // Save needs unsaved edits; export doesn't look at this, so a layout can be exported before it
  // is saved.
  const dirty = useStore(view, isDirty)
  // Returns a handler rather than acting: `openDialog('help')` runs while rendering, and the store
  // changes only when the returned function is called by the click.
  const openDialog = (dialog: 'case' | 'help' | 'export') => () => workspace.set({ dialog })
  return (
    <>
      {!canvas && hasDraft && (
        <Status state={dirty ? 'unsaved' : 'saved'}>{dirty ? 'Unsaved draft' : 'No unsaved changes'}</Status>
      )}
      <WorkspaceMenu align="end" ariaLabel="More placement options" label={<Icon name="moreVertical" aria-hidden />}>
        <p className="zq-menu-caption">Layout files</p>
        <button type="button" disabled={blocked} onClick={onOpenFile}>
          {canvas ? 'Open saved layout…' : 'Open board or draft…'}
        </button>
        <button type="button" disabled={!hasDraft || blocked} onClick={workspace.downloadSession}>
          Download layout file
        </button>
        <button
          type="button"
          disabled={!hasDraft || blocked}
          onClick={() => workspace.set({ library: { target: null } })}
        >
          Add unconnected footprint…
        </button>
        {!canvas && (
          <button type="button" disabled={!hasDraft || blocked} onClick={openDialog('case')}>
            Enclosure / STL…
          </button>
        )}
        <button type="button" onClick={openDialog('help')}>
          Placement help
        </button>
      </WorkspaceMenu>
      {hasDraft && (
        <>
          <TaskButton
            icon="export"
            label="Create PCB copy…"
            variant={canvas ? 'ghost' : 'secondary'}
            className={cn(canvas && 'max-[1400.01px]:[&>span]:hidden')}
            disabled={blocked}
            onClick={openDialog('export')}
          />
          <Button
            size="sm"
            variant="primary"
            disabled={blocked || !dirty}
            data-testid="placement-save"
            onClick={() => void workspace.save()}
          >
            Save layout
          </Button>
        </>
      )}
    </>
  )
}
