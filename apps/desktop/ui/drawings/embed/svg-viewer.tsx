/*
 * Shows one SVG string as a drawing to zoom and pan, with an overlay that scales along with it.
 * When a view box can be read from the text the drawing is loaded as an image; otherwise it is put
 * inline and measured. The resulting size goes to the camera, whose fit and zoom set the size of
 * the host; the wheel, the keys, the tools and the focus regions all act on that one camera. A new
 * svg counts as current only once it is loaded or measured, and until then clicks and Enter place
 * no point.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  use,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { Tool } from '../../kit/bars/toolbar.tsx'
import { cn } from '../../kit/cn.ts'
import { ZoomTools } from '../../kit/bars/zoom-tools.tsx'
import { useKeptFocus } from '../../kit/focus/use-kept-focus.ts'
import { ComparisonControls } from '../selection/comparison-controls.ts'
import { DrawingFrame } from '../viewer/drawing-frame.ts'
import { type Fade, FadedDrawings } from '../viewer/faded-drawings.tsx'
import { InlineDrawing } from '../viewer/inline-drawing.tsx'
import { useLoadedDrawing } from '../viewer/loaded-drawing.ts'
import { SvgCanvas } from '../viewer/svg-canvas.tsx'
import {
  clientPointToSvg,
  type DrawingBox,
  drawingKind,
  parseSvgViewBox,
  type Point,
  visibleSvgCenter,
} from '../viewer/svg-geometry.ts'
import { useCamera } from '../viewer/use-camera.ts'
import { type FocusRegion, takesCamera, useFocusRegion } from '../viewer/use-focus-region.ts'
import { CONTROLS_ON_DRAWING, useSvgNavigation } from '../viewer/use-svg-navigation.ts'
import '../viewer/marks.css'
import '../viewer/viewer.css'

export interface SvgViewerProps {
  svg: string
  /** Names the view: another drawing under the same key takes the place of the last one without moving the camera. */
  viewKey?: string | undefined
  /** Where to remember how the drawing was looked at. */
  viewportKey?: string | undefined
  /** More controls, after those for the zoom. */
  toolbar?: ReactNode
  /** Lies over the drawing, in percentages of its box. */
  overlay?: ReactNode | ((box: DrawingBox | null) => ReactNode)
  /** Every click places a point, so the primary button doesn't pan. */
  commentMode?: boolean | undefined
  /**
   * A schematic much taller than wide fills the width even with 'sheet'.
   */
  initialFit?: 'sheet' | 'width' | undefined
  /**
   * Gives way to "Fit circuit" when the drawing is a circuit.
   */
  fitLabel?: string | undefined
  /** Lies on paper, as schematics always do. */
  onPaper?: boolean
  /** Shows two drawings over each other, for a slider between them. */
  fade?: Fade | undefined
  /**
   * A region that the overlay asks for goes before this one until the key here changes.
   */
  focusRegion?: FocusRegion | undefined
  /**
   * Holds back only the owner's region; one asked for from the overlay is followed regardless.
   */
  focusMotionEnabled?: boolean | undefined
  onRegionFocused?: (() => void) | undefined
  /** Is told which drawing is there, or can't be shown. */
  onDrawn?: ((svg: string) => void) | undefined
  /**
   * The event is missing when the point was chosen by keyboard. Without this handler the host has
   * no role, label or tab stop.
   */
  onDrawingClick?: ((point: Point, event?: MouseEvent<HTMLElement>) => void) | undefined
  /** Tells whether Escape was meant for it. */
  onDrawingEscape?: (() => boolean) | undefined
}

/**
 * Steps multiply and divide, so plus and then minus ask for the old zoom again: 1 → 1.25 → 1.
 */
const ZOOM_STEP = 1.25
const FRAME_LABEL = 'Drawing viewport. Drag to pan; scroll to zoom. Plus and minus zoom; arrow keys pan.'
const HOST_LABEL = 'Drawing canvas. Click a location, or press Enter to select the visible center.'

