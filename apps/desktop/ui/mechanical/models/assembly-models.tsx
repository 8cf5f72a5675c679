/*
 * Lets one board source of an assembly be chosen and shows that board's model. The choice lives in
 * component state for rendering and is also written to the UI store by project, from which the
 * first render restores it. Each render compares the choice with the present boards, so a changed
 * definition leads to a prompt to select again instead of a model of something else.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useState } from 'react'
import {
  assemblySelectionState,
  captureAssemblySourceSelection,
  restoreAssemblySelection,
} from '../../../data/inspections/assembly.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { SourceSelect } from '../../widgets/source-select.tsx'
import { MemberBoardModel } from './member-board-model.tsx'

interface Props {
  projectId: string
  boards: ProjectBoardSources
  /** The boards are looked at once more. */
  isChecking: boolean
  hasFailed: boolean
  onRetry: () => void
}

/** The boards of an assembly in 3D, one after the other. */
export function AssemblyModels({ projectId, boards, isChecking, hasFailed, onRetry }: Props) {
  // Read from the store at the moment of the call, without subscribing: a later change in the
  // store doesn't rerender this component or replace its selection.
  const remembered = () => useUiStore.getState().assemblyBoardByProject[projectId]
  // Restored on the first render only. When `boards` changes later, the selection stays as it was,
  // and `body` finds out whether it still holds.
  const [selection, setSelection] = useState(() => restoreAssemblySelection(boards, remembered()))
  const choose = (sourceId: string) => {
    // The select is disabled in the last two cases as well, but “Select source again” also comes
    // through here, and the project may no longer be the active one.
    if (!isActiveProject(projectId) || isChecking || hasFailed) return
    const chosen = sourceId ? captureAssemblySourceSelection(boards, sourceId, remembered()) : null
    // An empty id clears the choice and goes on with null. An id that can't be captured from the
    // present boards leaves both the selection and the store untouched.
    if (sourceId && !chosen) return
    setSelection(chosen)
    useUiStore.getState().setAssemblyBoard(chosen)
  }
  return (
    <section className="flex h-full flex-col gap-3 p-4" aria-label="Board models">
      <header className="flex flex-none flex-wrap items-center gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1">
          <h2 className="text-lg font-semibold">Board models</h2>
          <p className="text-muted">Choose a source design. Shared physical boards use one exported model.</p>
        </div>
        <SourceSelect
          sources={boards.sources}
          value={selection?.sourceId}
          onChoose={choose}
          aria-label="Board source for 3D model"
          placeholder="Choose a board source…"
          clearable
          offersUnavailable={false}
          disabled={isChecking || hasFailed}
        />
      </header>
      <div className="min-h-0 flex-1">{body()}</div>
      <footer className="flex-none text-sm text-muted">
        Models are viewed individually. Create board videos in Outputs. Assembly alignment and enclosure fit remain
        unverified.
      </footer>
    </section>
  )

  // The order matters: a failure or a running check hides the model, since the selection can't be
  // judged against boards that aren't settled.
  function body() {
    if (hasFailed) return <LoadError title="Board sources could not be verified" onRetry={onRetry} />
    if (isChecking) {
      return (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner aria-hidden />
          Checking sources…
        </p>
      )
    }
    if (!selection) return <EmptyState icon="cube" title="Choose a board to see its model" />
    const { sourceId, manifestSha256 } = selection
    if (assemblySelectionState(boards, selection) !== 'owned') {
      // The source may be gone from the list. Then `row` is undefined, and the button is disabled
      // just as for a source that isn't available.
      const row = boards.sources.find(({ source }) => source.id === sourceId)
      return (
        <EmptyState
          icon="warning"
          title="Board definition changed"
          action={
            <Button
              size="sm"
              disabled={!boards.manifestSha256 || row?.status !== 'available'}
              onClick={() => choose(sourceId)}
            >
              Select source again
            </Button>
          }
        >
          Select the source again to continue.
        </EmptyState>
      )
    }
    // The key remounts the view when the source or the manifest hash changes, so no component
    // state of one board carries over to the next.
    return <MemberBoardModel key={`${sourceId}/${manifestSha256}`} {...{ projectId, boards, selection }} />
  }
}
