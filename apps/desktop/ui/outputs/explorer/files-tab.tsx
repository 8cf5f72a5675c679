import { EmptyState } from '../../kit/empty-state.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ProjectExplorer } from './project-explorer.tsx'

/** The files of the open project. */
export function FilesTab() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  if (!projectId) return <EmptyState title="No project selected" />
  return <ProjectExplorer key={projectId} projectId={projectId} />
}
