/*
 * Decides which review the open project gets. Sources in assembly mode lead to the review board by
 * board; other sources, or a failure that hasNoBoardRoute accepts given the project's files, lead
 * to the single-board view. What remains is a loading state or an error with a retry. Both views
 * are keyed by project, so no local state passes from one project to the next.
 */
import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { isMissing, knownReason } from '../../../data/connection/http-error.ts'
import { hasNoBoardRoute } from '../../../data/inspections/assembly.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { AssemblyReviewUpdates } from './assembly-review-updates.tsx'
import { SingleBoardUpdates } from './single-board-updates.tsx'
import { useSteady } from './steady.ts'

/** Which saved outputs and checks of the open project no longer belong to its saved design, and the ways on from there. */
export function ReviewUpdates() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const sources = useBoardSources(projectId)
  const project = useProject(projectId)
  const { isFetching, isError } = useSteady([sources])(sources)
  const { data, error } = sources
  if (!projectId) return <EmptyState icon="checkCircle" title="No project selected" />

  if (data?.mode === 'assembly') {
    return (
      <AssemblyReviewUpdates
        key={projectId}
        projectId={projectId}
        data={data}
        checking={isFetching}
        failed={isError}
        onRetry={() => void sources.refetch()}
      />
    )
  }
  // A 404 alone doesn't settle the matter: the project's files are needed to judge it, so loading
  // goes on until they have arrived or failed.
  if (!data && (!isError || (isMissing(error) && project.isPending))) return <Loading />
  if (!data && !hasNoBoardRoute(error, project.data)) {
    // Both reads are repeated, because the decision above rests on both.
    const retry = () => {
      void sources.refetch()
      void project.refetch()
    }
    return <LoadError title="Could not inspect project board sources" reason={knownReason(error)} onRetry={retry} />
  }
  return (
    <SingleBoardUpdates
      key={projectId}
      projectId={projectId}
      scopeReady={data !== undefined && !isFetching && !isError}
      onRecheck={() => {
        if (data && isError) void sources.refetch() // else what depends on them would stay switched off
      }}
    />
  )
}
