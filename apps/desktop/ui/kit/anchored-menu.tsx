/*
 * Draws a menu into the document body and keeps it placed beside its button while sizes and scroll
 * positions change. One layout effect measures and positions it, a second moves the focus in and
 * back out, and window listeners handle keys and presses outside. Closing is only ever requested
 * through onClose, and the focus returns to the button when the owner removes the menu.
 */
import { type ReactNode, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { cn } from './cn.ts'
import { enabledButtons, moveFocusInMenu } from './focus.ts'
import { anchoredMenuPlace, type AnchoredMenuLimits } from './popup.ts'

interface Props extends AnchoredMenuLimits {
  /** The button that opened the menu. It gets the focus back. */
  anchorRef: RefObject<HTMLElement | null>
  label: string
  /**
   * Announced through aria-busy only; the rows stay usable unless the owner disables them.
   */
  busy?: boolean
  /** The menu never closes itself: its owner takes it away. */
  onClose: () => void
  /** Gives the width. */
  className?: string
  children: ReactNode
}

/** A menu of choices beside its button, over everything else. The row that is checked or current has the focus first. */
export function AnchoredMenu({ anchorRef, label, busy, onClose, className, children, ...limits }: Props) {
  // Taken apart for the effect's dependencies: the rest object is new on each render and would set
  // up the observer and listeners again every time.
  const { reserve, maxHeight, align } = limits
  const menuRef = useRef<HTMLDivElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const [anchor, menu, content] = [anchorRef.current, menuRef.current, contentRef.current]
    if (!anchor || !menu || !content) return undefined
    const place = () => {
      // The borders, which scrollHeight leaves out. Capped at 200 px with 1 px borders and 300 px
      // of content, the menu has a frame of 200 - 198 = 2 and a natural height of 302.
      const frame = menu.offsetHeight - menu.clientHeight
      const size = { width: menu.offsetWidth, height: menu.scrollHeight + frame }
      const viewport = { width: innerWidth, height: innerHeight }
      const found = anchoredMenuPlace(anchor.getBoundingClientRect(), size, viewport, { reserve, maxHeight, align })
      menu.style.left = `${found.left}px`
      menu.style.top = `${found.top}px`
      menu.style.maxHeight = `${found.maxHeight}px`
    }
    place()
    const sizes = new ResizeObserver(place)
    // The content is watched because the menu itself is capped: once at its maximum height, its
    // box stays the same while the rows inside grow.
    sizes.observe(content)
    addEventListener('resize', place)
    // Scroll events of inner containers do not bubble, so capturing is needed to follow a button
    // inside a scrolled panel.
    addEventListener('scroll', place, true)
    return () => {
      sizes.disconnect()
      removeEventListener('resize', place)
      removeEventListener('scroll', place, true)
    }
  }, [anchorRef, reserve, maxHeight, align])

  useLayoutEffect(() => {
    const [anchor, menu] = [anchorRef.current, menuRef.current]
    if (!menu) return undefined
    // A chosen row that is disabled is passed over for the first enabled button. If there is none,
    // the focus stays where it was.
    const chosen = menu.querySelector<HTMLElement>(':is([aria-checked="true"], [aria-current]):enabled')
    const first = chosen ?? enabledButtons(menu)[0]
    first?.focus()
    // A layout effect's cleanup runs while the menu is still in the page, so the focus can still
    // be found inside it. Focus that has already moved elsewhere is left alone.
    return () => {
      if (menu.contains(document.activeElement)) anchor?.focus()
    }
  }, [anchorRef])

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const menu = menuRef.current
    if (!menu) return
    if (event.key === 'Tab') onClose()
    // Handled keys are stopped here in the capture phase, so an Escape does not also reach
    // handlers further down, such as those of a dialog around the button.
    const handled = event.key === 'Escape' || moveFocusInMenu(menu, event.key)
    if (!handled) return
    event.preventDefault()
    event.stopPropagation()
    if (event.key === 'Escape') onClose()
  })
  const onPress = useEffectEvent(({ target }: MouseEvent) => {
    // The button counts as inside. Otherwise pressing it would close the menu on mousedown, and an
    // owner that toggles on click would open it again.
    const isOutside = [menuRef, anchorRef].every(({ current }) => !current?.contains(target as Node))
    if (isOutside) onClose()
  })
  // Registered once for the menu's lifetime; the effect events still see the latest onClose, so a
  // new callback needs no new listeners.
  useEffect(() => {
    const keyDown = (event: KeyboardEvent) => onKeyDown(event)
    const press = (event: MouseEvent) => onPress(event)
    addEventListener('keydown', keyDown, true)
    addEventListener('mousedown', press, true)
    return () => {
      removeEventListener('keydown', keyDown, true)
      removeEventListener('mousedown', press, true)
    }
  }, [])

  return createPortal(
    <div
      ref={menuRef}
      role="menu"
      aria-label={label}
      aria-busy={busy || undefined}
      className={cn('zq-menu zq-elevated', className)}
    >
      <div ref={contentRef}>{children}</div>
    </div>,
    document.body,
  )
}
