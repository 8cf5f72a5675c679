/*
 * Picks the routing view that fits the active project: one for a member board when the sources are
 * in assembly mode, else one for the project's own board. Without a project, or until the sources
 * are known, a placeholder stands there.
 */
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { MemberCinema } from './member-cinema.tsx'
import { ProjectCinema } from './project-cinema.tsx'

/** The routing of the open project's board, or of one of its boards. */
export function CinemaTab({ canvas = false }: { canvas?: boolean }) {
  const projectId = useUiStore((state) => state.activeProjectId)
  const sources = useBoardSources(projectId)
  const boardId = useUiStore((state) => projectId && state.assemblyBoardByProject[projectId]?.sourceId)
  if (!projectId) return <EmptyState title="Choose a project" />
  // An error shows only when there is no data at all.
  if (!sources.data) {
    return sources.isError ? (
      <LoadError title="Could not check routing source" onRetry={() => void sources.refetch()} />
    ) : (
      <Loading />
    )
  }
  if (sources.data.mode === 'assembly') {
    // The key holds project and board, so choosing another board mounts a new view instead of
    // carrying state over.
    return <MemberCinema key={`${projectId} ${boardId}`} projectId={projectId} canvas={canvas} />
  }
  return (
    <ProjectCinema key={projectId} projectId={projectId} scopeReady={certain(sources) !== undefined} canvas={canvas} />
  )
}
