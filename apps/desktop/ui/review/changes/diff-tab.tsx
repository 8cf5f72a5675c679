/*
 * Decides which board is compared and hands it to the revision view. A project with a single board
 * goes straight there; an assembly first gets a selector, and a board whose source is unavailable
 * gets a hint in place of the comparison. Opening a native drawing writes to the shared UI store,
 * and is refused while the board sources are uncertain or once another project is active.
 */
import { ASSEMBLY_MANIFEST_PATH, type ProjectBoardSources } from '@orvenix/model/assembly'
import { type ReactNode, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { captureAssemblySourceSelection, memberBoard } from '../../../data/inspections/assembly.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ReadError } from '../../widgets/read-error.tsx'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { useSteady } from '../updates/steady.ts'
import { ReviewScope } from '../updates/widgets.tsx'
import { comparedSource } from './board-choice.ts'
import { BoardRevisionDiff } from './board-revision-diff.tsx'
import type { DiffDrawing } from './diff-report.ts'

/** The revisions of the open project's board, or of one of its boards at a time. */
export function DiffTab() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const sources = useBoardSources(projectId)
  const { data } = sources
  const isCertain = certain(useSteady([sources])(sources)) !== undefined
  if (!projectId) return <EmptyState title="Pick a project to compare revisions" />
  // An error matters only while there is no data; once sources are known, the view stays up even
  // if reading them again fails.
  if (!data) {
    if (!sources.isError) return <Loading />
    return <ReadError title="Could not verify board scope for comparison" query={sources} />
  }
  if (data.mode === 'assembly') {
    return <AssemblyDiff {...{ projectId, data, isCertain }} isChecking={sources.isFetching} />
  }
  // The key mounts the view anew for another project, so no state of the former one is carried
  // over.
  return (
    <Scoped scope={<b className="font-medium text-fg">Main board</b>}>
      <BoardRevisionDiff
        key={projectId}
        board={rootBoard(projectId)}
        sourceLabel="Main board"
        scopeReady={isCertain}
        onOpenNative={(drawing) => {
          // Asked at the time of the click, as the active project may have changed since this was
          // rendered.
          if (isCertain && isActiveProject(projectId)) useUiStore.getState().setBoardTab(drawing)
        }}
      />
    </Scoped>
  )
}

/** Where there is no bar for it, the scope stands above the view. */
const Scoped = ({ scope, children }: { scope: ReactNode; children: ReactNode }) => (
  <div className="flex h-full flex-col bg-bg">
    <div className="flex-none px-(--zq-canvas-gutter) py-2.5 empty:hidden">
      <ReviewScope>{scope}</ReviewScope>
    </div>
    <div className="min-h-0 flex-1">{children}</div>
  </div>
)

interface AssemblyProps {
  projectId: string
  data: ProjectBoardSources
  /** Whether the boards are being read again. */
  isChecking: boolean
  /** Whether they are known to be as `data` says. */
  isCertain: boolean
}

/**
 * Compares one board of an assembly at a time. The choice is kept twice: in local state for this
 * view, and in the UI store by project, where it outlives the view.
 */
function AssemblyDiff({ projectId, data, isChecking, isCertain }: AssemblyProps) {
  const saved = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  const [chosen, setChosen] = useState<string | null>(null)
  const { sourceId, row } = comparedSource(data, chosen, saved)
  const { manifestSha256 } = data
  // A board is addressed by its source together with the manifest's hash; without either there is
  // nothing to compare, and the hint is shown.
  const selection = sourceId !== undefined && manifestSha256 ? { sourceId, manifestSha256 } : undefined
  // Testing this constant also tells TypeScript that `row` is defined, which the uses of
  // `row.source` below rely on.
  const isAvailable = row?.status === 'available'

  // The local choice is set even when no selection can be captured, so the selector follows the
  // user; the store keeps its former board in that case.
  const choose = (id: string) => {
    if (!isActiveProject(projectId)) return
    setChosen(id)
    const captured = captureAssemblySourceSelection(data, id, saved)
    if (captured) useUiStore.getState().setAssemblyBoard(captured)
  }
  // Sets the board before the tab, so that the drawing opens for the board compared here and not
  // for one chosen earlier elsewhere.
  const onOpenNative = (drawing: DiffDrawing) => {
    if (!isCertain || !isAvailable || !isActiveProject(projectId)) return
    const captured = captureAssemblySourceSelection(data, row.source.id, saved)
    if (!captured) return
    useUiStore.getState().setAssemblyBoard(captured)
    useUiStore.getState().setBoardTab(drawing)
  }
  // The view is keyed by project, source and manifest hash, so an edited manifest also starts it
  // afresh.
  return (
    <Scoped
      scope={
        <SourceSelect
          size="sm"
          aria-label="Board for Changes"
          label={null}
          placeholder={null}
          sources={data.sources}
          value={sourceId}
          disabled={isChecking}
          unavailable="source unavailable"
          missing="Source definition changed · choose a board"
          onChoose={choose}
        />
      }
    >
      {isAvailable && selection ? (
        <BoardRevisionDiff
          key={JSON.stringify([projectId, selection])}
          board={memberBoard(data, selection)}
          sourceLabel={row.source.name}
          scopeReady={isCertain}
          onOpenNative={onOpenNative}
        />
      ) : (
        <EmptyState
          title="Add this board’s source to compare changes"
          action={
            <Button onClick={() => useUiStore.getState().openProjectFile(ASSEMBLY_MANIFEST_PATH)}>
              Review source definition
            </Button>
          }
        >
          {row?.reason ?? 'Choose an imported board source, or locate this board’s native files.'}
        </EmptyState>
      )}
    </Scoped>
  )
}