/** The one view of drawings: boards, schematics, layers, comparisons. Whatever marks them lies in its overlay. */
export function SvgViewer({
  svg,
  viewKey,
  viewportKey,
  toolbar,
  overlay,
  commentMode = false,
  initialFit = 'sheet',
  fitLabel = 'Fit sheet',
  onPaper = false,
  fade,
  focusRegion,
  focusMotionEnabled = true,
  onRegionFocused,
  onDrawn,
  onDrawingClick,
  onDrawingEscape,
}: SvgViewerProps) {
  // Without a key the text itself is the view, so any change to the svg counts as another view.
  const view = viewKey ?? svg
  const pane = use(ComparisonControls)
  const { isCircuit, isSchematic } = useMemo(() => drawingKind(svg), [svg])
  const viewBox = useMemo(() => parseSvgViewBox(svg), [svg])
  const isInline = viewBox === null

  // The box is kept with the svg it was measured on, so that the size of one inline drawing is not
  // applied to the next.
  const [measured, setMeasured] = useState<{ svg: string; box: DrawingBox | null } | null>(null)
  const onMeasure = useCallback((svg: string, box: DrawingBox | null) => setMeasured({ svg, box }), [])
  const { drawing: loaded, hasFailed } = useLoadedDrawing(isInline ? null : svg, view)
  // A drawing of another view is not shown, while an older version under the same view may stay
  // until the new svg has loaded.
  const drawing = !isInline && loaded?.view === view ? loaded : null
  const box = viewBox ?? (measured?.svg === svg ? measured.box : null)
  // Inline, a measurement that gave no box leaves the drawing not current; as an image, the loaded
  // text must be exactly this svg.
  const isCurrent = isInline ? box !== null : drawing?.svg === svg
  const hasEnded = isCurrent || hasFailed
  // Failure is told as well as success. The effect also runs again when onDrawn changes, so the
  // caller should pass a stable function.
  useEffect(() => {
    if (hasEnded) onDrawn?.(svg)
  }, [hasEnded, svg, onDrawn])
  const natural = useMemo(
    () => (isInline ? box : drawing && { width: drawing.image.naturalWidth, height: drawing.image.naturalHeight }),
    [isInline, box, drawing],
  )
  // A schematic 1000 wide and 1600 high fills the width, since 1600 > 1500; one 1400 high follows
  // initialFit.
  const fillsWidth = initialFit === 'width' || (isSchematic && natural !== null && natural.height > 1.5 * natural.width)

  const camera = useCamera({
    svg,
    view,
    viewportKey: isInline ? undefined : viewportKey,
    natural,
    isCurrent,
    fillsWidth,
  })
  const { frame, host, fit, zoom } = camera
  const isDragging = useSvgNavigation({ ...camera, view, commentMode })
  // State and not a ref: the overlay gets the element through its frame, which has to render again
  // once the element is there.
  const [element, setElement] = useState<HTMLElement | null>(null)
  /** What lies over the drawing may ask for a region, as its owner does. The last request counts. */
  const [asked, setAsked] = useState<{ region: FocusRegion; instead: string | undefined } | null>(null)
  // The request holds as long as the owner's key is the one it was made under. Asked for under key
  // "a", it gives way as soon as the owner passes "b".
  const region = asked && asked.instead === focusRegion?.key ? asked.region : undefined
  const ownKey = focusRegion?.key
  // Memoized, so that zooming and dragging don't hand the overlay a new frame value at each
  // render.
  const framed = useMemo(
    () => ({ element, bringIntoSight: (region: FocusRegion) => setAsked({ region, instead: ownKey }) }),
    [element, ownKey],
  )
  // It gets no drawing until the current one is there, and none for inline drawings, which have no
  // view box.
  const focus = useFocusRegion({
    camera,
    drawing: isCurrent && viewBox ? { svg, view, box: viewBox } : null,
    region: region ?? focusRegion,
    isEnabled: region !== undefined || focusMotionEnabled,
    onFocused: onRegionFocused,
  })

  // Only keys pressed on the frame itself count, so a plus typed into a field on the overlay stays
  // text, and combinations with Ctrl, Meta or Alt are left to the browser. "=" counts as plus
  // because many keyboards have both on one key.
  const onFrameKeyDown = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || event.ctrlKey || event.metaKey || event.altKey) return
    const isLarger = event.key === '+' || event.key === '='
    if (!isLarger && event.key !== '-') return
    event.preventDefault()
    camera.zoomAt(isLarger ? zoom * ZOOM_STEP : zoom / ZOOM_STEP)
  }
  // The key is stopped here only if the owner says it used it; otherwise it goes on to whatever
  // lies further out. Focus moves a frame later, without scrolling the drawing.
  const onEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !onDrawingEscape?.()) return
    event.preventDefault()
    event.stopPropagation()
    requestAnimationFrame(() => host.current?.focus({ preventScroll: true }))
  }
  const choose = onDrawingClick && {
    role: 'group',
    tabIndex: 0,
    'aria-label': HOST_LABEL,
    onClick: (event: MouseEvent<HTMLElement>) => {
      // Clicks on controls in the overlay bubble up to here and must not place a point.
      if (!isCurrent || !box || (event.target as Element).closest(CONTROLS_ON_DRAWING)) return
      // The rectangle of the host already contains zoom and scroll, so neither is corrected for.
      const point = clientPointToSvg(box, event.currentTarget.getBoundingClientRect(), event.clientX, event.clientY)
      if (point) onDrawingClick(point, event)
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      // Enter and Space on a control inside the overlay belong to that control. On the host itself
      // the default is prevented even before the drawing is current, or Space would scroll.
      if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
      event.preventDefault()
      if (!isCurrent || !box || !frame.current) return
      // The point comes from the whole drawing and the part of it in the frame, so a keyboard user
      // pans first and then presses Enter.
      const [drawn, seen] = [event.currentTarget.getBoundingClientRect(), frame.current.getBoundingClientRect()]
      const point = visibleSvgCenter(box, drawn, seen)
      if (point) onDrawingClick(point)
    },
  }

  const overlayRef = useRef<HTMLDivElement>(null)
  // An inline drawing shows its overlay before it is measured; an overlay given as a function then
  // gets a null box.
  const isOverlaid = isInline || isCurrent
  useKeptFocus(overlayRef, !isOverlaid)
  const overlaid = useMemo(() => (typeof overlay === 'function' ? overlay(box) : overlay), [overlay, box])
  // A fit of 800 × 600 at zoom 1.25 makes the host 1000 × 750. Without a fit there is no size, and
  // an image drawing stays hidden.
  const size = fit && { width: fit.width * zoom, height: fit.height * zoom }
  const fitName = isCircuit ? 'Fit circuit' : fitLabel
  // The focus is dismissed before the camera moves, here and in "Fit width".
  const showAll = () => {
    focus.dismiss()
    camera.showFromStart(1)
  }
  const ways: Tool[] = [
    {
      label: 'Fit width',
      icon: 'fitWidth',
      hint: 'Fill the available width; scroll to see the rest',
      onClick: () => {
        focus.dismiss()
        camera.fillWidth()
      },
    },
  ]
  if (focus.canGoBack) {
    ways.push({
      label: 'Return to previous view',
      icon: 'undo',
      hint: 'Restore zoom and position from before focusing a component',
      onClick: focus.goBack,
    })
  }
  const name = isSchematic ? 'Schematic drawing' : 'Board preview'
  return (
    <div
      ref={setElement}
      className="zq-svg-viewer"
      onPointerDownCapture={focus.takeCamera}
      onWheelCapture={focus.takeCamera}
      onKeyDownCapture={(event) => takesCamera(event.key) && focus.takeCamera()}
      onKeyDown={onEscape}
    >
      <div className="zq-canvas-foot">
        <ZoomTools
          label="Drawing tools"
          zoom={Math.round(zoom * 100)}
          zoomHint={`Zoom relative to the fitted drawing. ${fitName} resets to 100%.`}
          onZoom={(direction) => camera.zoomAt(direction > 0 ? zoom * ZOOM_STEP : zoom / ZOOM_STEP)}
          keys={['+', '-']}
          fit={{ label: fitName, hint: 'Show the whole drawing', onClick: showAll }}
          more={ways}
        />
        {toolbar && <div className="zq-float zq-toolbar min-w-0">{toolbar}</div>}
      </div>
      <div
        ref={frame}
        role="group"
        aria-label={pane ? `${pane.label}. ${FRAME_LABEL}` : FRAME_LABEL}
        tabIndex={0}
        className="zq-svg-viewport"
        data-comment-mode={commentMode || undefined}
        data-dragging={isDragging || undefined}
        onKeyDown={onFrameKeyDown}
      >
        <div className={cn('zq-svg-stage', focus.isStaged && 'zq-svg-focus-stage')}>
          <div
            ref={host}
            {...choose}
            className={cn('zq-svg-host', (isSchematic || onPaper) && 'zq-schematic-paper')}
            style={size ?? undefined}
            hidden={!isInline && !size}
            aria-busy={!isCurrent && !hasFailed}
          >
            {isInline && <InlineDrawing svg={svg} onMeasure={onMeasure} />}
            {drawing &&
              size &&
              (fade ? (
                <FadedDrawings name={name} drawing={drawing} fade={fade} {...size} />
              ) : (
                <SvgCanvas name={name} svg={drawing.svg} image={drawing.image} {...size} />
              ))}
            {(isInline || (drawing && !hasFailed)) && (
              // What lies over the drawing outlives its next version, and shows again once that is there.
              <div ref={overlayRef} className={isOverlaid ? 'contents' : 'invisible contents'}>
                <DrawingFrame value={framed}>{overlaid}</DrawingFrame>
              </div>
            )}
          </div>
        </div>
        {hasFailed ? (
          <p role="alert" className="zq-svg-status">
            <span className="zq-float px-4 py-2">Could not display this SVG preview. Try rendering it again.</span>
          </p>
        ) : (
          !natural && (
            <div className="zq-svg-status">
              <i role="status" aria-label="Loading board preview" className="zq-spin zq-late size-5" />
            </div>
          )
        )}
      </div>
    </div>
  )
}
