/*
 * Draws a menu with nested submenus as popovers over the page and resolves with the chosen item's
 * number, or null when it is left. The menu is built recursively, and every level shares one
 * function for choosing, so a click at any depth closes the whole. Focus marks the current item
 * for pointer and keyboard alike. Each submenu stands in the document directly after its button,
 * and the key handling relies on that order to find the way back.
 */
import type { ShownMenuItem } from '../../contract/start-script.ts'
import { element, openSurface } from './surface.ts'

const STYLE = `
  [popover] { position: fixed; min-width: 176px; max-height: calc(100vh - 16px) }
  button {
    display: flex; gap: 24px; justify-content: space-between; align-items: center; width: 100%; min-height: 28px;
    padding: 3px 10px; border: 0; border-radius: 8px; background: none; text-align: start; white-space: nowrap;
  }
  button:is(:hover, :focus, [aria-expanded="true"]) { background: var(--zq-panel-2, #8883) }
  button span { color: var(--zq-muted, GrayText) }
  hr { height: 1px; margin: 5px; border: 0; background: var(--zq-border, GrayText) }
`

/** Shows a menu at a point of the page. It is left by Escape, by a click elsewhere and by choosing an item. */
export function showMenu(items: ShownMenuItem[], x: number, y: number, platform: string): Promise<number | null> {
  return new Promise((resolve) => {
    const { root, close } = openSurface(STYLE)
    const end = (chosen: number | null) => {
      close()
      resolve(chosen)
    }
    const menu = buildMenu(items, platform, end)
    menu.addEventListener('toggle', (event) => {
      // The event arrives after the popover has closed. A menu that is no longer in the document
      // has already been ended by a choice, so it must not report null as well.
      if (event.newState === 'closed' && menu.isConnected) end(null)
    })
    root.append(menu)
    menu.showPopover()
    // Placed only after it is shown, because a hidden popover has no size to measure.
    place(menu, x, y)
    focusItem(menu, 0)
  })
}

function buildMenu(items: ShownMenuItem[], platform: string, choose: (id: number) => void): HTMLElement {
  const menu = element('div', { popover: 'auto', role: 'menu' })
  for (const { id, label, accelerator, submenu } of items) {
    if (!label) {
      menu.append(element('hr', {}))
      continue
    }
    const hint = submenu ? '›' : accelerator ? keyHint(accelerator, platform) : ''
    const button = element('button', { role: 'menuitem' }, label, element('span', {}, hint))
    menu.append(button)
    if (submenu) attachSubmenu(button, buildMenu(submenu, platform, choose))
    else button.addEventListener('click', () => choose(id))
    // Moves the focus with the pointer, so that the arrow keys go on from the item under it.
    button.addEventListener('pointerenter', () => button.focus())
  }
  menu.addEventListener('keydown', (event) => moveByKey(menu, event))
  return menu
}

function attachSubmenu(button: HTMLButtonElement, submenu: HTMLElement): void {
  button.ariaHasPopup = 'menu'
  button.ariaExpanded = 'false'
  button.after(submenu) // inside the menu that it belongs to, or opening it would close that one
  const open = () => {
    // Entering with the pointer and clicking both come here, and a submenu that is already open
    // stays where it is.
    if (submenu.matches(':popover-open')) return
    submenu.showPopover()
    const { right, top } = button.getBoundingClientRect()
    place(submenu, right, top - 6)
  }
  submenu.addEventListener('toggle', (event) => {
    button.ariaExpanded = String(event.newState === 'open')
  })
  button.addEventListener('pointerenter', open)
  // A click also moves the focus into the submenu, while hovering only opens it. ArrowRight uses
  // this same click.
  button.addEventListener('click', () => {
    open()
    focusItem(submenu, 0)
  })
}

/**
 * Handles keys for the menu that holds the focus. A submenu lies inside its parent menu, so
 * without stopping the event the parent would act on the same key too.
 */
function moveByKey(menu: HTMLElement, event: KeyboardEvent): void {
  const items = itemsOf(menu)
  // With no item focused this is -1, so ArrowDown goes to the first item.
  const at = items.findIndex((item) => item.matches(':focus'))
  const current = items[at]
  if (event.key === 'ArrowDown') focusItem(menu, at + 1)
  else if (event.key === 'ArrowUp') focusItem(menu, at - 1)
  else if (event.key === 'Home') focusItem(menu, 0)
  else if (event.key === 'End') focusItem(menu, -1)
  else if (event.key === 'ArrowRight' && current?.ariaHasPopup) current.click()
  else if (event.key === 'ArrowLeft' && menu.previousElementSibling instanceof HTMLButtonElement) {
    // The element before a submenu is the button that opened it, which gets the focus back.
    const opener = menu.previousElementSibling
    menu.hidePopover()
    opener.focus()
  } else if (event.key !== 'Tab') {
    event.stopPropagation() // Enter and Escape are the browser's; the page's own shortcuts must not answer meanwhile
    return
  }
  // Reached by the keys handled above and by Tab, whose default is stopped so that the focus does
  // not leave the menu.
  event.preventDefault()
  event.stopPropagation()
}

/**
 * Direct children only, so the items of nested submenus are not counted.
 */
const itemsOf = (menu: HTMLElement) => [...menu.querySelectorAll<HTMLButtonElement>(':scope > button')]

/**
 * Wraps at both ends: with five items, index 5 gives the first and -1 the last. In a menu without
 * items nothing is focused.
 */
function focusItem(menu: HTMLElement, index: number): void {
  const items = itemsOf(menu)
  items.at(index % items.length)?.focus()
}

/**
 * Keeps 8 pixels free at the window's edges. With a window 1000 wide and a menu 200 wide, x = 900
 * becomes 792. A menu too large for the window starts at 8 and runs over the far edge.
 */
function place(menu: HTMLElement, x: number, y: number): void {
  const { width, height } = menu.getBoundingClientRect()
  menu.style.left = `${Math.max(8, Math.min(x, innerWidth - width - 8))}px`
  menu.style.top = `${Math.max(8, Math.min(y, innerHeight - height - 8))}px`
}

/**
 * `CmdOrCtrl+Shift+O` is shown as `⌘⇧O` on darwin and as `Ctrl+Shift+O` elsewhere;
 * `CmdOrCtrl+Plus` becomes `⌘+` or `Ctrl++`.
 */
function keyHint(accelerator: string, platform: string): string {
  const keys = accelerator.replace('Plus', '+')
  if (platform !== 'darwin') return keys.replace('CmdOrCtrl', 'Ctrl')
  return keys.replace('CmdOrCtrl+', '⌘').replace('Shift+', '⇧').replace('Alt+', '⌥')
}
