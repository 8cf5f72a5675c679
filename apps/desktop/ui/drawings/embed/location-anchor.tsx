import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { Button, IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { Icon } from '../../kit/icon.tsx'
import { keepPlaced } from '../../kit/popups/popup.ts'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import type { AnchorPlace } from '../tab/anchor-place.ts'
import '../viewer/marks.css'

interface Props {
  place: AnchorPlace
  /** What the place is called, as in "12.5, 30.0 mm". */
  name: string
  label?: string
  closeLabel?: string
  hidden?: boolean
  /** While something is being changed there, the place stays. */
  busy?: boolean
  onAsk?: () => void
  onClose: () => void
  /** Further tools for the place. */
  children?: ReactNode
}

/** From a place to its tools, in pixels. */
const GAP = 20
const ALIGN = { start: 'left-0', center: 'left-0 -translate-x-1/2', end: 'right-0' }

/** The place that the user has chosen on a drawing, with what can be done there. */
export function LocationAnchor(props: Props) {
  const { place, name, hidden = false, busy = false, onAsk, onClose, children } = props
  const { label = 'Selected drawing location', closeLabel = 'Deselect location' } = props
  const barRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(barRef)
  useClearPlace(barRef, place)
  // Whoever comes from another view has lost the focus with it.
  useEffect(() => (hidden ? undefined : focusIfLost(() => barRef.current?.querySelector('button'))), [hidden])
  return (
    <div
      data-canvas-tools
      hidden={hidden}
      className="absolute z-1 size-0 cursor-auto"
      style={{ left: `${place.left}%`, top: `${place.top}%` }}
    >
      <i className="zq-target" />
      <div
        ref={barRef}
        role="toolbar"
        aria-label={label}
        data-place-tools
        className={cn(
          'zq-float zq-toolbar absolute w-max flex-wrap',
          ALIGN[place.align],
          place.opensAbove ? 'bottom-5' : 'top-5',
        )}
        onKeyDown={onKeyDown}
      >
        <span className="px-2 text-sm text-muted tabular-nums">{name}</span>
        <hr />
        {onAsk && (
          <Button variant="ghost" size="sm" onClick={onAsk}>
            <Icon name="sparkles" width={16} height={16} aria-hidden />
            Ask about this
          </Button>
        )}
        {children}
        <IconButton title={closeLabel} size="sm" disabled={busy} onClick={onClose}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </div>
    </div>
  )
}

/**
 * Moves the tools away from the part that they are about, and sideways as far as they would leave the frame of the drawing, as
 * long as their place is in it. In a narrow frame they take several rows.
 */
function useClearPlace(barRef: RefObject<HTMLElement | null>, { left: x, opensAbove }: AnchorPlace): void {
  useLayoutEffect(() => {
    const bar = barRef.current
    const anchor = bar?.parentElement
    const frame = bar?.closest('.zq-svg-viewport')
    const drawing = bar?.closest('.zq-svg-host')
    if (!bar || !anchor || !frame || !drawing) return undefined
    /** How far the part's outline reaches from the place, on the side of the tools. */
    const reachOfPart = ({ x, y }: DOMRect) => {
      const outlines = [...drawing.querySelectorAll('.zq-selection')].map((part) => part.getBoundingClientRect())
      const part = outlines.find(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom)
      return part ? (opensAbove ? y - part.top : part.bottom - y) : 0
    }
    let shift = 0
    const arrange = () => {
      const { left, right, width, top, bottom } = frame.getBoundingClientRect()
      bar.style.maxWidth = `${width}px`
      const tools = bar.getBoundingClientRect()
      const place = anchor.getBoundingClientRect()
      const at = place.left
      const [toLeft, toRight] = [left - tools.left + shift, right - tools.right + shift]
      const isSeen = at >= left && at <= right
      shift = isSeen ? Math.min(Math.max(0, toLeft), Math.max(toLeft, toRight)) : 0
      // Of a part that fills the frame they take a corner.
      const room = (opensAbove ? place.top - top : bottom - place.top) - tools.height - GAP
      const away = Math.max(0, Math.min(reachOfPart(place), room))
      bar.style.transform = `translate(${shift}px, ${opensAbove ? -away : away}px)`
    }
    return keepPlaced(arrange, [frame, bar, drawing])
  }, [barRef, x, opensAbove])
}
