/*
 * Leads from the open project to the placement editor, with a message for each stage that isn't
 * reached yet. The project gives the board sources, these and the user's choice give a target, and
 * the target gives the saved board that the workspace edits. The checks run in that order, since
 * each stage needs the one before it.
 */
import { usePlacementBaseline } from '../../../data/accessors/placement.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ReadError } from '../../widgets/read-error.tsx'
import { placementSourceTarget } from '../drafts/placement-source.ts'
import { PlacementWorkspace } from './placement-workspace.tsx'

/** The placement editor of the open project's board. */
export function PlacementTab({ canvas = false }: { canvas?: boolean }) {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  if (!projectId) {
    return <EmptyState title="Arrange your board">Choose a project to start placing components.</EmptyState>
  }
  // The key gives each project a fresh component, so no local state passes from one project to
  // another.
  return <PlacementOf key={projectId} projectId={projectId} canvas={canvas} />
}

function PlacementOf({ projectId, canvas }: { projectId: string; canvas: boolean }) {
  const sources = useBoardSources(projectId)
  const choice = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  const target = placementSourceTarget(sources.data, choice)
  // Called before the early returns because hooks must run in the same order on each render; until
  // there is a target it gets undefined for both path and source.
  const baseline = usePlacementBaseline(projectId, target?.path, target?.sourceId)

  // Comes before the check for a target, which would otherwise ask for a choice while the sources
  // are still loading.
  if (sources.isPending) return <Loading>Checking board source</Loading>
  if (isUnreadable(sources) || !target) {
    return (
      <EmptyState
        title={isUnreadable(sources) ? 'Board source unavailable' : 'Choose a board for this draft'}
        action={
          <Button size="sm" onClick={() => useUiStore.getState().setWorkspaceArea('overview')}>
            Choose board in overview
          </Button>
        }
      >
        Placement uses the selected board’s saved native source. Select an available board before opening its draft.
      </EmptyState>
    )
  }
  // A failed read is told apart from a missing board, so it must be caught before the data is
  // looked at.
  if (isUnreadable(baseline)) return <ReadError title="Could not read the saved PCB" query={baseline} />
  // Null means there is no saved board, while undefined means the answer is still to come and
  // falls through to the loading message below.
  if (baseline.data === null) {
    return (
      <EmptyState
        title="Choose a saved PCB first"
        action={<Button onClick={() => useUiStore.getState().setBoardTab('pcb')}>Back to PCB</Button>}
      >
        Placement needs this project’s active native PCB. Open or import it before creating a draft.
      </EmptyState>
    )
  }
  if (!baseline.data) return <Loading>Opening saved PCB</Loading>
  return <PlacementWorkspace baseline={baseline.data} canvas={canvas} />
}
