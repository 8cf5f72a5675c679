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
  const [renamed, setRenamed] = useState<ProjectAction | null>(null)
  const { projectAction: ProjectActionDialog } = SCREENS
  const onRename = ProjectActionDialog
    ? ({ project: { id, isDraft = false }, title }: WorkspaceEntry) =>
        setRenamed({ id, name: title, action: 'rename', isDraft })
    : undefined
  return (
    <>
      {listing ? (
        <ProjectListing {...ways} saved={saved} onRename={onRename} />
      ) : (
        <HomeStart saved={saved} onRename={onRename} onViewProjects={onViewProjects} />
      )}
      {renamed && ProjectActionDialog && (
        <ProjectActionDialog key={renamed.id} project={renamed} onClose={() => setRenamed(null)} />
      )}
    </>
  )
}
