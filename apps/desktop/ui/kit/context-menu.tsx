/*
 * Shows a menu at a point of the window, drawn into the body. Once drawn, it is measured, placed
 * and given the focus. Listeners on the window then ask the owner to close it, and when it goes,
 * the focus returns to where it was.
 */
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { moveFocusInMenu } from './focus.ts'
import { menuPlaceAt } from './popup.ts'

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
  const openerRef = useRef<Element | null>(null)

  useLayoutEffect(() => {
    const menu = menuRef.current
    if (!menu) return
    // When only the point changes, the focus is already in the menu, and the opener found first
    // has to stay.
    if (!menu.contains(document.activeElement)) openerRef.current = document.activeElement
    const viewport = { width: innerWidth, height: innerHeight }
    const { left, top } = menuPlaceAt(x, y, { width: menu.offsetWidth, height: menu.offsetHeight }, viewport)
    menu.style.left = `${left}px`
    menu.style.top = `${top}px`
    menu.querySelector('button')?.focus({ preventScroll: true })
  }, [x, y])

  useLayoutEffect(() => {
    const menu = menuRef.current
    return () => {
      const opener = openerRef.current
      // Only a focus still in the menu is handed back: if the user has clicked into another field,
      // it stays there.
      if (menu?.contains(document.activeElement) && opener instanceof HTMLElement) opener.focus()
    }
  }, [])

  // The listeners are added once, yet this calls the `onClose` of the latest render.
  const close = useEffectEvent(() => onClose())
  useEffect(() => {
    const ending = new AbortController()
    const listen = { signal: ending.signal, capture: true }
    const closeOutside = (event: Event) => {
      if (!menuRef.current?.contains(event.target as Node)) close()
    }
    addEventListener('mousedown', closeOutside, listen)
    // While capturing, the window also hears the blur of each element in it, such as when the
    // focus moves between items.
    addEventListener('blur', (event) => event.target === window && close(), listen)
    addEventListener('resize', () => close(), listen)
    addEventListener(
      'keydown',
      (event) => {
        if (event.key === 'Escape') event.stopPropagation() // it closes the menu and nothing behind it
        if (event.key === 'Escape' || event.key === 'Tab') close()
      },
      listen,
    )
    return () => ending.abort()
  }, [])

  return createPortal(
    <div
      ref={menuRef}
      role="menu"
      className="zq-menu zq-elevated"
      onKeyDown={(event) => {
        if (moveFocusInMenu(event.currentTarget, event.key)) event.preventDefault()
      }}
    >
      {children}
    </div>,
    document.body,
  )
}

export function MenuItem({ danger, ...rest }: ComponentProps<'button'> & { danger?: boolean }) {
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
