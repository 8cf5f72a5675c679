import { type KeyboardEvent, type PointerEvent, type RefObject, useEffect, useImperativeHandle, useRef } from 'react'
import { createPortal } from 'react-dom'
import { clientPointToSvg, type DrawingBox, type Point, svgPointToPercent } from '../viewer/svg-geometry.ts'
import { nudgeNativePoint, snapNativePoint } from './native-point.ts'
import '../viewer/marks.css'

export interface TargetHandle {
  /** Takes back a drag that is going on, and tells whether there was one. */
  cancelDrag: () => boolean
  element: HTMLElement | null
}

interface Props {
  ref: RefObject<TargetHandle | null>
  /** The drawing's own element, in which the target stands. */
  host: HTMLElement
  box: DrawingBox
  point: Point
  reference: string
  /** Whether the part isn't there yet. */
  changed: boolean
  onMove: (point: Point) => void
  /** Is told where it was let go. */
  onDrop: (point: Point) => void
  /** Is told whether the user works with it, by pointer or keys. */
  onHold: (isHeld: boolean) => void
}

interface Drag {
  pointerId: number
  x: number
  y: number
  start: Point
  hasMoved: boolean
}

const DRAG_THRESHOLD = 3
const DIRECTIONS = { ArrowLeft: 'left', ArrowRight: 'right', ArrowUp: 'up', ArrowDown: 'down' } as const

/** Where a part is to go, to be dragged there over the drawing. */
export function NativePartTarget({ ref, host, box, point, reference, changed, onMove, onDrop, onHold }: Props) {
  const buttonRef = useRef<HTMLButtonElement>(null)
  const drag = useRef<Drag | null>(null)
  const cancelDrag = () => {
    const { current } = drag
    drag.current = null
    if (current) onMove(current.start)
    return current !== null
  }
  useImperativeHandle(ref, () => ({ cancelDrag, element: buttonRef.current }))
  useEffect(() => {
    const onBlur = () => ref.current?.cancelDrag()
    addEventListener('blur', onBlur)
    return () => removeEventListener('blur', onBlur)
  }, [ref])

  const place = svgPointToPercent(box, point)
  if (!place) return null

  const moveTo = ({ clientX, clientY, shiftKey }: PointerEvent) => {
    const pointed = clientPointToSvg(box, host.getBoundingClientRect(), clientX, clientY)
    if (!pointed) return point
    const { x, y } = snapNativePoint(pointed, shiftKey)
    const moved = {
      x: Math.min(Math.max(x, box.x), box.x + box.width),
      y: Math.min(Math.max(y, box.y), box.y + box.height),
    }
    onMove(moved)
    return moved
  }
  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (drag.current?.pointerId === event.pointerId) cancelDrag()
    if (drag.current || event.button !== 0 || !event.isPrimary) return
    event.preventDefault()
    event.currentTarget.focus({ preventScroll: true })
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { pointerId: event.pointerId, x: event.clientX, y: event.clientY, start: point, hasMoved: false }
  }
  const onPointerMove = (event: PointerEvent) => {
    const { current } = drag
    if (!current || event.pointerId !== current.pointerId) return
    current.hasMoved ||= Math.hypot(event.clientX - current.x, event.clientY - current.y) >= DRAG_THRESHOLD
    if (current.hasMoved) moveTo(event)
  }
  const onPointerUp = (event: PointerEvent) => {
    if (event.pointerId !== drag.current?.pointerId) return
    if (drag.current.hasMoved) onDrop(moveTo(event))
    drag.current = null
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const direction = DIRECTIONS[event.key as keyof typeof DIRECTIONS]
    if (!direction || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault() // else the drawing scrolls
    event.stopPropagation()
    onMove(nudgeNativePoint(point, direction, event.shiftKey))
  }
  return createPortal(
    <div data-canvas-tools className="absolute z-1" style={{ left: `${place.left}%`, top: `${place.top}%` }}>
      <i aria-hidden className="zq-target not-italic [--mark:var(--zq-selection)]">
        <b className="text-(--zq-selection-fg)">
          {reference} · {changed ? 'preview' : 'drag target'}
        </b>
      </i>
      <button
        ref={buttonRef}
        type="button"
        data-part-target
        aria-label={`Drag ${reference} position target. Arrow keys move 0.1 mm; Shift moves 0.01 mm. Apply position to save.`}
        className="absolute size-9 -translate-1/2 cursor-move touch-none rounded-full"
        onFocus={() => onHold(true)}
        onBlur={() => onHold(false)}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onPointerUp={onPointerUp}
        onPointerCancel={cancelDrag}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={onKeyDown}
      />
    </div>,
    host,
  )
}
