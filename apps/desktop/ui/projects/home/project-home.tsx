/*
 * Switches between the start page and the full list, and holds the rename or delete dialog for
 * both. The workspaces are loaded once here and handed to whichever view is shown. A view reports
 * an entry, act turns it into an action in state, and that mounts the dialog until it closes.
 */
import { useState } from 'react'
import { type ProjectAction, SCREENS } from '../../state/screens.ts'
import { HomeStart } from './home-start.tsx'
import { ProjectListing } from './project-listing.tsx'
import { useSavedWorkspaces } from './use-saved-workspaces.ts'
import type { WorkspaceEntry } from './workspace-entries.ts'

interface Props {
  /** Whether all projects and ideas are listed. Otherwise home is a place to begin. */
  listing: boolean
  onViewProjects: () => void
  onCreate: () => void
  onImport: () => void
  onBrowse: () => void
}

/** What the workspace shows while nothing is open. */
export function ProjectHome({ listing, onViewProjects, ...ways }: Props) {
  const saved = useSavedWorkspaces()
  // Null while no dialog is asked for.
  const [action, setAction] = useState<ProjectAction | null>(null)
  const { projectAction: ProjectActionDialog } = SCREENS
  // Gives undefined when the dialog isn't registered, so the views can leave out their buttons.
  // Otherwise the id, name and draft flag are copied at the click, and the dialog doesn't depend
  // on the entry staying in the list.
  const act = (kind: ProjectAction['action']) =>
    ProjectActionDialog
      ? ({ project: { id, isDraft = false }, title }: WorkspaceEntry) =>
          setAction({ id, name: title, action: kind, isDraft })
      : undefined
  const onRename = act('rename')
  return (
    <>
      {listing ? (
        <ProjectListing {...ways} saved={saved} onRename={onRename} onRemove={act('delete')} />
      ) : (
        <HomeStart saved={saved} onRename={onRename} onViewProjects={onViewProjects} />
      )}
      {action && ProjectActionDialog && (
        <ProjectActionDialog key={action.id} project={action} onClose={() => setAction(null)} />
      )}
    </>
  )
}
