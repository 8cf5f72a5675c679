import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { useSettledValue } from '../../../data/accessors/settled-value.ts'
import { AssemblyOverview } from '../map/assembly-overview.tsx'

/**
 * Every file that is saved has the boards read again, several times a second while previews are made. What takes no longer
 * than this, in milliseconds, stops nobody from working with them: their tools test the revision themselves.
 */
const BRIEF = 400

interface Props {
  projectId: string
  boardPicker?: boolean
}

export function ProjectOverview({ projectId, boardPicker = false }: Props) {
  const boards = useBoardSources(projectId)
  const project = useProject(projectId)
  const isChecking = useSettledValue(boards.isFetching, BRIEF) === true && boards.isFetching
  if (boards.data?.mode === 'assembly') {
    return (
      <AssemblyOverview
        projectId={projectId}
        name={project.data?.name ?? 'Project overview'}
        data={boards.data}
        checking={isChecking}
        failed={boards.isError}
        onRetry={() => void boards.refetch()}
        boardPicker={boardPicker}
      />
    )
  }
  return null
}
