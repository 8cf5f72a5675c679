/*
 * Draws one board's saved PCB and ties together its comments, part editing and the tools at a
 * chosen place. The chosen place is kept by the part editing: clicks on the drawing and actions on
 * a part set it, and the overlay reads it back to put its tools there. Places are of use only if
 * the SVG carries native coordinates, so that check gates positioning, pinning, clicks and pins
 * alike. While a change is being applied, the place can be neither chosen by a click nor cleared
 * by Escape.
 */
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { type ReactNode, useRef } from 'react'
import { pcbSvgHasNativeCoordinates } from '../../../data/inspections/pcb-inspection.ts'
import { CommentPins } from '../../drawings/embed/comment-pins.tsx'
import { LocationAnchor } from '../../drawings/embed/location-anchor.tsx'
import { NativePartTools } from '../../drawings/embed/native-part-tools.tsx'
import { SelectableSvgViewer } from '../../drawings/embed/selectable-svg-viewer.tsx'
import { usePartEditing } from '../../drawings/positioning/part-editing.ts'
import { useUndoKey } from '../../drawings/positioning/undo-key.ts'
import { PictureSwitch } from '../../drawings/embed/picture-switch.tsx'
import { anchorPlace } from '../../drawings/tab/anchor-place.ts'
import type { DrawingBox, Point } from '../../drawings/viewer/svg-geometry.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { SourceCommentsDialog } from './source-comments-dialog.tsx'
import { useSourceCommentTools } from './source-comments.ts'

interface Props {
  projectId: string
  board: BoardSourceSelection
  /** The board's folder in the project. */
  directory: string
  svg: string
  /** How the drawing stands, above it. */
  status: ReactNode
  /** Whether the board may be changed, by tools that name it. */
  canSelect: boolean
  /** The same, and the drawing was of the board as it is saved when that was looked at last. */
  canPosition: boolean
  /** The finding that is looked at, over the drawing. */
  finding: ((box: DrawingBox | null) => ReactNode) | null
  /**
   * Called before a new place is chosen, because the overlay shows no place tools as long as a
   * finding is there.
   */
  onDismissFinding: () => void
  /** Shows the board as it will look, in place of its drawing. */
  onShowPreview: () => void
  /**
   * The drawing stays mounted while hidden, so this switches off its undo key, its selection
   * source and its header.
   */
  visible: boolean
}

/** The PCB of one board as it is saved, with its comments and what can be done at a place. Mount it afresh for each board. */
export function AssemblyPcbDrawing(props: Props) {
  const { projectId, board, directory, svg, canSelect, canPosition, finding, visible } = props
  const boxRef = useRef<HTMLDivElement>(null)
  // Without native coordinates a point in the picture is no position on the board. The drawing can
  // still be looked at, but nothing can be placed by it.
  const nativeCoordinates = pcbSvgHasNativeCoordinates(svg)
  // Takes the narrower permission: the drawing must have matched the saved board when last
  // compared, or a part would be moved from a place it no longer has.
  const editing = usePartEditing({ projectId, board, canPosition: canPosition && nativeCoordinates })
  const { edit, place: point, isApplying: busy } = editing
  useUndoKey(visible, editing.undo)
  // Comments need only `canSelect`. Pinning one also needs a drawing that matched its source,
  // native coordinates and no change under way, since the pin stores a point of this drawing.
  const comments = useSourceCommentTools({
    projectId,
    board,
    directory,
    enabled: canSelect,
    canPin: canPosition && nativeCoordinates && !busy,
    visible,
    onPinned: () => edit.choosePlace(null), // its ring and tools would lie on the pin
  })
  // Waits for the next frame, as the element to focus may appear only once the new place has been
  // rendered. If it is not there by then, the focus stays where it was.
  const focusNext = (selector: string) =>
    requestAnimationFrame(() => boxRef.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true }))
  // The focus moves to the drawing only if the place was really given up; its tools, which may
  // have held the focus, go away with it.
  const deselect = () => {
    if (edit.choosePlace(null)) focusNext('.zq-svg-host')
  }
  const chooseLocation = (chosen: Point) => {
    // A click during an apply is ignored, so the place that the change refers to stays chosen.
    if (busy) return
    props.onDismissFinding()
    edit.choosePlace(chosen)
  }
  return (
    <div ref={boxRef} className="h-full">
      <SourceCommentsDialog comments={comments} />
      <SelectableSvgViewer
        svg={svg}
        selectionSource={{ projectId, board, enabled: visible && canPosition }}
        selectionView="pcb"
        viewKey={`${projectId}/${board.sourceId}/${directory}`}
        fitLabel="Fit board"
        header={
          visible && (
            <div className="zq-float zq-toolbar flex-none">
              <PictureSwitch shown="drawing" onSwitch={props.onShowPreview} />
            </div>
          )
        }
        status={props.status}
        toolbar={
          <Button variant="ghost" size="sm" onClick={comments.openList}>
            <Icon name="pin" width={16} height={16} aria-hidden />
            Comments{comments.comments.length > 0 && ` · ${comments.comments.length}`}
          </Button>
        }
        onPartSelected={() => edit.choosePlace(null)}
        onPartActions={(ref, centre) => {
          props.onDismissFinding()
          // Passing `ref` chooses the place for that part. The focus goes to the first of its
          // tools only if the choice was accepted.
          if (edit.choosePlace(centre, ref)) focusNext('[data-place-tools] button')
        }}
        editing={editing}
        onDrawingClick={canSelect && nativeCoordinates ? chooseLocation : undefined}
        onDrawingEscape={() => {
          // False says that Escape did nothing here, either because no place is chosen or because
          // a change is being applied.
          if (!point || busy) return false
          edit.choosePlace(null)
          return true
        }}
        overlay={(box) => {
          // A finding takes precedence: its card and the tools of a place are never shown
          // together. The place itself is kept and its tools return once the finding is closed.
          const anchor = finding ? null : anchorPlace(box, point)
          // The tools are named by their position to a tenth: a point at 12.34 and 5 reads "12.3,
          // 5.0 mm". Only comments made on the PCB view get pins, as the anchors of other views
          // don't refer to this drawing.
          return (
            <>
              {anchor && point && (
                <LocationAnchor
                  place={anchor}
                  name={`${point.x.toFixed(1)}, ${point.y.toFixed(1)} mm`}
                  label="Selected board source location"
                  closeLabel="Deselect board source location"
                  busy={busy}
                  hidden={editing.isUnderway}
                  onClose={deselect}
                >
                  <Button
                    variant="ghost"
                    size="sm"
                    disabled={!comments.ready || !canPosition || busy}
                    onClick={() => comments.pinAt(point)}
                  >
                    <Icon name="pin" width={16} height={16} aria-hidden />
                    Pin comment
                  </Button>
                  <NativePartTools {...{ editing, box, visible }} openAbove={anchor.opensAbove} />
                </LocationAnchor>
              )}
              {nativeCoordinates && (
                <CommentPins
                  comments={comments.comments.filter(({ anchor }) => anchor.view === 'pcb')}
                  box={box}
                  selectedId={comments.selected?.id ?? null}
                  onSelect={comments.select}
                  draftPoint={comments.draftPoint}
                  nativePcbCoordinates
                />
              )}
              {finding?.(box)}
            </>
          )
        }}
      />
    </div>
  )
}
