/*
 * Puts a saved drawing into a viewer and ties together choosing a place, asking, comments, part
 * moves and sheet changes. The chosen place is the hub: a click or a part's actions set it, the
 * overlay hangs its tools on it, and asking, pinning or changing the sheet leaves it. For a board
 * that place lives in the part editing state, for a schematic in this component. Comment mode
 * takes clicks for itself and turns part selection off.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { usePcbPreviewRevision } from '../../../data/inspections/inspections.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { CommentPins } from '../embed/comment-pins.tsx'
import { KeptVersion } from '../embed/kept-version.tsx'
import { LocationAnchor } from '../embed/location-anchor.tsx'
import { NativePartTools } from '../embed/native-part-tools.tsx'
import { SchematicSheetNav } from '../embed/schematic-sheet-nav.tsx'
import { SelectableSvgViewer } from '../embed/selectable-svg-viewer.tsx'
import { CommentControls } from '../pins/comment-controls.tsx'
import { CommentsPanel } from '../pins/comments-panel.tsx'
import { useDrawingComments } from '../pins/drawing-comments.ts'
import { usePartEditing } from '../positioning/part-editing.ts'
import { useUndoKey } from '../positioning/undo-key.ts'
import { drawingKind, type Point } from '../viewer/svg-geometry.ts'
import { askAboutLocation, askAboutSheet, sheetSurface } from './asking.ts'
import { PictureSwitch } from '../embed/picture-switch.tsx'
import { DrawingStatus } from './drawing-status.tsx'
import type { ShownDrawing } from './drawing.ts'
import { anchorPlace } from './anchor-place.ts'
import type { NativeKind } from './missing-source.ts'
import { RootFindingOverlay } from './root-finding-overlay.tsx'

interface Props {
  projectId: string
  kind: NativeKind
  /** Whether this is the view that the user works in. */
  active: boolean
  drawing: ShownDrawing
  svg: string
  onSelectSheet: (path: string) => void
  onOpenChecks?: (() => void) | undefined
  /**
   * Used for a board only; without it, the header has no switch to the picture.
   */
  onShowPreview?: (() => void) | undefined
}

