/**
 * Puts a text on the clipboard through the copy command, which also works where the page has no right to the clipboard. It
 * must follow an action of the user. False when the browser refuses.
 */
export function copyByCommand(text: string): boolean {
  const put = (event: ClipboardEvent) => {
    event.clipboardData?.setData('text/plain', text)
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  addEventListener('copy', put, true)
  const copied = document.execCommand('copy')
  removeEventListener('copy', put, true)
  return copied
}
