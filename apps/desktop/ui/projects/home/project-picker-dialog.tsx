/*
 * Shows one of two dialogs while projectPickerOpen is set in the UI store: a confirmation when a
 * project is active, a list of projects when none is. Both lead to startNewChatInProject, with the
 * id of the active project, of the chosen row or of a project just created. The list can give way
 * to a creation dialog taken from SCREENS, and comes back when that is closed. Whether anything
 * shows is decided by the store alone, so cancelling merely clears the flag.
 */
import type { ProjectSummary } from '@orvenix/model/projects'
import { useState } from 'react'
import { useProjects } from '../../../data/accessors/projects.ts'
import { Button } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useFirstRow } from '../creation/use-first-row.ts'

/**
 * Reads the store through getState, as it runs in event handlers and needs no subscription; so one
 * function outside the components serves both dialogs.
 */
const close = () => useUiStore.getState().setProjectPickerOpen(false)

/** Asks in which project a new conversation belongs. It shows itself while the UI store says so. */
export function ProjectPickerDialog() {
  const isOpen = useUiStore((ui) => ui.projectPickerOpen)
  const projectId = useUiStore((ui) => ui.activeProjectId)
  // Must stay below both hooks: React needs the same hooks in the same order on each render,
  // whether the dialog is open or not.
  if (!isOpen) return null
  return projectId ? <ConversationHere projectId={projectId} /> : <ProjectPicker />
}

function ConversationHere({ projectId }: { projectId: string }) {
  const { data: projects } = useProjects()
  // The general words appear while the projects are loading or when the id isn't among them.
  // Starting the conversation needs the id alone, so the dialog works without the name.
  const name = projects?.find(({ id }) => id === projectId)?.name ?? 'this project'
  const { startNewChatInProject, requestProjectClose } = useUiStore.getState()
  return (
    <Dialog open className="w-[500px]" title="New conversation" onClose={close}>
      <p className="wrap-anywhere">
        Start in <b>{name}</b>, or return to Home to choose another. Cancel keeps your current conversation.
      </p>
      <div className="zq-actions mt-5">
        <Button onClick={close}>Cancel</Button>
        <Button
          onClick={() => {
            close()
            requestProjectClose(true)
          }}
        >
          Close project · Home
        </Button>
        <Button variant="primary" autoFocus onClick={() => startNewChatInProject(projectId)}>
          Start conversation here
        </Button>
      </div>
    </Dialog>
  )
}

function ProjectPicker() {
  const projects = useProjects()
  const listRef = useFirstRow(projects.data?.[0]?.id)
  // Null shows the list; the other two say in which mode the creation dialog begins. Closing the
  // picker unmounts this component, so each opening starts with the list again.
  const [creation, setCreation] = useState<'create' | 'github' | null>(null)
  const { startNewChatInProject } = useUiStore.getState()
  const { createProject: CreateProjectDialog } = SCREENS
  // Takes the place of the list instead of lying over it. SCREENS may lack this screen; the
  // buttons that set the mode are left out then too.
  if (creation && CreateProjectDialog) {
    return (
      <CreateProjectDialog
        initialMode={creation}
        onClose={() => setCreation(null)}
        onCreated={(id) => startNewChatInProject(id)}
      />
    )
  }
  return (
    <Dialog open title="Which project?" onClose={close}>
      <p className="mb-3">Choose an existing project, or create or import one to start chatting.</p>
      <List
        ref={listRef}
        label="Projects"
        className="max-h-[min(360px,50vh)]"
        items={projects.data ?? NO_PROJECTS}
        keyOf={idOf}
        textOf={nameOf}
        onOpen={({ id }) => startNewChatInProject(id)}
        loading={projects.isPending && 'Reading projects…'}
        failed={projects.isError && { title: 'Could not load projects', onRetry: () => void projects.refetch() }}
        empty={<EmptyState icon="folder">No local projects yet.</EmptyState>}
      >
        {({ name, path }) => (
          <>
            <Icon name="folder" width={16} height={16} className="flex-none text-muted" aria-hidden />
            <span className="zq-lines">
              <Tooltip cut text={name} className="block truncate font-medium">
                {name}
              </Tooltip>
              <Tooltip cut text={path} className="zq-ref block truncate text-sm text-muted">
                {path}
              </Tooltip>
            </span>
          </>
        )}
      </List>
      {CreateProjectDialog && (
        <div className="zq-actions mt-5">
          <Button onClick={() => setCreation('github')}>Import from GitHub</Button>
          <Button variant="primary" onClick={() => setCreation('create')}>
            New project
          </Button>
        </div>
      )}
    </Dialog>
  )
}

/**
 * A single array, so the List gets the same reference on each render without data. It may stand
 * below its use, which happens at render, after the module has run.
 */
const NO_PROJECTS: ProjectSummary[] = []
const idOf = ({ id }: ProjectSummary) => id
const nameOf = ({ name }: ProjectSummary) => name
