import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { cn } from '../cn.ts'
import { useTooltip } from './tooltip.tsx'
import { usePopup } from './use-popup.ts'

interface Props {
  /** What the button shows. */
  label: ReactNode
  children?: ReactNode
  className?: string | undefined
  ariaLabel?: string | undefined
  /** What it leads to is what one sees. */
  current?: boolean
  /** Which edge of the button the menu keeps to. */
  align?: 'start' | 'end'
}

/** What takes arrow keys and letters for itself. */
const FIELDS = 'input, select, textarea'
const MARGIN = 8

/** A button with a menu below it. Arrow keys go through its rows; where it also holds fields, Tab does. */
export function WorkspaceMenu(props: Props) {
  const { label, children, className, ariaLabel, current = false, align = 'start' } = props
  const [open, setOpen] = useState(false)
  const [hasFields, setHasFields] = useState(false)
  const menuRef = useRef<HTMLDetailsElement>(null)
  const summaryRef = useRef<HTMLElement>(null)
  const contentRef = useRef<HTMLDivElement>(null)
  const [tip, tipLabel] = useTooltip({ text: ariaLabel })

  const close = () => setOpen(false)
  usePopup({ popupRef: menuRef, openerRef: summaryRef, isOpen: open, isMenu: !hasFields, onClose: close })

  useLayoutEffect(() => {
    const content = contentRef.current
    if (!open || !content) return
    content.style.transform = ''
    const { left, right } = content.getBoundingClientRect()
    const shift = Math.max(MARGIN - left, Math.min(0, innerWidth - MARGIN - right))
    if (shift) content.style.transform = `translateX(${shift}px)` // on a phone it would reach over the edge
  }, [open])

  return (
    <details
      ref={menuRef}
      open={open}
      data-align={align}
      className={cn('zq-workspace-menu', className)}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (relatedTarget && !currentTarget.contains(relatedTarget)) close()
      }}
    >
      <summary
        {...tip}
        ref={summaryRef}
        aria-label={ariaLabel}
        aria-current={current ? 'page' : undefined}
        className="zq-button"
        data-variant="ghost"
        data-size="sm"
        onClick={(event) => {
          event.preventDefault() // the element would toggle itself as well
          setHasFields(menuRef.current?.querySelector(FIELDS) !== null)
          setOpen(!open)
        }}
      >
        {label}
        {tipLabel}
      </summary>
      <div
        ref={contentRef}
        className="zq-workspace-menu-content zq-elevated"
        onClick={(event) => {
          const row = event.target instanceof Element && event.target.closest('button:enabled')
          if (row && event.currentTarget.contains(row) && !row.closest('[data-keeps-menu]')) {
            close()
            summaryRef.current?.focus()
          }
        }}
      >
        {children}
      </div>
    </details>
  )
}
