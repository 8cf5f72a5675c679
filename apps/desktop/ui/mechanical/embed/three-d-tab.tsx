import { useBoardSources } from '../../../data/accessors/projects.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { AssemblyModels } from '../models/assembly-models.tsx'
import { SingleBoardModel } from '../models/single-board-model.tsx'
import { ModelsAndVideo } from '../video/models-and-video.tsx'

interface Props {
  /** Beside other views, where there is little room. */
  compact: boolean
  /** Whether it is the view that the user works in. */
  active: boolean
}

/** The view of the open project's boards in 3D; among the outputs, what is made of their models. */
export function ThreeDTab() {
  const projectId = useUiStore((state) => state.activeProjectId)
  const isOutput = useUiStore((state) => state.workspaceArea === 'outputs')
  if (projectId && isOutput) return <ModelsAndVideo key={projectId} projectId={projectId} />
  return <ThreeDView compact={false} active />
}

/** The same as one of several views. */
export function ThreeDView({ compact, active }: Props) {
  const projectId = useUiStore((state) => state.activeProjectId)
  const { data: boards, isFetching, isError, refetch } = useBoardSources(projectId)
  if (!projectId) return <EmptyState icon="cube" title="No project selected" />
  if (!boards) {
    if (isError) return <LoadError title="Could not inspect board sources" onRetry={() => void refetch()} />
    return (
      <div className="grid h-full place-items-center">
        <Spinner className="zq-late" />
      </div>
    )
  }
  const check = { isChecking: isFetching, hasFailed: isError }
  return boards.mode === 'assembly' ? (
    <AssemblyModels key={projectId} {...{ projectId, boards, ...check }} onRetry={() => void refetch()} />
  ) : (
    <SingleBoardModel key={projectId} {...{ projectId, compact, active, ...check }} />
  )
}
