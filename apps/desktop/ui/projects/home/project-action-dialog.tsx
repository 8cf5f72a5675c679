/*
 * Asks before a saved project or idea is renamed or removed, and carries it out. The action and
 * whether the project is open select one of three dialogs. Rename and delete follow the same path:
 * submit awaits the mutation, and onClose is reached after it succeeds, so a failure leaves the
 * dialog open with its message. While the request runs, the buttons and the closing of the dialog
 * are disabled. On closing, wayBack looks for a place for the focus: the project's row, then its
 * saved card, then the new chat button.
 */
import { messageOf } from '@orvenix/common/message-of'
import { useState } from 'react'
import { useProjectShareSettings } from '../../../data/accessors/project-share.ts'
import { useDeleteProject, useRenameProject } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import type { ProjectAction } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  project: ProjectAction
  onClose: () => void
}

/** Renames a project, or takes it off the list. The open one has to be closed first, so that no edit is lost. */
export function ProjectActionDialog({ project, onClose }: Props) {
  // Subscribed and not read once: when the project is closed while this is shown, CloseFirst gives
  // way to DeleteProject without a new click.
  const isOpen = useUiStore((ui) => ui.activeProjectId === project.id)
  // Comes before the check for an open project, since a rename is allowed while it is open.
  if (project.action === 'rename') return <RenameProject {...{ project, onClose }} />
  return isOpen ? <CloseFirst {...{ project, onClose }} /> : <DeleteProject {...{ project, onClose }} />
}

function RenameProject({ project: { id, name: before, isDraft }, onClose }: Props) {
  // mutateAsync rejects on failure besides filling error. That rejection is what keeps submit from
  // reaching onClose.
  const { mutateAsync: rename, isPending, error } = useRenameProject()
  // Takes the name as a start value only; a later change of the prop doesn't overwrite what is
  // typed. Another project therefore needs a new mount, which the caller gets with a key.
  const [typed, setName] = useState(before)
  // Used for the check as well as for the request: ' Kitchen scale ' is saved as 'Kitchen scale',
  // and a single space becomes '' and disables Save.
  const name = typed.trim()
  const noun = isDraft ? 'idea' : 'project'
  const submit = async () => {
    // The same two conditions as on the Save button, kept here so that submit holds to them
    // however it is called.
    if (isPending || !name) return
    if (name !== before) await rename({ projectId: id, name }) // else it may have another one by now
    onClose()
  }
  return (
    <Dialog
      open
      className="w-narrow"
      title={`Rename ${noun}`}
      closeDisabled={isPending}
      onClose={onClose}
      fallbackFocus={() => wayBack(id)}
    >
      <form
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // The message comes from the mutation's error. The empty catch just keeps the rejection
          // from being reported as unhandled.
          submit().catch(() => {}) // the dialog shows why
        }}
      >
        <Field label={isDraft ? 'Idea name' : 'Project name'} error={error && messageOf(error)}>
          <Input
            required
            maxLength={80}
            autoFocus
            value={typed}
            disabled={isPending}
            onFocus={(event) => event.target.select()}
            onChange={(event) => setName(event.target.value)}
          />
        </Field>
        <div className="zq-actions mt-5">
          <Button disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="primary" disabled={isPending || !name}>
            {isPending ? 'Saving…' : 'Save'}
          </Button>
        </div>
      </form>
    </Dialog>
  )
}

function DeleteProject({ project: { id, name, isDraft }, onClose }: Props) {
  const { mutateAsync: remove, isPending, error } = useDeleteProject()
  // Undefined until the settings are there. The warning appears when they arrive; Delete doesn't
  // wait for them.
  const { data: share } = useProjectShareSettings(id)
  const submit = async () => {
    if (isPending) return
    // Has to succeed before anything local changes: if it fails, the pin and the open project stay
    // as they are.
    await remove({ projectId: id })
    // Read after the wait, because another project may have become active in the meantime.
    const { activeProjectId, setProjectPinned, closeProject } = useUiStore.getState()
    // Pins are kept in the UI store by id, so the id would stay among them after the project is
    // gone.
    setProjectPinned(id, false)
    // Leaves the workspace alone when a different project is open.
    if (activeProjectId === id) closeProject()
    onClose()
  }
  return (
    <Dialog
      open
      className="w-narrow"
      title="Delete project?"
      closeDisabled={isPending}
      onClose={onClose}
      fallbackFocus={() => wayBack(id)}
    >
      <p className="wrap-anywhere">
        Remove <b>{name}</b> from your projects? Files on your computer will be kept. Chats will move to No project.
      </p>
      {!isDraft && <p className="zq-hint mt-2">To get the project back later, open its folder.</p>}
      {share && share.visibility !== 'private' && (
        <p role="alert" className="mt-2 text-warning">
          Its shared page stays open to others. To close it, open the project first and choose Share › Not shared.
        </p>
      )}
      {error && (
        <p role="alert" className="mt-2 text-danger">
          {messageOf(error)}
        </p>
      )}
      <div className="zq-actions mt-5">
        <Button disabled={isPending} onClick={onClose}>
          Cancel
        </Button>
        <Button
          variant="danger"
          disabled={isPending}
          onClick={() => void submit().catch(() => {})} // the dialog shows why
        >
          {isPending ? 'Deleting…' : 'Delete'}
        </Button>
      </div>
    </Dialog>
  )
}

/**
 * Stands in for the delete dialog while the project is open. Nothing is removed from here.
 */
function CloseFirst({ project, onClose }: Props) {
  return (
    <Dialog open className="w-narrow" title="Close this project first" onClose={onClose}>
      <p>Return to Home before removing this project. This keeps your unfinished edits protected.</p>
      <div className="zq-actions mt-5">
        <Button onClick={onClose}>Keep working</Button>
        <Button
          variant="primary"
          onClick={() => {
            onClose()
            // Asks for the close and doesn't carry it out; the action goes along with the request.
            useUiStore.getState().requestProjectClose(true, project)
          }}
        >
          Close project · Home
        </Button>
      </div>
    </Dialog>
  )
}

/** Where the focus goes when what has opened the dialog is gone, as the menu of a deleted project is. */
const wayBack = (projectId: string) =>
  document.querySelector<HTMLElement>(`[data-testid="project-${projectId}"] .zq-row-tools button`) ??
  document.querySelector<HTMLElement>(`[data-testid="saved-workspace-${projectId}"] button[aria-label^="Rename"]`) ??
  document.querySelector<HTMLElement>('[data-testid="new-chat"]')
