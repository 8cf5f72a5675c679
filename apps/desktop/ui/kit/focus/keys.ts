/** Whether the element, or the select around it, shows its list of options; false where the browser can't tell. */
export function selectPickerIsOpen(element: Element | null | undefined): boolean {
  if (!element || !CSS.supports('selector(select:open)')) return false
  return element.closest('select')?.matches(':open') ?? false
}

/** Whether letters typed at the target belong to it: a field, or a text that can be edited. */
export function takesText(target: EventTarget | null): boolean {
  return (
    target instanceof HTMLElement &&
    (target.isContentEditable || target.matches('input, textarea, select, [role="textbox"]'))
  )
}

/** Whether the focus is in a text field: moving it would take the next letters elsewhere. An empty message field can wait. */
export function userIsTyping(): boolean {
  const { activeElement } = document
  const isEmptyMessage = activeElement instanceof HTMLTextAreaElement && activeElement.value === ''
  return takesText(activeElement) && !isEmptyMessage
}

/** Whether all keys belong to the target: it takes text, or can be pressed with Space and Enter. */
export const isEditable = (target: EventTarget | null): boolean =>
  takesText(target) || (target instanceof HTMLElement && target.matches('button, summary, a'))
