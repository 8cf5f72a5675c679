/*
 * Decides what stands in the place of a project's own board: loading, a load error, an invitation
 * to save a PCB, or the preview itself. It needs both the project's files and its board sources
 * before it can choose between the last two.
 */
import { PCB_PATH } from '@orvenix/model/project-files'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { BoardOutline } from '../../kit/pictures.tsx'
import { BoardPreview } from '../embed/board-preview.tsx'

interface Props {
  projectId: string
  mode: 'pcb' | '3d' | 'layers'
  onShowDrawing: () => void
}

/** The board of a project that has one. */
export function RootBoardPreview({ projectId, mode, onShowDrawing }: Props) {
  const project = useProject(projectId)
  const boards = useBoardSources(projectId)
  if (!project.data || !boards.data) {
    // One failed query is enough for the error, even while the other still loads. Once both have
    // data, a later failure no longer hides the board.
    if (!project.isError && !boards.isError) return <Loading />
    const retry = () => {
      void project.refetch()
      void boards.refetch()
    }
    return <LoadError title="Could not inspect board source" onRetry={retry} />
  }
  // Several boards or none end up here too, as does a single board without a file at `PCB_PATH`.
  if (boards.data.mode !== 'single' || !project.data.files.some(({ path }) => path === PCB_PATH)) {
    return (
      <EmptyState icon={<BoardOutline />} title="Your board preview will appear here">
        Save a PCB to see its 2D, 3D and layer views automatically.
      </EmptyState>
    )
  }
  return (
    <div className="h-full pt-(--zq-canvas-bar)">
      <BoardPreview board={rootBoard(projectId)} {...{ mode, onShowDrawing }} enabled={certain(boards) !== undefined} />
    </div>
  )
}
