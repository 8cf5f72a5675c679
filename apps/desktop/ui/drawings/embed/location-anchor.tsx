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

const ALIGN = { start: 'left-0', center: 'left-0 -translate-x-1/2', end: 'right-0' }

/** The place that the user has chosen on a drawing, with what can be done there. */
export function LocationAnchor(props: Props) {
  const { place, name, hidden = false, busy = false, onAsk, onClose, children } = props
  const { label = 'Selected drawing location', closeLabel = 'Deselect location' } = props
  const barRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(barRef)
  useKeptInFrame(barRef, place)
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
 * Moves the tools sideways as far as they would leave the frame of the drawing, as long as their place is in it. In a narrow
 * frame they take several rows.
 */
function useKeptInFrame(barRef: RefObject<HTMLElement | null>, { left: x }: AnchorPlace): void {
  useLayoutEffect(() => {
    const bar = barRef.current
    const anchor = bar?.parentElement
    const frame = bar?.closest('.zq-svg-viewport')
    if (!bar || !anchor || !frame) return undefined
    let shift = 0
    const place = () => {
      const { left, right, width } = frame.getBoundingClientRect()
      bar.style.maxWidth = `${width}px`
      const tools = bar.getBoundingClientRect()
      const at = anchor.getBoundingClientRect().left
      const [toLeft, toRight] = [left - tools.left + shift, right - tools.right + shift]
      const isSeen = at >= left && at <= right
      shift = isSeen ? Math.min(Math.max(0, toLeft), Math.max(toLeft, toRight)) : 0
      bar.style.transform = `translateX(${shift}px)`
    }
    return keepPlaced(place, [frame, bar])
  }, [barRef, x])
}
