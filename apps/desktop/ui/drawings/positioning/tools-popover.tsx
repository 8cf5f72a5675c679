import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { IconButton } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { keepPlaced } from '../../kit/popups/popup.ts'
import { usePopup } from '../../kit/popups/use-popup.ts'
import { popoverPlace, type PopoverSurroundings } from './popover-place.ts'

interface Props extends Pick<PopoverSurroundings, 'mode' | 'openAbove'> {
  /** The button that has opened it. */
  openerRef: RefObject<HTMLElement | null>
  /** The place on the drawing that stays in sight, in percent of it. */
  marker: { left: number; top: number } | null
  /** A press there doesn't close it. */
  isOwn: (target: Node) => boolean
  title: string
  /** What it is about: with another, the focus comes here. */
  subject: string
  busy: boolean
  /** Whether there are buttons that go as soon as they have been pressed. */
  hasProposal: boolean
  visible: boolean
  onClose: (reason: 'escape' | 'press' | 'button') => void
  footer?: ReactNode
  children: ReactNode
}

const MARKER_SIZE = 28

/** What the tools for a place of the board show, beside the drawing if there is room. */
export function ToolsPopover(props: Props) {
  const { mode, openAbove, marker, openerRef, isOwn, title, subject, busy, visible, onClose } = props
  const panelRef = useRef<HTMLDivElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  usePopup({
    popupRef: panelRef,
    openerRef,
    isOpen: visible,
    isMenu: false,
    isOwn,
    onClose: (reason) => onClose(reason === 'escape' ? 'escape' : 'press'),
  })
  useEffect(() => {
    if (!visible) return undefined
    const frame = requestAnimationFrame(() => {
      // Whoever is moving the part already keeps the keys.
      if (!document.activeElement?.matches('[data-part-target]')) panelRef.current?.focus({ preventScroll: true })
    })
    return () => cancelAnimationFrame(frame)
  }, [visible, subject])
  // The button that was pressed is off or has gone, and the focus with it.
  useEffect(
    () => (visible && !busy ? focusIfLost(() => panelRef.current) : undefined),
    [visible, busy, props.hasProposal],
  )

  const { left, top } = marker ?? {}
  useLayoutEffect(() => {
    const [panel, content, control] = [panelRef.current, contentRef.current, openerRef.current]
    if (!panel || !content || !control) return undefined
    const host = control.closest('.zq-svg-host')
    const boxOf = (element: Element | null) => element?.getBoundingClientRect() ?? null
    const markerIn = (drawn: DOMRect | null) => {
      if (!drawn || left === undefined || top === undefined) return null
      const [x, y] = [drawn.left + (left / 100) * drawn.width, drawn.top + (top / 100) * drawn.height]
      return new DOMRect(x - MARKER_SIZE / 2, y - MARKER_SIZE / 2, MARKER_SIZE, MARKER_SIZE)
    }
    const place = () => {
      const found = popoverPlace({
        mode,
        openAbove,
        viewport: { width: innerWidth, height: innerHeight },
        canvas: boxOf(control.closest('.zq-canvas-main')),
        drawing: boxOf(host),
        marker: markerIn(boxOf(host)),
        control: control.getBoundingClientRect(),
        contentHeight: panel.scrollHeight - content.parentElement!.clientHeight + content.parentElement!.scrollHeight,
      })
      for (const [name, value] of Object.entries(found)) panel.style[name as keyof typeof found] = `${value}px`
    }
    return keepPlaced(place, [panel, content, ...(host ? [host] : [])])
  }, [mode, openAbove, openerRef, left, top])

  return createPortal(
    <div
      ref={panelRef}
      role="dialog"
      aria-label={mode === 'parts' ? 'Component position' : 'Board size'}
      aria-busy={busy || undefined}
      tabIndex={-1}
      hidden={!visible}
      data-canvas-tools
      className="zq-panel zq-float fixed z-(--zq-z-menu) cursor-auto outline-none in-[:root:has([data-part-target]:active)]:opacity-50 [&[hidden]]:hidden"
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
        event.preventDefault() // elsewhere it sends the message to the agent
        event.stopPropagation()
      }}
    >
      <div className="zq-head">
        <h2 className="truncate">{title}</h2>
        <IconButton title="Close board tools" size="sm" disabled={busy} onClick={() => onClose('button')}>
          <Icon name="close" width={16} height={16} aria-hidden />
        </IconButton>
      </div>
      <div className="zq-body">
        <div ref={contentRef} className="flex flex-col gap-3 select-text">
          {props.children}
        </div>
      </div>
      {props.footer && <footer className="select-text">{props.footer}</footer>}
    </div>,
    document.body,
  )
}
