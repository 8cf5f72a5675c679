import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useProjectBlob } from '../../../data/accessors/project-blobs.ts'
import { PartSelectionBar } from '../../drawings/embed/part-selection-bar.tsx'
import { type SelectionSource, useBoardPartSelection } from '../../drawings/selection/board-part-selection.ts'
import { UPDATING } from '../../drawings/selection/selectable-parts.ts'
import '../../drawings/viewer/marks.css'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { takesText } from '../../kit/focus/keys.ts'
import { Spinner } from '../../kit/marks.tsx'
import type { BoardView } from './board-view.ts'
import { modelPartReference, nativeModelParts } from './model-parts.ts'
import { ModelTools } from './model-tools.tsx'
import { useModelStage } from './use-model-stage.ts'

export interface ModelCanvasProps {
  /** May be empty when the bytes are given. */
  projectId: string
  /** Its ending tells the format. */
  path: string
  /** The file, where the caller has it already. */
  blob?: Blob | undefined
  /** The board whose parts can be selected here. */
  selectionSource?: SelectionSource | undefined
  /** Shows what can be done with the selected part. */
  onPartActions?: ((ref: string) => void) | undefined
  /** Where the bar for the selected part goes instead of above the model; null while that place isn't there. */
  selectionToolbar?: HTMLElement | null | undefined
  /** A board is looked at from its sides, flat or turned; without it the view is free. */
  viewMode?: BoardView['mode'] | undefined
  side?: BoardView['side']
  /** Another number aims at the side once more. */
  viewRevision?: number
  /** Off for the bare board. */
  showComponents?: boolean
  /** Is told once there is a first picture, or the reason why there can't be one. */
  onShown?: () => void
}

/** While the core service doesn't answer, the model that has been read stays on show. */
function problemOf({ data, isError }: { data: Blob | null | undefined; isError: boolean }): string | null {
  if (data === null) return 'Model file not found.'
  return data === undefined && isError ? 'Could not load the saved model.' : null
}

/** A saved model, turned at leisure. Parts of a board are selected here and in its drawings alike. */
export function ModelViewer({
  projectId,
  path,
  blob,
  selectionSource,
  selectionToolbar,
  onPartActions,
  viewMode,
  side = 'top',
  viewRevision = 0,
  showComponents = true,
  onShown,
}: ModelCanvasProps) {
  const saved = useProjectBlob(projectId, blob ? null : path)
  const file = blob ?? saved.data
  const selection = useBoardPartSelection(selectionSource)
  const { scope, ref, isKnown, linkedFocus, select, clear } = selection
  const index = selection.index.data

  const [viewport, setViewport] = useState<HTMLElement | null>(null)
  const { shown, error, isLoading, retry } = useModelStage(viewport, file, path)
  const stage = shown?.stage

  // A part is never looked for in the model of another revision.
  const isCurrent = isKnown && shown !== undefined && index?.model?.sha256 === shown.digest
  const references = showComponents && isCurrent ? index.model?.references : undefined
  const parts = useMemo(
    () => (shown && references ? nativeModelParts(shown.model, references) : null),
    [shown, references],
  )
  const selected = ref === null ? undefined : parts?.get(ref)

  useEffect(() => {
    stage?.setView(viewMode && { mode: viewMode, side, revision: viewRevision })
  }, [stage, viewMode, side, viewRevision])
  useEffect(() => stage?.setAssembled(showComponents), [stage, showComponents])
  useEffect(() => {
    stage?.onHit((object) => {
      const reference = parts && modelPartReference(object, parts)
      if (reference !== null) select(reference)
    })
  })
  useEffect(() => {
    stage?.highlight(selected ?? [], JSON.stringify([scope, ref]), ref ?? '')
  }, [stage, selected, scope, ref])
  useEffect(() => {
    if (linkedFocus !== null && selected) stage?.frameHighlight()
    // oxlint-disable-next-line react/exhaustive-deps -- each request once, when the part is there
  }, [stage, linkedFocus, selected !== undefined])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !selectionSource || ref === null) return
    if (takesText(event.target) || (event.target as Element).closest('select, [role="dialog"]')) return
    clear()
    event.preventDefault()
    event.stopPropagation()
  }
  const problem = error ?? (blob ? null : problemOf(saved))
  const isOpen = shown !== undefined || problem !== null
  const onOpen = useEffectEvent(() => onShown?.())
  useEffect(() => {
    if (isOpen) onOpen()
  }, [isOpen])
  return (
    <div className="@container flex h-full min-h-0 min-w-0 flex-col" onKeyDown={onKeyDown}>
      {selectionSource && (
        <div className="flex p-2 empty:hidden">
          <PartSelectionBar
            target={selectionToolbar}
            reference={ref}
            references={parts ? index!.references : []}
            onSelect={select}
            onClear={clear}
            onFocus={selected && (() => stage?.frameHighlight())}
            onActions={ref !== null && onPartActions ? () => onPartActions(ref) : undefined}
            notice={notice()}
            onRetry={selection.canRetry ? () => void selection.index.refetch() : undefined}
            retrying={selection.index.isFetching}
          />
        </div>
      )}
      <div className="relative min-h-0 flex-1">
        <div
          ref={setViewport}
          className={cn('zq-model-viewport absolute inset-0 overflow-hidden', problem !== null && 'invisible')}
        />
        <ModelTools stage={problem === null && !isLoading ? stage : undefined} isFlat={viewMode === '2d'} />
        {problem !== null ? (
          <div role="alert" className="absolute inset-0 grid place-content-center justify-items-center gap-3 p-6">
            <p className="max-w-prose text-center">{problem}</p>
            <Button
              size="sm"
              onClick={() => {
                retry()
                if (!blob) void saved.refetch()
              }}
            >
              Retry preview
            </Button>
          </div>
        ) : (
          isLoading && (
            <p role="status" className="zq-late pointer-events-none absolute inset-0 grid place-items-center">
              <span className="zq-float flex items-center gap-2 px-4 py-2 text-muted">
                <Spinner aria-hidden />
                Opening model…
              </span>
            </p>
          )
        )}
      </div>
    </div>
  )

  function notice(): string | undefined {
    if (!showComponents || isLoading) return undefined
    if (!isCurrent) return selection.problem ?? UPDATING
    return ref !== null && !selected ? `${ref} has no selectable model in this preview` : undefined
  }
}
