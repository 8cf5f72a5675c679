import type { AppHost } from '../../bridge/contract/app-host.ts'
import { copyByCommand } from '../../bridge/script/copy-command.ts'

const HOST_LIMIT = 16_384

/** Copies a text. It fails when the system refuses. */
export async function copyText(host: Pick<AppHost, 'copyText'>, text: string): Promise<void> {
  if (host.copyText && text.length <= HOST_LIMIT) return host.copyText(text)
  // In the application the page's own clipboard is closed; on a page from another computer there is none.
  if (!host.copyText && navigator.clipboard) return navigator.clipboard.writeText(text)
  if (!copyByCommand(text)) throw new Error('The text could not be copied.')
}
