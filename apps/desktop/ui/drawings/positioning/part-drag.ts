/*
 * Turns pointer and key input on a part into proposed positions, which go out through moveTo. A
 * press keeps the pointer and its client point in a ref, and the part's position as dragStart in
 * the shared edit state. Each later move adds the pointer's travel to that start, so both must be
 * there. Escape or an interruption clears dragStart alone, and further moves of the held pointer
 * then do nothing.
 */
import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useRef } from 'react'
import { listenToInterruption } from '../../kit/fingers.ts'
import { clientPointToSvg, type DrawingBox, type Point } from '../viewer/svg-geometry.ts'
import { nudgeNativePoint, snapNativePoint } from './native-point.ts'
import type { PartEditing } from './part-editing.ts'

interface Options {
  editing: PartEditing
  /** The box of the whole drawing. */
  box: DrawingBox
  canMove: boolean
  moveTo: (point: Point) => void
}

/**
 * In client pixels, as a straight distance: a shake by (2, 2) is about 2.83 and still a click,
 * while (3, 0) begins a drag.
 */
const DRAG_THRESHOLD = 3
const DIRECTIONS = { ArrowLeft: 'left', ArrowRight: 'right', ArrowUp: 'up', ArrowDown: 'down' } as const

/** Moves a part by pointer and keys. The part keeps to the grid, and to where it was taken hold of. */
export function usePartDrag({ editing, box, canMove, moveTo }: Options) {
  const { edit, position, move } = editing
  const drag = useRef<{ pointerId: number; x: number; y: number; hasMoved: boolean } | null>(null)
  const hasDragged = useRef(false)
  useEffect(() => listenToInterruption(() => void edit.takeBackDrag()), [edit])

  // Adds the travel since the press to the start, so the part doesn't jump under the pointer: from
  // x 10.02 a travel of 1.5 mm gives 11.52, which snaps to 11.5, or stays 11.52 with Shift. The
  // box limits the point after snapping, so at an edge it may lie off the grid.
  const follow = ({ clientX, clientY, currentTarget, shiftKey }: PointerEvent<HTMLElement>): Point | null => {
    const start = edit.view.getState().dragStart
    if (!drag.current?.hasMoved || !start) return null // Escape has ended it
    const host = currentTarget.closest('.zq-svg-host')!.getBoundingClientRect()
    const pressed = clientPointToSvg(box, host, drag.current.x, drag.current.y)
    const pointed = clientPointToSvg(box, host, clientX, clientY)
    if (!pressed || !pointed) return null
    const { x, y } = snapNativePoint(
      { x: start.x + pointed.x - pressed.x, y: start.y + pointed.y - pressed.y },
      shiftKey,
    )
    const to = {
      x: Math.min(Math.max(x, box.x), box.x + box.width),
      y: Math.min(Math.max(y, box.y), box.y + box.height),
    }
    moveTo(to)
    return to
  }
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      const { pointerId, clientX: x, clientY: y } = event
      // The ref is emptied on release, so a press by the same pointer while it is filled means
      // that no release came: what is left of that drag goes back first.
      if (drag.current?.pointerId === pointerId) edit.takeBackDrag()
      hasDragged.current = false
      if (!canMove || !position || event.button !== 0 || !event.isPrimary) return
      event.preventDefault()
      event.currentTarget.focus({ preventScroll: true })
      // Moves and the release then still come to this element when the pointer has left the part.
      event.currentTarget.setPointerCapture(pointerId)
      drag.current = { pointerId, x, y, hasMoved: false }
      edit.startDrag(position)
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      const { current } = drag
      if (event.pointerId !== current?.pointerId) return
      // Once true it stays true, so a part can also be dragged back to within the threshold of its
      // start.
      current.hasMoved ||= Math.hypot(event.clientX - current.x, event.clientY - current.y) >= DRAG_THRESHOLD
      follow(event)
    },
    onPointerUp: (event: PointerEvent<HTMLElement>) => {
      if (event.pointerId !== drag.current?.pointerId) return
      // Kept beyond the drag because the click comes after the release, when the ref is already
      // empty.
      hasDragged.current = drag.current.hasMoved
      // The argument is worked out first: follow needs the dragStart that endDrag clears. Null
      // leaves the last droppedAt as it was.
      edit.endDrag(follow(event))
      drag.current = null
    },
    onPointerCancel: () => void edit.takeBackDrag(),
    onClick: (event: MouseEvent) => {
      // Otherwise it is for the drawing: another part may lie within this one.
      if (hasDragged.current || move) event.stopPropagation()
    },
    onKeyDown: (event: KeyboardEvent) => {
      const { key } = event
      const direction = DIRECTIONS[key as keyof typeof DIRECTIONS]
      if (event.ctrlKey || event.metaKey || event.altKey) return
      if (!direction && key !== 'Enter' && !(key === 'Escape' && move)) return
      event.preventDefault() // else the drawing scrolls, or takes the key as a click
      event.stopPropagation()
      if (key === 'Enter') editing.apply()
      else if (key === 'Escape') {
        // The first Escape during a drag only returns the part to where it was taken hold of; the
        // next one drops the whole proposal.
        if (!edit.takeBackDrag()) edit.discard()
      } else if (canMove && position) moveTo(nudgeNativePoint(position, direction, event.shiftKey))
    },
  }
}
