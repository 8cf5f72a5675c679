import { windowTitle } from '../../contract/window-title.ts'

/** The system shows the page's title and icon in the window's frame; both belong to the application. */
export function keepTitle(title: string, icon: string | null): void {
  const restore = () => {
    const own = windowTitle(title, document.title)
    if (document.title !== own) document.title = own
  }
  const keep = () => {
    const link = document.querySelector<HTMLLinkElement>('link[rel="icon"]')
    if (link && icon) link.href = icon
    restore()
    new MutationObserver(restore).observe(document.head, { childList: true, subtree: true, characterData: true })
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', keep)
  else keep()
}
