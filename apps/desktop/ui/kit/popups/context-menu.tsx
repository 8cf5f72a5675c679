/*
 * Draws a menu at a point in the window, in a portal on the body, so that no box around its owner
 * clips it. It is placed once it is in the DOM, as its size is needed for that, but before the
 * browser paints.
 */
import { type ComponentProps, type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { menuPlaceAt } from './popup.ts'
import { usePopup } from './use-popup.ts'

interface Props {
  /** Where the menu was asked for, in the window. */
  x: number
  y: number
  /** The menu never closes itself: its owner takes it away. */
  onClose: () => void
  children: ReactNode
}

export function ContextMenu({ x, y, onClose, children }: Props) {
  const menuRef = useRef<HTMLDivElement>(null)
  usePopup({ popupRef: menuRef, closesOn: ['blur', 'resize'], onClose })

  useLayoutEffect(() => {
    const menu = menuRef.current
    if (!menu) return
    const viewport = { width: innerWidth, height: innerHeight }
    const { left, top } = menuPlaceAt(x, y, { width: menu.offsetWidth, height: menu.offsetHeight }, viewport)
    menu.style.left = `${left}px`
    menu.style.top = `${top}px`
    // Comes after the placing, and without scrolling, so that the focus doesn't move what lies
    // behind the menu.
    menu.querySelector('button')?.focus({ preventScroll: true })
  }, [x, y])

  return createPortal(
    <div ref={menuRef} role="menu" tabIndex={-1} className="zq-menu zq-elevated">
      {children}
    </div>,
    document.body,
  )
}

export function MenuItem({ danger, ...rest }: ComponentProps<'button'> & { danger?: boolean }) {
  // `type` and the class follow `rest`, so a caller can't change them; `role` can be replaced.
  return (
    <button
      role="menuitem"
      {...rest}
      type="button"
      className="zq-menu-item"
      data-variant={danger ? 'danger' : undefined}
    />
  )
}