/** A saved drawing, and what can be done on it. Mount it afresh for each project and kind. */
export function DrawingView({ projectId, kind, active, drawing, svg, onSelectSheet, ...ways }: Props) {
  const { onOpenChecks, onShowPreview } = ways
  // Part of the viewport key below, so that equal project ids on two core services get different
  // keys.
  const { baseUrl } = useCore()
  const boxRef = useRef<HTMLDivElement>(null)
  // Off the canvas, a click chooses no place, and neither the place's tools nor a part's actions
  // are offered.
  const canvas = useUiStore((ui) => ui.canvasMode)
  const pinsFinding = useUiStore((ui) => kind === 'pcb' && ui.rootFinding?.projectId === projectId)
  const isBoard = kind === 'pcb'
  // Asked for a board only. A schematic never counts as current below anyway, as its coordinates
  // are never native.
  const revision = usePcbPreviewRevision(projectId, { enabled: isBoard })
  const { nativeCoordinates, scopeReady, sheet } = drawing
  /** What is shown was the board as it is saved, in its own millimetres, when that was looked at last. */
  const wasCurrent = scopeReady && nativeCoordinates && revision.data === 'matches-source' && !revision.isError
  /** The same, proven for now. */
  const isCurrent = wasCurrent && !drawing.boards.isFetching && !drawing.isUpdating && certain(revision) !== undefined
  const nativeSheet = sheet?.nativeSheet

  // Both conditions are needed, as the root file could also appear deeper in the hierarchy. A
  // drawing without a native sheet counts as the root, so it can have comments.
  const isRootSheet = !nativeSheet || (nativeSheet.nativePath === drawing.source && nativeSheet.hierarchyPath === '/')
  const comments = useDrawingComments({ projectId, kind, active, enabled: isRootSheet, nativeCoordinates })

  // Takes the weaker `wasCurrent`, so a refetch in the background doesn't withdraw positioning in
  // the middle of a move. The finding overlay gets the strict `isCurrent`.
  const editing = usePartEditing({ projectId, canPosition: wasCurrent, isEnabled: isBoard })
  const { edit, isApplying } = editing
  const [sheetPoint, setSheetPoint] = useState<Point | null>(null)
  // From here on the code reads one `point`, whichever of the two states holds it.
  const point = isBoard ? editing.place : sheetPoint
  /** Tells whether that was possible: the place of a move that isn't applied yet stays. */
  const choosePlace = (chosen: Point | null) => {
    // The editing state may refuse, so callers that move the focus must look at the result. A
    // schematic has no moves and accepts every place.
    if (isBoard) return edit.choosePlace(chosen)
    setSheetPoint(chosen)
    return true
  }
  const leavePlace = () => (isBoard ? edit.leavePlace() : setSheetPoint(null))
  useUndoKey(isBoard && active, editing.undo)
  // Compared while rendering rather than in an effect, so React renders again before it shows an
  // old point in new units. Storing the new value first makes the condition false the next time,
  // which ends the repetition.
  const [frame, setFrame] = useState(nativeCoordinates)
  if (frame !== nativeCoordinates) {
    setFrame(nativeCoordinates)
    leavePlace() // it would be another place there
  }
  useClearedSelection(projectId, leavePlace)

  // Undefined for a board and for a schematic without a native sheet; then the assistant is told
  // nothing, and there is no sheet to ask about.
  const shownSheet = nativeSheet && {
    projectId,
    sheet: nativeSheet,
    sourceRevision: drawing.sourceRevision,
    previewState: drawing.sheetState,
  }
  useAssistantSurface(active && shownSheet ? sheetSurface(shownSheet) : null)

  // Waits for the next frame because the target may only appear, or become usable, with the render
  // that the caller has just caused. The element is looked up then, and nothing happens if it
  // isn't there.
  const focusNext = (selector: string) =>
    requestAnimationFrame(() => boxRef.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true }))
  const focusDrawing = () => focusNext('.zq-svg-host')
  // The panel that held the focus goes away, so the focus returns to the button for comment mode.
  const closeComments = () => {
    comments.edit.close()
    focusNext('[data-testid="comment-mode"]')
  }
  // If a waiting move keeps its place, the tools stay open, and so the focus must stay with them.
  const deselect = () => {
    if (choosePlace(null)) focusDrawing()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.stopPropagation() // elsewhere it would close something else
    // One press gives up one thing: first the place, then the comments, then the finding. Pressing
    // Escape with all three open therefore takes three presses.
    if (point) deselect()
    else if (comments.isOpen) closeComments()
    else if (pinsFinding) {
      useUiStore.getState().dismissRootFinding()
      focusDrawing()
    }
  }
  const ask = () => {
    if (!point || !isActiveProject(projectId)) return
    // While the state is unknown, the question says so instead of leaving it out. A board reports
    // its preview revision, a schematic the state of its sheet.
    const previewRevision = (kind === 'pcb' ? revision.data : drawing.sheetState) ?? 'unverified'
    askAboutLocation({ projectId, kind, sheet: nativeSheet, point, nativeCoordinates, previewRevision })
    leavePlace()
  }

  const showPartActions = (ref: string, centre: Point) => {
    // A board also gets the part's reference, so the place is tied to that part; on a schematic
    // only its centre counts. The keyboard goes to the first tool only if the place was accepted.
    if (isBoard ? edit.choosePlace(centre, ref) : choosePlace(centre)) focusNext('[data-place-tools] button')
  }
  const pinComment = () => {
    // The point becomes the place of a comment draft, and the tools that stood there close.
    if (point) comments.edit.place(point)
    leavePlace()
  }
  // Prefers the identity of the sheet instance to its path. If both are missing, the key holds
  // null in that position.
  const sheetKey = nativeSheet?.identity ?? sheet?.path
  // The view isn't mounted afresh for another sheet, so a place or an open comment would otherwise
  // carry over to a drawing it doesn't belong to.
  const selectSheet = (path: string) => {
    leavePlace()
    comments.edit.close()
    onSelectSheet(path)
  }
  return (
    <div
      ref={boxRef}
      className={`board-${kind}-svg zq-drawing flex h-full pt-(--zq-canvas-bar)`}
      data-testid={`${kind}-drawing`}
      onKeyDown={onKeyDown}
    >
      <div className="min-h-0 min-w-0 flex-1">
        <SelectableSvgViewer
          svg={svg}
          selectionSource={
            drawing.live.kept ? null : { projectId, enabled: scopeReady && !isApplying && !comments.commentMode }
          }
          selectionView={kind}
          sheetPath={sheet?.path}
          onSelectionSheet={kind === 'schematic' ? selectSheet : undefined}
          onPartSelected={() => choosePlace(null)}
          onPartActions={canvas ? showPartActions : undefined}
          editing={isBoard ? editing : undefined}
          header={
            kind === 'schematic' ? (
              <SchematicSheetNav
                sheets={drawing.sheets}
                selected={sheet?.path}
                busy={comments.isBusy || drawing.live.updating}
                onSelect={selectSheet}
              />
            ) : (
              onShowPreview && (
                <div className="zq-float zq-toolbar flex-none">
                  <PictureSwitch shown="drawing" onSwitch={onShowPreview} />
                </div>
              )
            )
          }
          status={
            drawing.live.kept ? (
              <KeptVersion projectId={projectId} kind={drawing.live.kept} />
            ) : (
              canvas && <DrawingStatus {...{ projectId, kind, drawing }} isBusy={isApplying} />
            )
          }
          viewKey={`${projectId}:${kind}:${kind === 'schematic' ? (sheet?.path ?? 'legacy') : ''}`}
          viewportKey={kind === 'schematic' ? JSON.stringify([baseUrl, projectId, kind, sheetKey]) : undefined}
          initialFit={kind === 'schematic' && !drawingKind(svg).isCircuit ? 'width' : 'sheet'}
          fitLabel={kind === 'pcb' ? 'Fit board' : undefined}
          toolbar={
            <>
              {kind === 'pcb' && !canvas && (
                <Button variant="ghost" size="sm" onClick={() => useUiStore.getState().setBoardTab('placement')}>
                  Edit placement
                </Button>
              )}
              {isRootSheet ? (
                <CommentControls
                  comments={comments}
                  place={nativeSheet?.hierarchyPath ?? drawing.path}
                  onClose={closeComments}
                />
              ) : (
                shownSheet && (
                  <>
                    <Button
                      variant="ghost"
                      size="sm"
                      onClick={() => isActiveProject(projectId) && askAboutSheet(shownSheet)}
                    >
                      Ask about this sheet
                    </Button>
                    <span className="px-2 text-sm text-muted max-[1300px]:hidden">Native sheet instance</span>
                  </>
                )
              )}
              {isBoard && canvas && !comments.commentMode && (
                <span className="px-2 text-sm text-muted max-[1300px]:hidden @max-4xl:hidden">
                  Click a part, then drag it
                </span>
              )}
            </>
          }
          overlay={(box) => {
            // Null in comment mode as well, where a click sets the place of a comment and the
            // tools would be in the way.
            const anchor = canvas && !comments.commentMode ? anchorPlace(box, point) : null
            return (
              <>
                {/* First for the keyboard: there may be many pins. */}
                {anchor && (
                  <LocationAnchor
                    place={anchor}
                    name={nativeCoordinates && point ? millimetres(point) : 'Drawing location'}
                    hidden={!active || (isBoard && editing.isUnderway)}
                    onAsk={ask}
                    onClose={deselect}
                  >
                    {isRootSheet && (
                      <Tooltip text="Save a drawing comment">
                        <Button variant="ghost" size="sm" onClick={pinComment}>
                          <Icon name="pin" width={16} height={16} aria-hidden />
                          Pin comment
                        </Button>
                      </Tooltip>
                    )}
                    {kind === 'pcb' && point && (
                      <NativePartTools {...{ editing, box }} visible={active} openAbove={anchor.opensAbove} />
                    )}
                  </LocationAnchor>
                )}
                <CommentPins
                  comments={comments.pins}
                  box={box}
                  selectedId={comments.selectedId}
                  draftPoint={comments.draftPoint}
                  nativePcbCoordinates={nativeCoordinates}
                  onSelect={(id) => {
                    // An opened comment replaces the chosen place, so its tools don't stay open
                    // beside it.
                    comments.edit.select(id)
                    leavePlace()
                  }}
                />
                {kind === 'pcb' && active && (
                  <RootFindingOverlay {...{ projectId, svg, box, onOpenChecks }} ready={isCurrent} />
                )}
              </>
            )
          }}
          commentMode={comments.commentMode}
          onDrawingClick={comments.commentMode ? comments.edit.place : canvas ? choosePlace : undefined}
          onDrawingEscape={() => {
            // A move that waits comes first: without its part, nothing would be left to discard it by.
            if (editing.isUnderway && !editing.busy) {
              // Not while the move is being applied: then Escape falls through to the place. The
              // result tells whether there was something to give up.
              edit.discard()
              return true
            }
            choosePlace(null)
            // `point` is still the value of this render, so it tells whether a place was chosen
            // before the line above.
            return point !== null
          }}
        />
      </div>
      {active && comments.isOpen && <CommentsPanel comments={comments} onClose={closeComments} />}
    </div>
  )
}

/**
 * Rounded to one decimal for display only: x 12.34 and y 7 give "12.3, 7.0 mm". Used only when the
 * drawing's units are the board's millimetres.
 */
const millimetres = ({ x, y }: Point) => `${x.toFixed(1)}, ${y.toFixed(1)} mm`

/** Other programs that drive the window may take back what is selected in it. */
function useClearedSelection(projectId: string, clear: () => void): void {
  // Without a dependency list, the listener is replaced after each render, so it calls the latest
  // `clear` and not one that holds old state.
  useEffect(() => {
    const onClear = (event: Event) => {
      // The detail comes from outside and may be null or lack the project. Then the ids don't
      // match, and the selection stays.
      const { detail } = event as CustomEvent<{ projectId?: unknown } | null>
      if (detail?.projectId === projectId) clear()
    }
    addEventListener('orvenix-clear-selection', onClear)
    return () => removeEventListener('orvenix-clear-selection', onClear)
  })
}
