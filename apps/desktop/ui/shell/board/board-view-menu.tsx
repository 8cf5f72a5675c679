/*
 * Shows the current board view on a button and lists the board views in a menu below it. The
 * button's component owns the open state; the menu is portalled into the body and mounted only
 * while open, so its effects place it, focus the checked item and watch for resizes during that
 * time. Closing goes through one callback whose flag says whether the button gets focus back. A
 * resize passes false and picks the focus target itself.
 */
import { type RefObject, useEffect, useEffectEvent, useId, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Kbd } from '../../kit/marks.tsx'
import { menuPlaceBelow } from '../../kit/popups/popup.ts'
import { usePopup } from '../../kit/popups/use-popup.ts'
import { numberedTabs } from '../commands/shortcuts.ts'
import { BOARD_TABS, type BoardTab, VIEW_FACTS } from '../../state/view-facts.ts'

interface Props {
  value: BoardTab
  onChange: (tab: BoardTab) => void
  /** The command modifier, as key hints name it. */
  modifier: string
}

/** The board views as a menu, for a panel that is too narrow for their tabs. */
export function BoardViewMenu({ value, onChange, modifier }: Props) {
  const trigger = useRef<HTMLButtonElement>(null)
  const menuId = useId()
  // Holds the view the menu was opened for instead of a boolean. If it was opened at pcb and the
  // value becomes notes, open is false in that same render. Without the reset below, a later
  // return to pcb would open the menu again.
  const [openFor, setOpenFor] = useState<BoardTab | null>(null)
  const open = openFor === value
  if (openFor && !open) setOpenFor(null) // another view has come by other means
  const label = VIEW_FACTS[value].label

  const close = (returnFocus: boolean) => {
    setOpenFor(null)
    if (returnFocus) trigger.current?.focus()
  }
  return (
    <>
      <Button
        ref={trigger}
        variant="ghost"
        size="sm"
        className="zq-board-view-menu"
        aria-label={`Board view: ${label}`}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-controls={open ? menuId : undefined}
        data-testid="board-view-menu"
        onClick={() => (open ? close(true) : setOpenFor(value))}
        onKeyDown={(event) => {
          // Other keys pass through, so Enter and Space still reach the button as clicks. For the
          // arrows, preventDefault keeps the page from scrolling.
          if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return
          event.preventDefault()
          setOpenFor(value)
        }}
      >
        <Icon name="library" width={16} height={16} aria-hidden />
        {label}
        <Icon name="chevronDown" width={14} height={14} aria-hidden />
      </Button>
      {open && <BoardSections {...{ value, onChange, modifier, trigger, menuId }} onClose={close} />}
    </>
  )
}

interface BoardSectionsProps extends Props {
  trigger: RefObject<HTMLButtonElement | null>
  menuId: string
  onClose: (returnFocus: boolean) => void
}

function BoardSections({ value, onChange, modifier, trigger, menuId, onClose }: BoardSectionsProps) {
  const menu = useRef<HTMLDivElement>(null)

  // The menu must be mounted before its size can be measured. A layout effect does this before the
  // browser paints, so it is not seen in the wrong place first.
  useLayoutEffect(() => {
    if (!menu.current || !trigger.current) return
    const viewport = { width: innerWidth, height: innerHeight }
    const size = menu.current.getBoundingClientRect()
    const { left, top } = menuPlaceBelow(trigger.current.getBoundingClientRect(), size, viewport)
    menu.current.style.left = `${left}px`
    menu.current.style.top = `${top}px`
    // Scrolling is one of the things that close this menu, so taking focus must not cause any.
    menu.current.querySelector<HTMLElement>('[aria-checked="true"]')?.focus({ preventScroll: true })
  }, [trigger])

  const closeByResize = () => {
    // Asked before closing, because once the menu is unmounted it no longer contains the focus.
    const hadFocus = menu.current?.contains(document.activeElement)
    onClose(false)
    if (!hadFocus || !trigger.current) return
    // In a panel that has become wide the tabs stand in the place of the button.
    const tab = trigger.current.closest('.zq-board-controls')?.querySelector<HTMLElement>('[aria-selected="true"]')
    // A button that is not displayed has no offsetParent, and then the selected tab takes the
    // focus.
    const target = trigger.current.offsetParent ? trigger.current : tab
    target?.focus()
  }
  // Lets the observer, which is set up once per opening, call the function of the latest render.
  const onRowResize = useEffectEvent(closeByResize)
  useEffect(() => {
    const controls = trigger.current?.closest('.zq-board-controls')
    let width: number | undefined
    // The observer reports once as soon as it starts, and that call only records the width. After
    // 500, a change of height alone does nothing, while a width of 900 closes the menu.
    const sizes = new ResizeObserver(([entry]) => {
      const now = entry?.contentRect.width
      if (width !== undefined && now !== width) onRowResize()
      width = now
    })
    if (controls) sizes.observe(controls)
    return () => sizes.disconnect()
  }, [trigger])

  usePopup({
    popupRef: menu,
    openerRef: trigger,
    closesOn: ['blur', 'resize', 'scroll'],
    returnsFocus: false,
    // Escape and Tab return focus to the button. After a blur or scroll it stays where the user
    // has put it.
    onClose: (reason) => (reason === 'resize' ? closeByResize() : onClose(reason === 'escape' || reason === 'tab')),
  })

  return createPortal(
    <div ref={menu} id={menuId} role="menu" aria-label="Board sections" className="zq-menu zq-elevated w-[268px]">
      <p className="zq-menu-caption" aria-hidden>
        Board sections
      </p>
      {BOARD_TABS.map((tab) => {
        // A tab without a number gives -1 + 1 = 0 and shows no key hint; the first numbered one
        // gives 1.
        const digit = numberedTabs().indexOf(tab) + 1
        return (
          <button
            key={tab}
            type="button"
            role="menuitemradio"
            aria-checked={tab === value}
            tabIndex={-1}
            className="zq-menu-item"
            onClick={() => {
              onChange(tab)
              onClose(true)
            }}
          >
            <span className="w-4">{tab === value && <Icon name="check" width={16} height={16} aria-hidden />}</span>
            <span className="flex-1">{VIEW_FACTS[tab].label}</span>
            {digit > 0 && (
              <span aria-hidden>
                <Kbd>{`${modifier} ${digit}`}</Kbd>
              </span>
            )}
          </button>
        )
      })}
    </div>,
    document.body,
  )
}
