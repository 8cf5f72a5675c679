import { type KeyboardEvent, type ReactNode, use, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { sha256Text } from '../../../data/inspections/digests.ts'
import { ViewLine } from '../../kit/bars/view-line.tsx'
import { takesText } from '../../kit/focus/keys.ts'
import { type SelectionSource, useBoardPartSelection } from '../selection/board-part-selection.ts'
import { useCheckedValue } from '../selection/checked-value.ts'
import { useRetry, useSelectedSheet } from '../selection/follow-selection.ts'
import { PartHighlight } from '../selection/part-highlight.tsx'
import type { PartEditing } from '../positioning/part-editing.ts'
import { ComparisonControls } from '../selection/comparison-controls.ts'
import { hasMoveStatus, MoveStatus } from '../positioning/move-status.tsx'
import { NativePartTarget } from '../positioning/native-part-target.tsx'
import { hitSelectionPart } from '../selection/part-selection.ts'
import {
  hasNativeFrame,
  referencesOf,
  regionAround,
  selectableParts,
  selectionNotice,
} from '../selection/selectable-parts.ts'
import type { DrawingBox, Point } from '../viewer/svg-geometry.ts'
import type { FocusRegion } from '../viewer/use-focus-region.ts'
import { PartSelectionBar } from './part-selection-bar.tsx'
import { SvgViewer, type SvgViewerProps } from './svg-viewer.tsx'

interface Props extends Omit<SvgViewerProps, 'focusRegion' | 'focusMotionEnabled' | 'onRegionFocused'> {
  /** None for a picture of an earlier board: nobody knows where its parts are. */
  selectionSource: SelectionSource | null
  selectionView: 'pcb' | 'schematic'
  /** The drawing of the shown sheet; for schematics only. */
  sheetPath?: string | undefined
  /** Shows another sheet. */
  onSelectionSheet?: ((path: string) => void) | undefined
  /** Is told before a part is selected here, and may refuse it with false. */
  onPartSelected?: (() => boolean) | undefined
  /** Shows what can be done with the selected part. */
  onPartActions?: ((ref: string, centre: Point) => void) | undefined
  /** Lets parts be moved; for boards only. */
  editing?: PartEditing | undefined
  /** Stands beside the bar for the selected part, above the drawing. */
  header?: ReactNode
  /** How the drawing stands, at the end of the same line. */
  status?: ReactNode
}

/** The part that was brought into sight last, on the drawing and board on which that was asked for. */
interface PartFocus {
  svg: string
  scope: string
  ref: string
  region: FocusRegion
}

/** A drawing on which parts can be selected, in step with all other views of the board. */
export function SelectableSvgViewer({
  selectionSource,
  selectionView: view,
  sheetPath,
  onSelectionSheet,
  onPartSelected,
  onPartActions,
  editing,
  header,
  status,
  ...viewer
}: Props) {
  const { svg, commentMode = false, onDrawingClick, onDrawingEscape, overlay } = viewer
  const selection = useBoardPartSelection(selectionSource)
  const { scope, ref, isKnown, ready, linkedFocus, select, clear } = selection
  const index = selection.index.data
  const boxRef = useRef<HTMLDivElement>(null)
  const pane = use(ComparisonControls)

  const sha256 = useCheckedValue([svg], sha256Text)
  const hasFrame = useMemo(() => hasNativeFrame(view, svg), [view, svg])
  // They stay marked while the board's files are looked through again, as after each of an agent's steps.
  const parts = isKnown ? selectableParts(index, { view, sheetPath, sha256, hasFrame }) : null
  const references = useMemo(() => referencesOf(parts ?? []), [parts])
  const targets = parts?.filter((part) => part.ref === ref) ?? []

  const [focus, setFocus] = useState<PartFocus | null>(null)
  const [followedFocus, setFollowedFocus] = useState<number | null>(null)
  const bringIntoSight = (request: number) => {
    if (ref === null || targets.length === 0) return
    const region = { ...regionAround(targets), key: `${scope}/${ref}/${request}`, animate: true }
    setFocus({ svg, scope, ref, region })
  }
  if (linkedFocus !== null && linkedFocus !== followedFocus && targets.length > 0) {
    setFollowedFocus(linkedFocus)
    bringIntoSight(linkedFocus)
  }
  const isFocused = parts !== null && focus?.svg === svg && focus.scope === scope

  useSelectedSheet(selection, sheetPath, onSelectionSheet)
  const retry = useRetry(selection, svg, boxRef)

  const choose = (reference: string) => {
    if (onPartSelected?.() !== false) select(reference)
  }
  /** A part that was clicked while the board's files were being looked through: it counts once they are known to be the same. */
  const awaited = useRef<{ svg: string; scope: string; point: Point } | null>(null)
  const takeAwaited = useEffectEvent(() => {
    const click = awaited.current
    awaited.current = null
    const hit = click?.svg === svg && click.scope === scope && parts && hitSelectionPart(parts, click.point)
    if (hit) choose(hit.ref)
  })
  useEffect(() => {
    if (ready) takeAwaited()
  }, [ready])
  /** Tells whether there was anything to take back. */
  const takeBack = () => {
    if (commentMode) return false
    if (onDrawingEscape?.()) return true
    if (ref === null) return false
    clear()
    return true
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || ref === null || commentMode) return
    if (takesText(event.target) || (event.target as Element).closest('[role="dialog"]')) return
    takeBack()
    event.preventDefault()
    event.stopPropagation()
  }

  const [target] = targets
  const showActions = onPartActions ?? (onDrawingClick && ((_ref: string, centre: Point) => onDrawingClick(centre)))
  const moveStatus = editing && hasMoveStatus(editing) && <MoveStatus editing={editing} />
  const edited = editing?.selection
  const isSameBoard = edited && index?.pcb?.sourceSha256 === edited.sourceSha256
  const drawnPart = isSameBoard ? parts?.find((part) => part.ref === edited.part.ref) : undefined
  const selectionBar = selectionSource && (
    <PartSelectionBar
      reference={ref}
      references={references}
      onSelect={choose}
      onClear={clear}
      onFocus={target && (() => bringIntoSight(performance.now()))}
      onActions={target && showActions && (() => showActions(target.ref, centreOf(target.box)))}
      notice={
        commentMode
          ? 'Clicks place comments now'
          : selectionNotice({
              isLoading: selection.index.isFetching,
              problem: selection.problem,
              index,
              parts,
              ref,
              sheetPath,
            })
      }
      status={moveStatus}
      onRetry={selection.canRetry ? retry : undefined}
      retrying={selection.index.isFetching}
    />
  )
  return (
    <div
      ref={boxRef}
      className="flex h-full min-h-0 min-w-0 flex-col"
      data-selected-component={ref ?? ''}
      onKeyDown={onKeyDown}
    >
      {pane ? (
        <>
          {selectionBar}
          {pane.target &&
            !moveStatus &&
            createPortal(
              <>
                {header}
                {status}
              </>,
              pane.target,
            )}
        </>
      ) : (
        <ViewLine rows={header ? 2 : 1} status={status}>
          {header}
          {selectionBar}
        </ViewLine>
      )}
      <div className="min-h-0 flex-1">
        <SvgViewer
          {...viewer}
          focusRegion={isFocused ? focus.region : undefined}
          focusMotionEnabled={isFocused && focus.ref === ref}
          onDrawingClick={(point, event) => {
            const hit = commentMode || !parts ? null : hitSelectionPart(parts, point)
            awaited.current = hit && !ready ? { svg, scope, point } : null
            if (!hit) onDrawingClick?.(point, event)
            else if (ready) choose(hit.ref)
          }}
          onDrawingEscape={takeBack}
          overlay={(box) => (
            <>
              {box &&
                targets.map((part) => (
                  <PartHighlight
                    key={`${part.uuid}/${part.unit}`}
                    {...{ part, drawing: box }}
                    isLeft={edited?.part.ref === ref && (editing?.isProposal || !drawnPart)}
                  />
                ))}
              {box && editing && !commentMode && <NativePartTarget {...{ editing, svg, box }} drawn={drawnPart} />}
              {typeof overlay === 'function' ? overlay(box) : overlay}
            </>
          )}
        />
      </div>
    </div>
  )
}

const centreOf = ({ x, y, width, height }: DrawingBox): Point => ({ x: x + width / 2, y: y + height / 2 })
