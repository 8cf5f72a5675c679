import { type ReactNode, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { IconButton } from '../button.tsx'
import { cn } from '../cn.ts'
import { enabledButtons, focusIfLost, modalDialogs } from '../focus/focus.ts'
import { Icon } from '../icon.tsx'
import { selectPickerIsOpen } from '../focus/keys.ts'
import { tabStopIndices } from '../focus/tab-stops.ts'
import { popupHasFocus, popupHasKeys } from './use-popup.ts'

export interface DialogProps {
  open: boolean
  onClose: () => void
  /** Tells whether something inside takes the Escape key for itself. A field does so by the mark "data-takes-escape". */
  takesEscape?: () => boolean
  /** While the dialog is busy, nothing closes it. */
  closeDisabled?: boolean
  /** Without a title there is no header and no close button. */
  title?: ReactNode
  headerActions?: ReactNode
  ariaLabel?: string | undefined
  children?: ReactNode
  /** "w-narrow" asks one thing, "w-wide" holds a list and its details; a form has the usual width. */
  className?: string | undefined
  /** Without the usual width and padding. */
  bare?: boolean
  /** Takes the focus on closing when the element that opened the dialog can't have it back. */
  fallbackFocus?: (() => HTMLElement | null | undefined) | undefined
}

export function Dialog(props: DialogProps) {
  return props.open && createPortal(<OpenDialog {...props} />, document.body)
}

function OpenDialog({
  onClose,
  takesEscape,
  closeDisabled = false,
  title,
  headerActions,
  ariaLabel = typeof title === 'string' ? title : undefined,
  children,
  className,
  bare,
  fallbackFocus,
}: DialogProps) {
  const panelRef = useRef<HTMLDivElement>(null)
  const titleId = useId()
  /** What had the focus last, and all that is around it. */
  const lastPlace = useRef<HTMLElement[]>([])
  // Read before the first drawing: a field that focuses itself would be taken for the opener.
  const [openers] = useState(() => openersUpTo(document.activeElement))
  useEffect(() => {
    if (panelRef.current) openersOf.set(panelRef.current, openers)
  }, [openers])

  useEffect(() => onTopWithoutFocus(panelRef.current, (panel) => (firstField(panel) ?? firstButton(panel)).focus()), [])

  useEffect(() => {
    // A button or a field that is disabled meanwhile loses the focus to the page behind the dialog.
    if (closeDisabled) return undefined
    return onTopWithoutFocus(panelRef.current, (panel) => {
      const [last] = lastPlace.current
      const canHaveItBack = last && panel.contains(last) && !last.matches(':disabled')
      // Where it has gone, the way on may stand in its place.
      const around = lastPlace.current.find((element) => panel.contains(element))
      const next = around?.querySelector<HTMLElement>('[data-variant="primary"]:enabled')
      ;(canHaveItBack ? last : (next ?? firstButton(panel))).focus()
    })
  }, [closeDisabled])

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const panel = panelRef.current
    if (!panel || modalDialogs().at(-1) !== panel) return
    if (event.key === 'Tab') keepFocusInside(panel, event, lastPlace.current)
    const { activeElement } = document
    if (event.key !== 'Escape' || popupHasKeys()) return
    if (takesEscape?.() || activeElement?.hasAttribute('data-takes-escape')) return
    event.stopImmediatePropagation()
    if (!selectPickerIsOpen(activeElement) && !closeDisabled) onClose()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    addEventListener('keydown', listener, true)
    return () => removeEventListener('keydown', listener, true)
  }, [])

  const handFocusOn = useEffectEvent(() => {
    const others = modalDialogs().filter((dialog) => dialog !== panelRef.current)
    if (others.some((dialog) => dialog.contains(document.activeElement))) return
    const parent = others.at(-1)
    const isInReach = (element: Element | null | undefined): element is HTMLElement =>
      element instanceof HTMLElement &&
      element !== document.body &&
      element.isConnected &&
      (!parent || parent.contains(element))
    const [opener, ...earlier] = openers
    const target = [opener, fallbackFocus?.(), ...earlier, parent && firstButton(parent)].find(isInReach)
    if (target) target.focus()
    else focusIfLost(() => document.querySelector('main'))
  })
  useEffect(() => () => handFocusOn(), [])

  return (
    <div
      className="zq-dialog-backdrop"
      onMouseDown={(event) => {
        if (event.target === event.currentTarget && !closeDisabled) onClose()
      }}
    >
      <div
        ref={panelRef}
        role="dialog"
        aria-modal="true"
        aria-busy={closeDisabled || undefined}
        aria-label={ariaLabel}
        aria-labelledby={ariaLabel === undefined && title !== undefined ? titleId : undefined}
        tabIndex={-1}
        className={cn('zq-dialog zq-elevated', bare && 'w-auto', className)}
        onFocus={({ currentTarget, target }) => {
          if (currentTarget.contains(target)) lastPlace.current = within(currentTarget, target) // not in a dialog above
        }}
      >
        {title !== undefined && (
          <header role="presentation">
            <h2 id={titleId}>{title}</h2>
            {headerActions}
            <IconButton
              title={closeDisabled ? 'Wait for the current action to finish' : 'Close'}
              disabled={closeDisabled}
              onClick={onClose}
            >
              <Icon name="close" />
            </IconButton>
          </header>
        )}
        <div className={cn(bare && 'p-0')}>{children}</div>
      </div>
    </div>
  )
}

