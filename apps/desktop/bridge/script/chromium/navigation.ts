import { isOwnPage } from '../../contract/start-script.ts'
import { listenLast } from './last-listener.ts'

/**
 * The window shows the application's page and nothing else. The host refuses foreign addresses too; what it can't see
 * beforehand, such as new windows and pages made from memory, is stopped here before it appears.
 */
export function keepNavigationInside(pageUrl: string, openLink: (url: string) => void): void {
  window.open = (url) => {
    if (url) openLink(new URL(url, document.baseURI).href)
    return null
  }

  const clicked = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!link?.href || event.defaultPrevented || event.button === 2) return
    const modified = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (!modified && (!link.target || link.target === '_self')) return
    event.preventDefault()
    openLink(link.href)
  }
  listenLast('click', clicked)
  listenLast('auxclick', clicked)

  navigation.addEventListener('navigate', (event) => {
    const { sameDocument, url } = event.destination
    if (!sameDocument && event.downloadRequest === null && !isOwnPage(pageUrl, url)) event.preventDefault()
  })
}
