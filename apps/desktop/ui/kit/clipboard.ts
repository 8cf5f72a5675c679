import type { AppHost } from '../../bridge/contract/app-host.ts'

const HOST_LIMIT = 16_384

/** Copies a text. It fails when the system refuses. */
export async function copyText(host: Pick<AppHost, 'copyText'>, text: string): Promise<void> {
  if (host.copyText && text.length <= HOST_LIMIT) return host.copyText(text)
  // A page from another computer has no clipboard of its own, and in the application it is closed to the page.
  if (host.copyText || !navigator.clipboard) return copyThroughSelection(text)
  return navigator.clipboard.writeText(text)
}

function copyThroughSelection(text: string): void {
  const write = (event: ClipboardEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    event.clipboardData?.setData('text/plain', text)
  }
  addEventListener('copy', write, true)
  try {
    if (!document.execCommand('copy')) throw new Error('The text could not be copied.')
  } finally {
    removeEventListener('copy', write, true)
  }
}
