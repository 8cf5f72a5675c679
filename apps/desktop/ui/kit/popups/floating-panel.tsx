import { type ReactNode, useId, useRef } from 'react'
import { IconButton } from '../button.tsx'
import { cn } from '../cn.ts'
import { Icon } from '../icon.tsx'
import { useDraggedPlace } from './use-dragged-place.ts'
import { useFocusArrival } from '../focus/use-focus-arrival.ts'
import { useFocusReturn } from '../focus/use-focus-return.ts'

interface Props {
  title: string
  /** Its name where the title alone says too little. */
  label?: string
  /** For what stands beside the work rather than being a part of it. */
  as?: 'section' | 'aside'
  /** Small buttons beside the title. */
  tools?: ReactNode
  /** Without it, the panel is always there. */
  onClose?: () => void
  closeLabel?: string
  /** Under which name its place is remembered. With one, the panel can be dragged by its head. */
  placeKey?: string
  footer?: ReactNode
  /** Gives the place where it begins, and its width. */
  className?: string
  children: ReactNode
}

/** A panel over a canvas. It stays inside the element in which it is placed. */
export function FloatingPanel(props: Props) {
  const {
    title,
    label,
    as: Box = 'section',
    tools,
    onClose,
    closeLabel = 'Close',
    placeKey,
    footer,
    className,
    children,
  } = props
  const panelRef = useRef<HTMLElement>(null)
  const titleId = useId()
  const startDrag = useDraggedPlace(panelRef, placeKey)
  useFocusReturn(panelRef)
  useFocusArrival(panelRef)
  return (
    <Box
      ref={panelRef}
      aria-label={label}
      aria-labelledby={label ? undefined : titleId}
      tabIndex={-1} // a press anywhere in it brings the keys here
      className={cn('zq-panel zq-float absolute', className)}
      onKeyDown={(event) => {
        const isOwn = event.currentTarget.contains(event.target as Node) // not of a dialog that something in it has opened
        if (event.key !== 'Escape' || event.defaultPrevented || !isOwn || !onClose) return
        event.preventDefault()
        event.stopPropagation()
        onClose()
      }}
    >
      <header className="zq-head" data-drag={placeKey !== undefined || undefined} onPointerDown={startDrag}>
        <h2 id={titleId}>{title}</h2>
        {tools}
        {onClose && (
          <IconButton title={closeLabel} size="sm" onClick={onClose}>
            <Icon name="close" width={16} height={16} aria-hidden />
          </IconButton>
        )}
      </header>
      <div className="zq-body">{children}</div>
      {footer && <footer>{footer}</footer>}
    </Box>
  )
}
