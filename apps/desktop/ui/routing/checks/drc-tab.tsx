import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { isUnreadable, knownReason } from '../../../data/connection/http-error.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { AssemblyChecks } from './assembly-checks.tsx'
import type { ChecksPlace } from './checks-page.tsx'
import { SingleBoardChecks } from './single-board-checks.tsx'

/** As a view of the project. */
export const ChecksTab = () => <DrcTab />

/** The saved checks of the open project: of its one board, or of one of several at a time. */
export function DrcTab(place: ChecksPlace) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const sources = useBoardSources(projectId)
  const { data, isFetching, isError, error, refetch } = sources
  const retry = () => void refetch()
  if (!projectId) return <EmptyState icon="checklist" title="No project selected" />
  if (data?.mode === 'assembly') {
    return (
      <AssemblyChecks
        key={projectId}
        projectId={projectId}
        data={data}
        checking={isFetching}
        failed={isError}
        onRetry={retry}
        {...place}
      />
    )
  }
  if (isUnreadable(sources)) {
    return <LoadError title="Could not verify project board sources" reason={knownReason(error)} onRetry={retry} />
  }
  if (!data) {
    return (
      <div className="grid h-full place-items-center">
        <Spinner />
      </div>
    )
  }
  return (
    <SingleBoardChecks
      key={projectId}
      projectId={projectId}
      scopeVerified={certain(sources) !== undefined}
      {...place}
    />
  )
}
