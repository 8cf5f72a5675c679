import { type RefObject, useEffect, useEffectEvent } from 'react'
import { findRowByLetters, modalDialogs, moveFocusInMenu } from '../focus/focus.ts'
import { selectPickerIsOpen } from '../focus/keys.ts'
import { useFocusReturn } from '../focus/use-focus-return.ts'

type Disturbance = 'blur' | 'resize' | 'scroll'
type ClosingReason = 'press' | 'escape' | 'tab' | Disturbance

interface PopupOptions {
  popupRef: RefObject<HTMLElement | null>
  /** What opened it: pressed again, it closes the popup itself. Without one, it is what has the focus at the beginning. */
  openerRef?: RefObject<HTMLElement | null> | undefined
  /** For a popup that stays in the page while it is closed. */
  isOpen?: boolean
  /** Whether arrow keys and letters go through its rows and Tab leaves it. */
  isMenu?: boolean
  /** Tells what else belongs to it: a press there doesn't close it. */
  isOwn?: ((target: Node) => boolean) | undefined
  /** What else closes it: what it belongs to may have moved by then. */
  closesOn?: readonly Disturbance[]
  /** Whether the opener gets the focus that the popup had. */
  returnsFocus?: boolean
  /** The popup never closes itself: its owner takes it away. */
  onClose: (reason: ClosingReason) => void
}

/** Those that are open, the uppermost last. It alone answers to Escape, and a press in it is none outside those below. */
const openPopups: HTMLElement[] = []
/** How many dialogs were open before each of them. One that came later has the keys. */
const dialogsBelow = new WeakMap<HTMLElement, number>()

/** Whether the keys belong to a popup, and not to the dialog from which it was opened. */
export function popupHasKeys(): boolean {
  const popup = openPopups.at(-1)
  return popup !== undefined && modalDialogs().length <= (dialogsBelow.get(popup) ?? 0)
}

/** Whether the user is in a popup that was opened from the uppermost dialog. */
export const popupHasFocus = (): boolean =>
  popupHasKeys() && openPopups.at(-1)?.contains(document.activeElement) === true

/** What menus and other popups have in common: a press outside, Escape, and where the focus goes afterwards. */
export function usePopup({
  popupRef,
  openerRef,
  isOpen = true,
  isMenu = true,
  isOwn,
  closesOn = [],
  returnsFocus = true,
  onClose,
}: PopupOptions): void {
  useFocusReturn(popupRef, { openerRef, isOpen: isOpen && returnsFocus })
  const close = useEffectEvent((reason: ClosingReason) => onClose(reason))
  const onKeyDown = useEffectEvent((event: KeyboardEvent, popup: HTMLElement) => {
    if (openPopups.at(-1) !== popup || !popupHasKeys()) return
    const leaves = event.key === 'Tab' && isMenu
    const closes = leaves || (event.key === 'Escape' && !selectPickerIsOpen(document.activeElement))
    if (!closes && !(isMenu && (moveFocusInMenu(popup, event.key) || findRowByLetters(popup, event)))) return
    event.preventDefault()
    event.stopPropagation() // Escape takes back one thing at a time
    if (closes) close(leaves ? 'tab' : 'escape')
  })

  const belongs = useEffectEvent((target: Node) => isOwn?.(target) === true)
  const disturbances = closesOn.join(' ') // a text stays the same, a list is new each time
  useEffect(() => {
    const popup = popupRef.current
    if (!isOpen || !popup) return undefined
    const ending = new AbortController()
    const listen = { signal: ending.signal, capture: true }
    openPopups.push(popup)
    dialogsBelow.set(popup, modalDialogs().length)

    const isOutside = ({ target }: Event) =>
      !(target instanceof Node) ||
      (!belongs(target) &&
        ![...openPopups.slice(openPopups.indexOf(popup)), openerRef?.current].some((element) =>
          element?.contains(target),
        ))
    addEventListener('pointerdown', (event) => isOutside(event) && close('press'), listen)
    addEventListener('keydown', (event) => onKeyDown(event, popup), listen)
    if (disturbances.includes('blur'))
      addEventListener('blur', ({ target }) => target === window && close('blur'), listen)
    if (disturbances.includes('resize')) addEventListener('resize', () => close('resize'), listen)
    if (disturbances.includes('scroll'))
      addEventListener('scroll', (event) => isOutside(event) && close('scroll'), listen)
    return () => {
      ending.abort()
      openPopups.splice(openPopups.indexOf(popup), 1)
    }
  }, [isOpen, disturbances, popupRef, openerRef])
}
