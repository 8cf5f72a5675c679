import { LetterSearch } from '../lists/rows.ts'

/**
 * The page's modal dialogs; the last one is on top and the only one that answers to keys. What calls itself a dialog within
 * another one is a part of that.
 */
export const modalDialogs = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>('[role="dialog"][aria-modal="true"]:not([role="dialog"] *)'),
]

export const enabledButtons = (container: ParentNode): HTMLButtonElement[] => [
  ...container.querySelectorAll<HTMLButtonElement>('button:enabled:not([aria-disabled="true"])'),
]

/** Moves the focus through the enabled rows of a menu, around its ends. Tells whether the key was one that moves. */
export function moveFocusInMenu(menu: HTMLElement, key: string): boolean {
  const rows = enabledButtons(menu)
  const current = rows.findIndex((row) => row === document.activeElement)
  const targets: Record<string, number> = {
    ArrowDown: current + 1,
    ArrowUp: current < 0 ? -1 : current - 1,
    Home: 0,
    End: -1,
  }
  const target = targets[key]
  if (target === undefined) return false
  rows.at(target === rows.length ? 0 : target)?.focus()
  return true
}

const letters = new LetterSearch()

/** Moves the focus to the next row that begins with the letters typed one after another. Tells whether there is one. */
export function findRowByLetters(menu: HTMLElement, event: KeyboardEvent): boolean {
  if (event.key.length !== 1 || event.key === ' ' || event.ctrlKey || event.metaKey || event.altKey) return false
  const buttons = enabledButtons(menu)
  const rows = buttons.map((button, index) => ({ key: String(index), text: button.textContent.trim() }))
  const from = buttons.findIndex((button) => button === document.activeElement)
  const found = letters.find(rows, Math.max(0, from), event.key, event.timeStamp)
  if (found !== undefined) buttons[found]!.focus()
  return found !== undefined
}

/** Whether a panel hides an element from whoever comes to it with the keyboard. */
export function liesOver(panel: Element, element: Element): boolean {
  const { left, top, width, height } = element.getBoundingClientRect()
  const onTop = document.elementFromPoint(left + width / 2, top + height / 2)
  return !panel.contains(element) && panel.contains(onTop)
}

/** On the next frame, gives the focus to an element if it has fallen back to the page. The result calls it off. */
export function focusIfLost(find: () => HTMLElement | null | undefined): () => void {
  const frame = requestAnimationFrame(() => {
    if (!document.activeElement || document.activeElement === document.body) find()?.focus({ preventScroll: true })
  })
  return () => cancelAnimationFrame(frame)
}
