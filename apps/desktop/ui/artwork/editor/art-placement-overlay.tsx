/*
 * Lays an SVG over the board, in the board's millimetres, with an outline, a knob and four corners
 * to move, turn and resize the artwork. A press records the grip, the placement and the pointer's
 * position in a ref. Each move is calculated from that fixed start and queued, so that one change
 * per frame goes out, and the release sends what is left. Escape or an interruption sends the
 * start again, while arrow keys bypass the queue. A measured scale keeps the handles equally large
 * on the screen.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { Spoken } from '../../kit/feedback/spoken.tsx'
import { listenToInterruption } from '../../kit/fingers.ts'
import type { ImageCrop } from '@orvenix/model/artwork/options'
import { type ArtPlacement, normalizedDegrees } from '@orvenix/model/artwork/placement'
import { SURROUND_MM } from '@orvenix/model/artwork/preview-layers'
import { CROP_CORNER } from '@orvenix/model/artwork/source-map'
import { draggedPlacement, type Grip, type PlacementDrag } from './placement-drag.ts'

// In pixels of the screen
const STEM = 18
const KNOB_RADIUS = 5
const CORNER = 10
/** Around the middle of a handle, also where nothing of it is drawn: fingers are wider. */
const REACH = 14

/**
 * Signs seen from the middle of the image, with y pointing down: -1, -1 is the top left corner,
 * and the rest follow clockwise.
 */
const CORNERS = [
  { cornerX: -1, cornerY: -1 },
  { cornerX: 1, cornerY: -1 },
  { cornerX: 1, cornerY: 1 },
  { cornerX: -1, cornerY: 1 },
] as const satisfies Grip[]

/**
 * One for each 45°, beginning with the horizontal. Four are enough, since a double arrow looks the
 * same after half a turn.
 */
const CURSORS = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize']

const ARROWS: Record<string, readonly [x: number, y: number]> = {
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
  ArrowDown: [0, 1],
  ArrowUp: [0, -1],
}

interface Props {
  crop: ImageCrop
  value: ArtPlacement
  onChange: (placement: ArtPlacement) => void
  /** Those of the board. */
  widthMm: number
  heightMm: number
  /** Keeps the proportions. */
  lock: boolean
  disabled: boolean
}

