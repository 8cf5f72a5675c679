import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ExportFiles } from '../exports/export-files.tsx'
import { ProjectExplorer } from './project-explorer.tsx'

/** The files of the open project, or what can be made of them for manufacturing. */
export function FilesTab({ exportFocus = false }: { exportFocus?: boolean }) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  if (!projectId) return <EmptyState title="No project selected" />
  const Screen = exportFocus ? ExportFiles : ProjectExplorer
  return <Screen key={projectId} projectId={projectId} />
}
