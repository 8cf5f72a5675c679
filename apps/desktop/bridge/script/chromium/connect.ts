/*
 * Joins the page and the host in a Chromium window. Calls go out as text messages with a number,
 * and the host settles them by calling back into functions stored on the global object under the
 * document's random name. Those functions and the page's globals are in place before the host
 * hears that the document has started. After that come the colour scheme, the title, links and
 * menu keys, which report through the same messages.
 */
import type { Unsubscribe } from '../../contract/channels.ts'
import {
  HOST_HERE,
  type PageFunctions,
  type PageMessage,
  type StartSettings,
  writeMessage,
} from '../../contract/start-script.ts'
import type { HostLink } from '../bridge.ts'
import { pageGlobals } from '../globals.ts'
import { copyByCommand } from '../copy-command.ts'
import { ask, pickFiles } from './dialogs.ts'
import { watchKeys } from './keys.ts'
import { showMenu } from './menu.ts'
import { keepNavigationInside } from './navigation.ts'
import { redraw } from './picture.ts'
import { keepTitle } from './title.ts'

/**
 * Removes `document` from each kind of message separately. A plain `Omit` on the union would keep
 * only the fields that all kinds share.
 */
type Content<T> = T extends unknown ? Omit<T, 'document'> : never

/** Gives the page its bridge object, and does what a window's program does elsewhere: menus, keys, links and title. */
export function connect(settings: StartSettings, send: (text: string) => void): void {
  const document = `_${crypto.randomUUID()}`
  const post = (message: Content<PageMessage>) => send(writeMessage({ document, ...message } as PageMessage))

  const calls = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  let lastCall = 0

  const link: HostLink = {
    platform: settings.platform,
    pageArgs: settings.pageArgs,
    zoomFactor: pageZoom,
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++lastCall
        calls.set(id, { resolve, reject })
        // Cuts off trailing undefined arguments, which JSON would turn into null: `['a',
        // undefined]` is sent as `['a']`, and `[undefined]` as an empty list. One before a defined
        // argument still becomes null.
        post({ type: 'call', id, channel, args: args.slice(0, args.findLastIndex((arg) => arg !== undefined) + 1) })
      }),
    on(channel, listener): Unsubscribe {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all)
      const own = (payload: unknown) => listener(payload) // the same listener may be added twice
      all.add(own)
      return () => all.delete(own)
    },
  }
  // Forgets the call as it hands it out, so a second answer, or one with an unknown number, does
  // nothing.
  const settle = (id: number) => {
    const call = calls.get(id)
    calls.delete(id)
    return call
  }
  const functions: PageFunctions = {
    answer: (id, value) => settle(id)?.resolve(value),
    refuse: (id, message) => settle(id)?.reject(new Error(message)),
    notify: (channel, payload) => listeners.get(channel)?.forEach((listener) => listener(payload)),
    showMenu: (items, x, y) => showMenu(items, x, y, settings.platform),
    ask,
    copyText: copyByCommand,
    pickFiles,
    redraw,
  }
  // Must come before the 'started' message, since the host may call these functions as soon as it
  // knows the document's name.
  Object.defineProperty(globalThis, document, { value: functions }) // not enumerable: nobody meets it by chance
  for (const [name, value] of Object.entries(pageGlobals(link))) {
    Object.defineProperty(globalThis, name, { enumerable: true, value: Object.freeze(value) })
  }

  post({ type: 'started', url: location.href })
  // Sent only once the globals exist, so a page that waited for this event finds its bridge
  // object.
  dispatchEvent(new Event(HOST_HERE))
  const dark = matchMedia('(prefers-color-scheme: dark)')
  const tellDark = () => post({ type: 'prefers-dark', value: dark.matches })
  dark.addEventListener('change', tellDark)
  // Reports the present value once; the listener above reports only changes.
  tellDark()

  keepTitle(settings.title, settings.icon)
  keepNavigationInside(settings.pageUrl, (url) => post({ type: 'open-link', url }))
  watchKeys(settings.menu, settings.platform, (id) => post({ type: 'menu-item', id }))
}

/** The browser's steps of zoom. No page may ask for the present one, and the window's frame is part of its width. */
const ZOOMS = [0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5]

function pageZoom(): number {
  // The quotient is only near the true zoom, so the closest step is taken: 1296 / 1024 is about
  // 1.27 and gives 1.25.
  const measured = outerWidth / innerWidth
  return ZOOMS.reduce((best, zoom) => (Math.abs(zoom - measured) < Math.abs(best - measured) ? zoom : best))
}