/** The outline of the image on the board, by which it is moved, resized and turned. */
export function ArtPlacementOverlay({ crop, value, onChange, widthMm, heightMm, lock, disabled }: Props) {
  const layerRef = useRef<SVGSVGElement>(null)
  const boxRef = useRef<SVGRectElement>(null)
  // Filled from press to release and null otherwise. The pointer's id keeps other fingers from
  // moving or ending the drag.
  const drag = useRef<PlacementDrag & { pointerId: number }>(null)
  const changes = useChangePerFrame(onChange)
  const pixel = useMillimetresPerPixel(layerRef, widthMm, heightMm)
  const isLocked = lock || crop === 'circle'

  const take = (grip: Grip) => (event: PointerEvent<SVGElement>) => {
    const from = pointOn(layerRef.current, event)
    // Requiring the primary pointer keeps a second finger from starting a drag of its own. Without
    // a usable position there is nothing to measure from.
    if (disabled || event.button !== 0 || !event.isPrimary || !from) return
    event.preventDefault() // it would take the focus away again
    event.stopPropagation()
    boxRef.current?.focus({ preventScroll: true }) // arrow keys go on from there, whichever handle was used
    // Moves and the release now reach this handle even after the pointer has left it.
    event.currentTarget.setPointerCapture(event.pointerId)
    // `start` stays fixed while `value` changes with every move. Calculating from it keeps
    // rounding from adding up and lets Escape return to it.
    drag.current = { grip, start: value, from, pointerId: event.pointerId }
  }
  const follow = (event: PointerEvent<SVGElement>) => {
    const to = pointOn(layerRef.current, event)
    // When nothing is dragged the right side is undefined, which equals no id, so mere hovering
    // ends here too.
    if (event.pointerId !== drag.current?.pointerId || !to) return
    changes.push(draggedPlacement(drag.current, to, { lock: isLocked, snap: event.shiftKey }))
  }
  // Release, cancel and lost capture can follow each other for a single drag. The first one clears
  // it, and the others find nothing left to do.
  const letGo = (event: PointerEvent<SVGElement>) => {
    if (event.pointerId !== drag.current?.pointerId) return
    drag.current = null
    changes.flush()
  }
  /** Tells whether there was a drag. */
  const takeBack = (): boolean => {
    if (!drag.current) return false
    // Replaces a move that is still pending, so the flush sends the start placement alone.
    changes.push(drag.current.start)
    changes.flush()
    drag.current = null
    return true
  }
  // Lets the effect subscribe once and still run the takeBack() of the latest render.
  const onInterruption = useEffectEvent(takeBack)
  useEffect(() => listenToInterruption(() => void onInterruption()), [])
  const onKeyDown = (event: KeyboardEvent) => {
    // Escape is consumed only if it ended a drag; otherwise it goes on to whoever else listens.
    if (event.key === 'Escape' && takeBack()) {
      event.preventDefault()
      event.stopPropagation()
    }
    const direction = ARROWS[event.key]
    // Arrows with Ctrl, Meta or Alt are left to other shortcuts; Shift merely enlarges the step.
    if (!direction || disabled || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    event.stopPropagation()
    const step = event.shiftKey ? 1 : 0.1
    const [x, y] = direction
    // The centre is in coordinates of the board, so arrows follow the board's axes even when the
    // image is turned.
    onChange({ ...value, centerXmm: value.centerXmm + x * step, centerYmm: value.centerYmm + y * step })
  }
  const grip = (kind: Grip) => ({
    onPointerDown: take(kind),
    onPointerMove: follow,
    onPointerUp: letGo,
    onPointerCancel: letGo,
    onLostPointerCapture: letGo,
  })

  const { widthMm: width, heightMm: height } = value
  // Above the top edge by the length of the stem. With a height of 20 and 0.1 mm per pixel that is
  // -10 - 1.8 = -11.8.
  const knobY = -height / 2 - STEM * pixel
  // A circle is a rectangle whose corners are rounded by half of each side. For `rounded` a single
  // radius is enough, because SVG uses `rx` for a missing `ry`.
  const radius = {
    circle: { rx: width / 2, ry: height / 2 },
    rounded: { rx: CROP_CORNER * Math.min(width, height) },
    none: {},
  }[crop]
  // The inner group is shifted and turned with the image, so the handles are placed from its
  // middle and need no rotation of their own. The view box reaches beyond the board on each side,
  // but its zero stays at the board's corner.
  return (
    <>
      <svg
        ref={layerRef}
        role="group"
        aria-label="Drag, resize, or rotate artwork"
        viewBox={`${-SURROUND_MM} ${-SURROUND_MM} ${widthMm + 2 * SURROUND_MM} ${heightMm + 2 * SURROUND_MM}`}
        className="zq-artwork-handles"
        data-disabled={disabled || undefined}
      >
        <g transform={`translate(${value.centerXmm} ${value.centerYmm}) rotate(${value.rotationDeg})`}>
          <path d={`M0 ${-height / 2}v${-STEM * pixel}`} />
          <rect
            ref={boxRef}
            role="button"
            tabIndex={disabled ? -1 : 0}
            aria-label="Move artwork; use arrow keys for fine positioning"
            aria-disabled={disabled || undefined}
            {...{ x: -width / 2, y: -height / 2, width, height }}
            {...radius}
            className="zq-artwork-box"
            {...grip('move')}
            onKeyDown={onKeyDown}
          />
          <g className="zq-artwork-knob" {...grip('rotate')}>
            <title>Drag to rotate; Shift snaps to 15°</title>
            <circle className="zq-artwork-reach" cy={knobY} r={REACH * pixel} />
            <circle cy={knobY} r={KNOB_RADIUS * pixel} />
          </g>
          {CORNERS.map((corner) => {
            const [x, y] = [(corner.cornerX * width) / 2, (corner.cornerY * height) / 2]
            return (
              <g
                key={`${corner.cornerX} ${corner.cornerY}`}
                className="zq-artwork-corner"
                style={{ cursor: cursorOf(corner, value.rotationDeg) }}
                {...grip(corner)}
              >
                <title>Drag corner to resize artwork</title>
                <circle className="zq-artwork-reach" cx={x} cy={y} r={REACH * pixel} />
                <rect
                  x={x - (CORNER * pixel) / 2}
                  y={y - (CORNER * pixel) / 2}
                  width={CORNER * pixel}
                  height={CORNER * pixel}
                />
              </g>
            )
          })}
        </g>
      </svg>
      <Spoken>{`Artwork centre at X ${millimetres(value.centerXmm)}, Y ${millimetres(value.centerYmm)}`}</Spoken>
    </>
  )
}

/**
 * Number() drops a needless zero: 40.04 becomes `40.0` and then `40 mm`.
 */
const millimetres = (length: number): string => `${Number(length.toFixed(1))} mm`

/** The arrow that points along the diagonal of the corner, however the image is turned. */
function cursorOf({ cornerX, cornerY }: (typeof CORNERS)[number], rotationDeg: number): string | undefined {
  // Top left and bottom right have the product 1 and start at 45°, the other two at -45°.
  // Unturned, the bottom right corner gives index 1, `nwse-resize`; turned by 45° it gives 90,
  // index 2, `ns-resize`.
  const degrees = normalizedDegrees(rotationDeg + 45 * cornerX * cornerY)
  return CURSORS[Math.round(degrees / 45) % CURSORS.length]
}

/** Where the pointer is on the board. */
function pointOn(layer: SVGSVGElement | null, { clientX, clientY }: PointerEvent) {
  const matrix = layer?.getScreenCTM()
  // A matrix with a determinant of zero has no inverse, as when the layer is drawn without any
  // width. Null makes the callers ignore the event.
  return matrix && matrix.a * matrix.d !== matrix.b * matrix.c
    ? new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse())
    : null
}

