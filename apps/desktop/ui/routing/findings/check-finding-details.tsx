import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import type { CheckFindingItem as Item } from '../../../data/inspections/check-reports.ts'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { placeText } from './finding-words.ts'

/** One of the things that a finding is about. `children` are its actions. */
export const CheckFindingItem = ({
  index,
  description,
  pos,
  children,
}: Item & { index: number; children?: ReactNode }) => (
  <section aria-label={`Affected item ${index + 1}`} className="mt-3 border-t border-line pt-3">
    <p className="zq-hint">Item {index + 1}</p>
    <p className="wrap-anywhere">{description}</p>
    <p className="zq-ref mt-0.5 text-muted">{placeText(pos)}</p>
    <div className="mt-2 flex flex-wrap gap-1.5 empty:hidden">{children}</div>
  </section>
)

/** Stands beside the findings. What is higher than the window scrolls within it. */
export function CheckFindingDetails({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  const panelRef = useRef<HTMLElement>(null)
  const maxHeight = useRoomBelow(panelRef)
  return (
    <aside
      ref={panelRef}
      aria-label="Finding details"
      tabIndex={-1} // a press anywhere in it brings the keys here
      data-side-panel={maxHeight === LEAST_HEIGHT || undefined} // too low for the assistant's button below it
      className="zq-panel zq-card flex-none self-start select-text"
      style={{ maxHeight }}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.defaultPrevented) return
        event.preventDefault()
        event.stopPropagation()
        onClose()
      }}
    >
      <header className="zq-head">
        <h2>Finding details</h2>
        <IconButton title="Close finding details" size="sm" onClick={onClose}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </header>
      <div className="zq-body">{children}</div>
    </aside>
  )
}

const LEAST_HEIGHT = 160
/** What lies below the page: the assistant's button, the frame of a dialog. */
const BELOW = 96

function useRoomBelow(panelRef: RefObject<HTMLElement | null>): number | undefined {
  const [room, setRoom] = useState<number>()
  useLayoutEffect(() => {
    const panel = panelRef.current
    if (!panel?.parentElement) return undefined
    const measure = () => setRoom(Math.max(LEAST_HEIGHT, innerHeight - panel.getBoundingClientRect().top - BELOW))
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(panel.parentElement)
    addEventListener('resize', measure)
    document.addEventListener('scroll', measure, { capture: true, passive: true })
    return () => {
      sizes.disconnect()
      removeEventListener('resize', measure)
      document.removeEventListener('scroll', measure, { capture: true })
    }
  }, [panelRef])
  return room
}
