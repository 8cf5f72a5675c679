/*
 * Shows one board with its header, messages and marks, and turns pointer positions into parts and
 * pads. Clicks and hovering use the same part search and the same reach, measured on the screen,
 * so the part that is hinted at is the one that a click picks. What is selected and whether it is
 * zoomed come from outside, and clicks are only reported; the hover alone is kept here. Positions
 * pass from window pixels to the drawing's units before anything is searched.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { SvgViewer } from '../../drawings/embed/svg-viewer.tsx'
import { clientPointToSvg, type DrawingBox, type Point } from '../../drawings/viewer/svg-geometry.ts'
import { hitTestBoardPad, hitTestBoardPart } from './board-drawing.ts'
import type { PairSide, ShownDrawing } from './shown-drawing.ts'
import { type PairHover, PairOverlay } from './pair-overlay.tsx'
import { NONE, REACH_PX } from './pair-parts.ts'

interface Props {
  side: PairSide
  sideName: 'left' | 'right'
  label: string
  shown: ShownDrawing
  /**
   * The reference is null when no part is within reach. The point and reach come along even then,
   * so the receiver can look for a pad itself.
   */
  onPick: (ref: string | null, point: Point, reach: number) => void
  onClear: () => boolean
  /**
   * Gets the text of the drawing, which the view around both panels compares with the one it
   * expects before it draws lines.
   */
  onDrawn: (svg: string) => void
}

/** One of the two boards. */
export function PairPanel({ side, sideName, label, shown, onPick, onClear, onDrawn }: Props) {
  const { header, svg, viewKey, parts, loading, notice, problem, markers = NONE, pins = NONE } = side
  const { drawing, box, selected, isZoomed, zoom } = shown
  const panelRef = useRef<HTMLDivElement>(null)
  const { hover, onPointerMove, onPointerLeave } = useHover(side, shown)
  const pick = (point: Point) => {
    // Measured at the click, since the host's width on the screen changes with the zoom.
    const reach = reachOn(panelRef.current?.querySelector('.zq-svg-host'), box)
    onPick(hitTestBoardPart(parts, point, reach)?.ref ?? null, point, reach)
  }
  return (
    <section
      // The button of the assistant floats beside the tools of the right one.
      className="zq-pane relative bg-bg min-[781px]:data-[pair-side=right]:[&_.zq-canvas-foot]:max-w-[calc(100%-92px)]"
      data-pair-side={sideName}
      aria-label={label}
    >
      <header className="gap-2 bg-panel px-2">{header}</header>
      <div
        ref={panelRef}
        className="relative min-h-0 flex-1 [--zq-canvas-gutter:8px]"
        data-testid={`pair-${label.toLowerCase().replace(/\W+/g, '-')}`}
        onPointerMove={onPointerMove}
        onPointerLeave={onPointerLeave}
      >
        {loading ? (
          <div className="zq-late grid h-full place-items-center">
            <Spinner />
          </div>
        ) : svg ? (
          <SvgViewer
            svg={drawing}
            viewKey={`${viewKey}:${isZoomed ? selected?.ref : ''}`}
            fitLabel="Fit board"
            onPaper
            overlay={<PairOverlay {...{ box, parts, markers, pins, selected, hover }} />}
            onDrawingClick={pick}
            onDrawingEscape={onClear}
            onDrawn={onDrawn}
          />
        ) : (
          (problem || !notice) && (
            <p className="grid h-full place-items-center p-4 text-center text-muted">
              {problem ?? 'Nothing to show yet.'}
            </p>
          )
        )}
        {selected && !loading && (
          <Button
            size="sm"
            className="absolute start-2 top-2 bg-panel"
            aria-pressed={isZoomed}
            onClick={() => zoom(!isZoomed)}
          >
            {isZoomed ? 'Whole board' : `Zoom to ${selected.ref}`}
          </Button>
        )}
        <div className="pointer-events-none absolute inset-x-2 bottom-15 grid justify-items-center gap-1">
          {notice && (
            <p role="status" className="zq-float px-3 py-1.5 text-sm">
              {notice}
            </p>
          )}
          {hover && (
            <p aria-hidden className="zq-float max-w-full truncate px-3 py-1.5 text-sm">
              {hover.hint}
            </p>
          )}
        </div>
      </div>
    </section>
  )
}

/** How far from a point a part or pad may be, in the drawing's units: on the screen it is as far at any zoom. */
function reachOn(host: Element | null | undefined, box: DrawingBox | null): number {
  // For a box 100 units wide shown at 500 pixels, 10 pixels are 2 units; zoomed to 1000 pixels,
  // they are 1 unit.
  const width = host?.getBoundingClientRect().width ?? 0
  // Without a box or a laid out host there is no scale, so one unit is used rather than a division
  // by zero.
  return box && width > 0 ? (REACH_PX / width) * box.width : 1
}

/** The part and the pad under the pointer, looked for at most once a frame. */
function useHover({ parts, hint }: PairSide, { drawing, box }: ShownDrawing) {
  // The drawing is kept with what was found on it, so that a hover can be told from one on an
  // earlier drawing.
  const [hover, setHover] = useState<(PairHover & { drawing: string }) | null>(null)
  // Zero means that no frame is waiting. It is a ref because changing it must not render anything.
  const frame = useRef(0)
  useEffect(() => () => cancelAnimationFrame(frame.current), [])

  const find = (host: Element, x: number, y: number): PairHover | null => {
    const reach = reachOn(host, box)
    const point = box && clientPointToSvg(box, host.getBoundingClientRect(), x, y)
    const part = point && hitTestBoardPart(parts, point, reach)
    if (!part) return null
    // Only the pads of the part just found are searched, so the pin belongs to that reference even
    // where parts overlap.
    const pin = hitTestBoardPad(part, point, reach)
    return { ref: part.ref, pin, hint: hint?.(part, pin) ?? part.ref }
  }
  const onPointerMove = ({ buttons, target, currentTarget, clientX, clientY }: PointerEvent) => {
    // Moves with a button held, as in a drag, are ignored. While a frame waits, further moves are
    // dropped, so it uses the position of the move that requested it.
    if (buttons !== 0 || frame.current) return
    const isOnDrawing = (target as Element).closest('.zq-svg-viewport') !== null
    // Looked up now and not in the frame, because React clears currentTarget once the handler has
    // returned. Off the drawing, such as on the zoom button, there is no host and the hover is
    // cleared.
    const host = isOnDrawing && currentTarget.querySelector('.zq-svg-host')
    frame.current = requestAnimationFrame(() => {
      frame.current = 0
      const found = host ? find(host, clientX, clientY) : null
      setHover((last) => (isSame(last, found) ? last : found && { ...found, drawing }))
    })
  }
  const onPointerLeave = () => {
    // A frame still waiting would bring the hover back after the pointer has left.
    cancelAnimationFrame(frame.current)
    // A cancelled frame never resets this itself, and a stale number would block all later moves.
    frame.current = 0
    setHover(null)
  }
  // Once the drawing's text changes, the old hover is hidden at once, without waiting for the
  // pointer to move.
  return { hover: hover?.drawing === drawing ? hover : null, onPointerMove, onPointerLeave }
}

const isSame = (a: PairHover | null, b: PairHover | null) =>
  a === b || (a?.ref === b?.ref && a?.pin === b?.pin && a?.hint === b?.hint)