const openersOf = new WeakMap<Element, readonly Element[]>()

/** What opened a dialog. Where that lies in another one, which may have gone by then, what opened that one comes next. */
function openersUpTo(element: Element | null): readonly Element[] {
  const parent = element?.closest('[role="dialog"][aria-modal="true"]')
  return element ? [element, ...((parent && openersOf.get(parent)) ?? [])] : []
}

/** On the next frame, if the dialog is on top and neither it nor a popup of its own has the focus. The result calls it off. */
function onTopWithoutFocus(panel: HTMLElement | null, act: (panel: HTMLElement) => void): () => void {
  const frame = requestAnimationFrame(() => {
    if (!panel || modalDialogs().at(-1) !== panel) return
    if (!panel.contains(document.activeElement) && !popupHasFocus()) act(panel)
  })
  return () => cancelAnimationFrame(frame)
}

const firstField = (panel: HTMLElement) =>
  panel.querySelector<HTMLElement>(
    '[autofocus], :is(input:not([type="hidden"], [type="radio"]), textarea, select):enabled',
  )

const firstButton = (panel: HTMLElement): HTMLElement => enabledButtons(panel)[0] ?? panel

/** An element and those around it, as far as the panel. */
function within(panel: HTMLElement, element: HTMLElement): HTMLElement[] {
  const parent = element.parentElement
  return element === panel || !parent ? [element] : [element, ...within(panel, parent)]
}

function keepFocusInside(panel: HTMLElement, event: KeyboardEvent, lastPlace: HTMLElement[]): void {
  const candidates = [...panel.querySelectorAll<HTMLElement>('button, input, select, textarea, a[href], [tabindex]')]
  const stops = tabStopIndices(
    candidates.map((element) => {
      const radio = element instanceof HTMLInputElement && element.type === 'radio'
      return {
        disabled: element.matches(':disabled') || element.closest('[inert]') !== null,
        tabIndex: element.tabIndex,
        visible: element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden',
        radioGroup: radio ? element.name : '',
        checked: radio && element.checked,
      }
    }),
  ).flatMap((index) => candidates[index] ?? [])
  const ahead = event.shiftKey ? stops.toReversed() : stops
  const focused = document.activeElement
  const isInside = panel.contains(focused)
  if (isInside && stops.length > 0 && focused !== ahead.at(-1)) return
  event.preventDefault()
  // A button that was pressed may be off or gone by now: the way leads on from there.
  const place = isInside ? undefined : lastPlace.find((element) => panel.contains(element))
  const direction = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const next = ahead.find((stop) => place && place.compareDocumentPosition(stop) & direction)
  const target = next ?? ahead[0] ?? panel
  target.focus()
}
