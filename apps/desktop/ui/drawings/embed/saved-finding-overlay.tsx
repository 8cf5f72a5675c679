import { type ReactNode, type RefObject, use, useEffect, useEffectEvent, useRef } from 'react'
import { createPortal } from 'react-dom'
import { IconButton } from '../../kit/button.tsx'
import { livenessOf } from '../../kit/feedback/spoken.tsx'
import { Icon } from '../../kit/icon.tsx'
import { usePartSelection } from '../selection/part-selection.ts'
import { DrawingFrame } from '../viewer/drawing-frame.ts'
import '../viewer/marks.css'

interface Props {
  description: string
  detail: string
  /** On the board, in millimetres. */
  point: { x: number; y: number }
  /** On the drawing, in percent; null hides the marker. */
  position: { left: number; top: number } | null
  /** Whether the finding lies beside the drawing. */
  outside: boolean
  /** Another key is another finding, whose card may take the focus again. */
  focusKey: unknown
  canFocus: () => boolean
  /** Whether it has to stay for now. */
  busy?: boolean
  onDismiss: () => void
  /** Further buttons. */
  children: ReactNode
}

/** How much of the board shows around a finding, in millimetres to each side: the end of a track is as thin as a hair. */
const ROOM = 5

/** Where a check has found something, and what, until a part is selected. The card stays in the frame's corner while the drawing moves to the place. */
export function SavedFindingOverlay({ description, detail, point, position, outside, ...rest }: Props) {
  const cardRef = useRef<HTMLElement>(null)
  const frame = use(DrawingFrame)
  const host = useRef<HTMLDivElement>(null)
  useBroughtIntoSight(position && point, rest.focusKey)
  const onSelection = useEffectEvent(() => {
    if (!rest.busy) rest.onDismiss()
  })
  useEffect(
    () =>
      usePartSelection.subscribe(
        ({ selection }, before) => selection && selection !== before.selection && onSelection(),
      ),
    [],
  )
  useFocusOnceShown(cardRef, rest.focusKey, rest.canFocus)
  /** The card goes with its button: the focus moves to the drawing around it. */
  const dismiss = () => {
    const drawing = host.current?.closest<HTMLElement>('.zq-svg-host')
    rest.onDismiss()
    requestAnimationFrame(() => drawing?.focus({ preventScroll: true }))
  }
  const card = (
    <section
      ref={cardRef}
      aria-label="Selected saved PCB finding"
      tabIndex={-1}
      data-canvas-tools
      className="zq-float pointer-events-auto absolute top-0 left-3.5 w-80 max-w-[calc(100%-28px)] cursor-auto p-3.5 select-text"
    >
      {/* Read aloud, as the focus is elsewhere where the checks lay over the drawing. */}
      <div role="status" aria-live={livenessOf(detail)}>
        <b className="block pr-7">{description}</b>
        <p className="zq-hint mt-1">{detail}</p>
      </div>
      {outside && <p className="zq-hint mt-1">This reported position lies outside the displayed drawing.</p>}
      <div className="mt-2.5 flex flex-wrap gap-1.5">{rest.children}</div>
      <span className="absolute top-1.5 right-1.5">
        <IconButton title="Dismiss finding" size="sm" disabled={rest.busy} onClick={dismiss}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </span>
    </section>
  )
  return (
    <div ref={host} data-canvas-tools className="pointer-events-none absolute inset-0">
      {position && (
        <i
          role="img"
          aria-label={`Saved PCB finding at ${point.x}, ${point.y} mm`}
          className="zq-finding"
          style={{ left: `${position.left}%`, top: `${position.top}%` }}
        />
      )}
      {frame?.element ? createPortal(card, frame.element) : card}
    </div>
  )
}

/** Once for each finding, as soon as its place is certain. */
function useBroughtIntoSight(point: { x: number; y: number } | null, focusKey: unknown): void {
  const frame = use(DrawingFrame)
  const seen = useRef<unknown>(null)
  useEffect(() => {
    if (!frame || !point || seen.current === focusKey) return
    seen.current = focusKey
    const region = { x: point.x - ROOM, y: point.y - ROOM, width: 2 * ROOM, height: 2 * ROOM }
    frame.bringIntoSight({ ...region, key: `finding ${performance.now()}`, animate: true })
  }, [frame, point, focusKey])
}

/** Gives the card the focus as soon as it shows, unless the user is somewhere else on the page. */
function useFocusOnceShown(cardRef: RefObject<HTMLElement | null>, focusKey: unknown, canFocus: () => boolean) {
  const mayFocus = useEffectEvent(canFocus)
  useEffect(() => {
    const card = cardRef.current
    if (!card) return undefined
    const look = () => {
      if (card.getClientRects().length === 0) return
      stop()
      const { activeElement, body } = document
      if (mayFocus() && (!activeElement || activeElement === body)) card.focus({ preventScroll: true })
    }
    const sizes = new ResizeObserver(look)
    const frame = requestAnimationFrame(look)
    const stop = () => {
      cancelAnimationFrame(frame)
      sizes.disconnect()
    }
    sizes.observe(card)
    return stop
  }, [cardRef, focusKey])
}
