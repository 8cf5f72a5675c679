import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { cn } from '../cn.ts'
import { enabledButtons } from '../focus/focus.ts'
import { anchoredMenuPlace, type AnchoredMenuLimits, keepPlaced } from './popup.ts'
import { usePopup } from './use-popup.ts'

interface Props extends AnchoredMenuLimits {
  /** The button that opened the menu. It gets the focus back. */
  anchorRef: RefObject<HTMLElement | null>
  label: string
  busy?: boolean
  /** Whether it goes when another window gets the focus. */
  closesOnBlur?: boolean
  /** The menu never closes itself: its owner takes it away. */
  onClose: () => void
  /** Gives the width. */
  className?: string
  children: ReactNode
}

/** A menu of choices beside its button, over everything else. The row that is checked or current has the focus first. */
export function AnchoredMenu({ anchorRef, label, busy, closesOnBlur, onClose, className, children, ...limits }: Props) {
  const { reserve, maxHeight, align } = limits
  const menuRef = useRef<HTMLDivElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  usePopup({ popupRef: menuRef, openerRef: anchorRef, closesOn: closesOnBlur ? ['blur'] : [], onClose })

  useLayoutEffect(() => {
    const [anchor, menu, content] = [anchorRef.current, menuRef.current, contentRef.current]
    if (!anchor || !menu || !content) return undefined
    const place = () => {
      const frame = menu.offsetHeight - menu.clientHeight
      const size = { width: menu.offsetWidth, height: menu.scrollHeight + frame }
      const viewport = { width: innerWidth, height: innerHeight }
      const found = anchoredMenuPlace(anchor.getBoundingClientRect(), size, viewport, { reserve, maxHeight, align })
      menu.style.left = `${found.left}px`
      menu.style.top = `${found.top}px`
      menu.style.maxHeight = `${found.maxHeight}px`
    }
    return keepPlaced(place, [content])
  }, [anchorRef, reserve, maxHeight, align])

  useLayoutEffect(() => {
    const menu = menuRef.current
    if (!menu) return
    const chosen = menu.querySelector<HTMLElement>(':is([aria-checked="true"], [aria-current]):enabled')
    const first = chosen ?? enabledButtons(menu)[0]
    first?.focus()
  }, [])

  return createPortal(
    <div
      ref={menuRef}
      role="menu"
      tabIndex={-1} // a press between its rows leaves the focus in it
      aria-label={label}
      aria-busy={busy || undefined}
      className={cn('zq-menu zq-elevated', className)}
    >
      <div ref={contentRef}>{children}</div>
    </div>,
    document.body,
  )
}
