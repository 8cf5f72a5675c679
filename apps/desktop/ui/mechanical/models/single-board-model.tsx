/*
 * Renders the 3D page of a project's root board: a row with the model's status and tools above the
 * model itself, an error, a spinner or a hint to save a PCB. The project's file list tells whether
 * a saved model and a PCB exist, while the preview hook supplies a model blob or an error. Both
 * feed `isShown`, which the status row and `body()` share, so that the two agree on whether there
 * is a model. The hooks stand before the early returns, because React needs them to run in the
 * same order at each render.
 */
import { BOARD_MODEL_PATH, PCB_PATH } from '@orvenix/model/project-files'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { useModelOutputActivity } from '../../../data/accessors/jobs.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { AutomaticPreviewStatus } from '../../drawings/embed/automatic-preview-status.tsx'
import { PreviewError } from '../../drawings/embed/preview-error.tsx'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useShownPreview } from '../../state/kept-output.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ModelCanvas } from '../embed/model-canvas.tsx'
import { BoardModelStatus } from './board-model-status.tsx'

interface Props {
  projectId: string
  compact: boolean
  active: boolean
  /** The project's boards are looked at once more. */
  isChecking: boolean
  hasFailed: boolean
}

/** The board of a project that has one, in 3D, and how far its model can be trusted. */
export function SingleBoardModel({ projectId, compact, active, isChecking, hasFailed }: Props) {
  // False while a check runs or once it has failed. It then disables the preview, its status and
  // the selection source, and tells the assistant that the source is not ready.
  const isCertain = !isChecking && !hasFailed
  const board = rootBoard(projectId)
  const project = useProject(projectId)
  const preview = useShownPreview('model', board, { enabled: isCertain, foreground: active })
  const activity = useModelOutputActivity(projectId)
  // The comparison with `true` makes a project without data count as having neither file.
  const has = (path: string) => project.data?.files.some((file) => file.path === path) === true
  const [hasModel, hasPcb] = [has(BOARD_MODEL_PATH), has(PCB_PATH)]
  const isExporting = preview.updating || activity.model !== undefined
  useAssistantSurface({
    projectId,
    label: 'Board / 3D',
    priority: 10,
    details: JSON.stringify({
      model: hasModel ? BOARD_MODEL_PATH : undefined,
      sourceReady: isCertain && hasPcb,
      exportingModel: isExporting,
    }),
  })

  // An error takes over the page only while there is no data; if a later fetch fails, what is
  // already held stays in view.
  if (project.isError && !project.data)
    return <LoadError title="Could not load 3D export" onRetry={() => void project.refetch()} />
  if (!project.data) return <EmptyState icon={<Spinner />} title="Loading 3D export" />
  const blob = preview.data?.model.blob
  // A blob from the preview is enough. Without one, the saved model is shown only if there is no
  // PCB, or if the preview failed; with a PCB and no error yet, `body()` shows the spinner instead
  // of the saved file.
  const isShown = blob !== undefined || (hasModel && (!hasPcb || preview.error !== null))
  const status = <AutomaticPreviewStatus kind="model" board={board} enabled={isCertain} foreground={active} />
  // `getState` takes the setters without subscribing, so changes in the store don't render this
  // component again.
  const { setWorkspaceArea, setWorkspaceTab } = useUiStore.getState()
  const outputs = (
    <Button
      variant="ghost"
      size="sm"
      onClick={() => {
        setWorkspaceArea('outputs')
        setWorkspaceTab('3d')
      }}
    >
      Video & downloads
    </Button>
  )
  return (
    <div className="flex h-full flex-col">
      <div className="flex flex-none items-center gap-2 px-2 empty:hidden">
        <BoardModelStatus projectId={projectId} present={isShown} updating={isExporting} />
        <span className="flex-1" />
        {compact ? (
          <WorkspaceMenu align="end" ariaLabel="3D model tools" label="···">
            <p className="px-2 py-1">{status}</p>
            {outputs}
          </WorkspaceMenu>
        ) : (
          <>
            {status}
            {outputs}
          </>
        )}
      </div>
      {activity.isError && <LoadError title="Could not check export tasks" onRetry={() => void activity.refetch()} />}
      <div className="min-h-0 flex-1">{body()}</div>
    </div>
  )

  function body() {
    // This check goes before the error: when the preview fails but a saved model exists, that
    // model is drawn and the error is left out here.
    if (isShown) {
      return (
        <ModelCanvas
          projectId={projectId}
          path={BOARD_MODEL_PATH}
          blob={blob}
          selectionSource={preview.kept ? undefined : { projectId, enabled: isCertain }}
        />
      )
    }
    if (preview.error) return <PreviewError error={preview.error} retry={preview.retry} />
    // While the boards are being checked it is too early to say that no PCB is saved.
    if (isChecking || hasPcb) return <EmptyState icon={<Spinner />} title="Preparing your board in 3D…" />
    return (
      <EmptyState icon="cube" title="No saved PCB">
        Save a PCB to see it in 3D.
      </EmptyState>
    )
  }
}
