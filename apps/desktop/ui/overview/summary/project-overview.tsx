import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { BRIEF, useSettledValue } from '../../../data/accessors/settled-value.ts'
import { knownReason } from '../../../data/connection/http-error.ts'
import { hasNoBoardRoute } from '../../../data/inspections/assembly.ts'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { AssemblyOverview } from '../map/assembly-overview.tsx'
import { SingleBoardOverview } from './single-board-overview.tsx'

interface Props {
  projectId: string
  /** Shown in place of a board, to choose one. */
  boardPicker?: boolean
}

/** The first page of a project: its one board, or the map of all. */
export function ProjectOverview({ projectId, boardPicker = false }: Props) {
  const boards = useBoardSources(projectId)
  const project = useProject(projectId)
  const isChecking = useSettledValue(boards.isFetching, BRIEF) === true && boards.isFetching
  const { data, error, isError } = boards

  if (!data && isError && !hasNoBoardRoute(error, project.data)) {
    const retry = () => {
      void boards.refetch()
      void project.refetch()
    }
    return <LoadError title="Could not inspect project board sources" reason={knownReason(error)} onRetry={retry} />
  }
  if (!data && !isError) return <Loading />
  if (data?.mode !== 'assembly') return <SingleBoardOverview projectId={projectId} />
  return (
    <AssemblyOverview
      {...{ projectId, data, boardPicker }}
      name={project.data?.name ?? 'Project overview'}
      checking={isChecking}
      failed={isError}
      onRetry={() => void boards.refetch()}
    />
  )
}
