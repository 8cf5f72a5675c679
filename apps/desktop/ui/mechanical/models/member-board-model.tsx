/*
 * Shows the saved 3D model of one selected board of an assembly, with its source state, export
 * notes and actions. The selection is resolved to a member board, which drives both the inspection
 * of the saved model and the live preview that exports a new one. Their results feed the status
 * line, the canvas and the facts given to the assistant. Failure and first loading return early,
 * after the hooks have run.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { type AssemblySelection, memberBoard } from '../../../data/inspections/assembly.ts'
import type { AssemblyBoardModelInspection } from '../../../data/inspections/assembly-boards.ts'
import { useAssemblyBoardModel } from '../../../data/inspections/inspections.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { AutomaticPreviewStatus } from '../../drawings/embed/automatic-preview-status.tsx'
import { Button } from '../../kit/button.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { offerDownload } from '../../kit/download.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { ModelCanvas } from '../embed/model-canvas.tsx'

interface Props {
  projectId: string
  boards: ProjectBoardSources
  selection: AssemblySelection
}

/**
 * Typed as a full record, so a new inspection state won't compile until it has a label here.
 * `warning` is left out rather than false, which leaves the `data-warning` attribute off.
 */
const STATES: Record<AssemblyBoardModelInspection['state'], { label: string; warning?: true }> = {
  'source-unchanged': { label: 'PCB unchanged since this model export' },
  'source-changed': { label: 'PCB changed since model export', warning: true },
  'artifact-changed': { label: 'Model file changed · Source unverified', warning: true },
  'scope-unverified': { label: 'Model ownership unverified · Review or export this source again', warning: true },
  'missing-model': { label: 'No saved 3D model for this source' },
}

const QUESTION =
  'Review this board’s 3D model and its saved source. Explain missing component models or outdated inputs, and propose the next step before regenerating anything.'

const INSTRUCTION = 'Individual board model; assembly alignment, external component models and fit are not established.'

/** One board of an assembly in 3D. */
export function MemberBoardModel({ projectId, boards, selection }: Props) {
  const { sourceId } = selection
  const boardRef = memberBoard(boards, selection)
  const board = boardRef.selection
  // Undefined when the id isn't among the sources; the assistant's label then falls back to the
  // id.
  const source = boards.sources.find((row) => row.source.id === sourceId)?.source
  const inspection = useAssemblyBoardModel(projectId, board)
  const preview = useLivePreview('model', boardRef, { foreground: true })
  const { data: found, isFetching, isError } = inspection
  const isBusy = preview.updating
  // One object serves both the registered surface and the Ask button, so a question carries the
  // same facts as the view. `JSON.stringify` drops undefined values: until the inspection has
  // answered, path, hash, state and warnings are simply absent.
  const surface = {
    projectId,
    label: `3D / ${source?.name ?? sourceId}`,
    priority: 15,
    details: JSON.stringify({
      board,
      instanceId: selection.instanceId,
      source,
      path: found?.path,
      sourceSha256: found?.sourceSha256,
      modelState: found?.state,
      checking: isFetching,
      generating: isBusy,
      warnings: found?.warnings,
      instruction: INSTRUCTION,
    }),
  }
  // Has to stay above the early returns, as hooks must run in the same order on each render. The
  // surface is therefore registered while the model loads or has failed, too.
  useAssistantSurface(surface)

  // Makes no video itself: it hands this selection to the store and switches to the 3D tab of the
  // outputs. If the project isn't active, it does nothing, so another project's workspace isn't
  // moved.
  const makeVideo = () => {
    if (!isActiveProject(projectId)) return
    const { setAssemblyBoard, setWorkspaceArea, setWorkspaceTab } = useUiStore.getState()
    setAssemblyBoard(selection)
    setWorkspaceArea('outputs')
    setWorkspaceTab('3d')
  }

  // Checked before `found`, so a failed check replaces the whole view even if an earlier answer is
  // still there.
  if (isError) {
    return <LoadError title="Could not verify this source’s 3D model" onRetry={() => void inspection.refetch()} />
  }
  // Only the first load gets the bare spinner. A later check keeps the model on show and is told
  // of in the status line.
  if (!found) {
    return (
      <div className="grid h-full place-items-center">
        <Spinner />
      </div>
    )
  }
  const { model, path, warnings } = found
  const state = STATES[found.state]
  // An export outranks a check, and a check outranks the saved state. Only the text changes:
  // `data-warning` still follows the last known state, so “Exporting this board’s model…” can
  // appear with a warning.
  const status = isBusy
    ? 'Exporting this board’s model…'
    : isFetching
      ? 'Checking saved model and source…'
      : state.label
  // Built once for two places: above the canvas when there is a model, inside the empty state when
  // there is none. Downloading waits for both export and check, while making a video waits for the
  // export only.
  const actions = (
    <div className="flex flex-wrap items-center gap-2">
      <AutomaticPreviewStatus kind="model" board={boardRef} foreground />
      {model && (
        <Button
          variant="ghost"
          size="sm"
          disabled={isBusy || isFetching}
          onClick={() => offerDownload(model, `${sourceId}-board.glb`)}
        >
          Download GLB
        </Button>
      )}
      <Button variant="ghost" size="sm" disabled={isBusy} onClick={makeVideo}>
        Make board video
      </Button>
      <AskButton about="Ask about this 3D model" onClick={() => askAboutSurface(surface, QUESTION)} />
    </div>
  )
  return (
    <div className="flex h-full flex-col gap-2">
      <div role="status" data-warning={state.warning} className="flex-none">
        <b>
          {source?.name} · {status}
        </b>
        <p className="text-sm text-muted">
          Component-model dependencies, physical placement and enclosure fit are unverified.
        </p>
      </div>
      {model ? (
        <>
          {actions}
          <div className="min-h-60 flex-1">
            <ModelCanvas
              projectId={projectId}
              path={path}
              blob={model}
              selectionSource={{ projectId, board, enabled: !isBusy }}
            />
          </div>
        </>
      ) : (
        <EmptyState icon="cube" title="See this board in 3D" action={actions}>
          Export a model from its saved KiCad PCB. Components appear when their model files are available.
        </EmptyState>
      )}
      {warnings.length > 0 && (
        <details>
          <DisclosureSummary icon="warning" label="Export notes" badge={warnings.length} warning variant="compact" />
          <ul className="grid gap-1 px-3 pb-3 text-sm">
            {warnings.map((warning, index) => (
              <li key={index}>{warning}</li>
            ))}
          </ul>
        </details>
      )}
      {preview.error && <ErrorNotice error={messageOf(preview.error)} />}
    </div>
  )
}
