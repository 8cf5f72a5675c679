import { base64ToBytes, bytesToBase64 } from '@orvenix/common/base64'
import { record } from '@orvenix/common/record'

/**
 * The start script of the Chromium shell runs in every document before the page's own code. It speaks to the host
 * through a function that the browser gives it, and the host calls the functions that it keeps for its document.
 */
export interface StartSettings {
  /** Name of the function that reaches the host. */
  binding: string
  pageUrl: string
  title: string
  /** The window's icon as a data address. */
  icon: string | null
  platform: string
  pageArgs: string[]
  menu: ShownMenuItem[]
}

/** What the script tells the host. Each message names its document, whose random name no other page can know. */
export type PageMessage = { document: string } & (
  | { type: 'started'; url: string }
  | { type: 'prefers-dark'; value: boolean }
  | { type: 'call'; id: number; channel: string; args: unknown[] }
  | { type: 'open-link'; url: string }
  | { type: 'menu-item'; id: number }
)

/** What the host calls in the page. */
export interface PageFunctions {
  answer(id: number, value: unknown): void
  refuse(id: number, message: string): void
  notify(channel: string, payload: unknown): void
  /** The chosen item, or null when the menu was left. */
  showMenu(items: ShownMenuItem[], x: number, y: number): Promise<number | null>
  ask(question: PageQuestion): Promise<PageAnswer>
  copyText(text: string): boolean
  /** The chosen files, whose paths only the host can read. */
  pickFiles(multiple: boolean, extensions: string[]): Promise<unknown[]>
  /** Cuts a part out of a picture and gives it as Base64 in another size or format. */
  redraw(picture: string, part: PicturePart, type: string, quality: number): Promise<string>
}

export interface ShownMenuItem {
  id: number
  /** None for a line between items. */
  label?: string
  /** Such as "CmdOrCtrl+Shift+O". */
  accelerator?: string
  /** The browser itself acts on the keys. */
  native?: boolean
  submenu?: ShownMenuItem[]
}

export interface PageQuestion {
  title?: string
  message?: string
  detail?: string
  buttons: string[]
  defaultId: number
  cancelId: number
  /** Asks for a text as well, beginning with this one. */
  text?: string
}

export interface PageAnswer {
  button: number
  text: string
}

/** The part in pixels of the picture, and the size that it gets. */
export interface PicturePart {
  x: number
  y: number
  partWidth: number
  partHeight: number
  width: number
  height: number
}

/**
 * Whether an address is the application's own page: the very file, or anything from the server that gives out the page
 * in development. Another local file must not count, since it would get the bridge object.
 */
export function isOwnPage(pageUrl: string, url: string): boolean {
  if (!URL.canParse(url)) return false
  const own = new URL(pageUrl)
  const other = new URL(url)
  return own.protocol === 'file:'
    ? other.protocol === 'file:' && other.host === own.host && other.pathname === own.pathname
    : other.origin === own.origin
}

/** The event that tells a page which was there first of its bridge object. */
export const HOST_HERE = 'orvenix-host'

const BYTES = '$bytes'

export const writeMessage = (message: PageMessage): string =>
  JSON.stringify(message, (_key, value: unknown) =>
    value instanceof Uint8Array ? { [BYTES]: bytesToBase64(value) } : value,
  )

export const readMessage = (text: string): PageMessage =>
  JSON.parse(text, (_key, value: unknown) => {
    const bytes = record(value)?.[BYTES]
    return typeof bytes === 'string' ? base64ToBytes(bytes) : value
  }) as PageMessage