/** How many millimetres of the board a pixel of the screen shows. */
function useMillimetresPerPixel(layerRef: { current: SVGSVGElement | null }, widthMm: number, heightMm: number) {
  // Used until a measurement succeeds; the layout effect normally replaces it before anything is
  // painted.
  const [millimetres, setMillimetres] = useState(0.2)
  // Runs again for a board of another size, since a new view box changes the scale without
  // resizing the element.
  useLayoutEffect(() => {
    const layer = layerRef.current
    if (!layer) return undefined
    const measure = () => {
      const matrix = layer.getScreenCTM()
      // The length of one board unit on the screen, which holds under rotation too. Ten pixels per
      // millimetre give 1 / 10 = 0.1; a missing or zero scale keeps the last value.
      const scale = matrix && Math.hypot(matrix.a, matrix.b)
      if (scale) setMillimetres(1 / scale)
    }
    measure()
    // Within another drawing the layer keeps its size in that one's units, however large it is shown.
    let outermost = layer
    while (outermost.ownerSVGElement) outermost = outermost.ownerSVGElement
    const sizes = new ResizeObserver(measure)
    sizes.observe(outermost)
    return () => sizes.disconnect()
  }, [layerRef, widthMm, heightMm])
  return millimetres
}

/** Pointers move more often than the screen is drawn: of all changes within a frame only the last one is passed on. */
function useChangePerFrame<Value>(onChange: (value: Value) => void) {
  const latest = useRef(onChange)
  // Updated after each render, so a frame that was requested earlier still calls the newest
  // callback.
  useLayoutEffect(() => {
    latest.current = onChange
  })
  // Created once, so the pending value and the frame outlast renders and the three functions stay
  // the same.
  const [changes] = useState(() => {
    // Wrapped in an object, so that null means nothing is pending even if the value itself is
    // null.
    let pending: { value: Value } | null = null
    let frame = 0
    const drop = () => {
      cancelAnimationFrame(frame)
      frame = 0
      pending = null
    }
    const flush = () => {
      // Read before drop() clears it. That also cancels the requested frame, so flushing by hand
      // is not followed by a second call.
      const change = pending
      drop()
      if (change) latest.current(change.value)
    }
    const push = (value: Value) => {
      pending = { value }
      // Requests a frame only if none is outstanding. Three pushes in a row lead to one call with
      // the third value.
      frame ||= requestAnimationFrame(flush)
    }
    return { push, flush, drop }
  })
  // On unmount a pending change is discarded, not sent.
  useEffect(() => changes.drop, [changes])
  return changes
}
