import type { ShownMenuItem } from '../../contract/start-script.ts'
import { listenLast } from './last-listener.ts'

/** Keys that the page left unused choose menu items. The browser's own commands, such as a new tab, are kept away. */
export function watchKeys(menu: ShownMenuItem[], platform: string, choose: (id: number) => void): void {
  const items = new Map(withSubmenus(menu).map((item) => [item.accelerator, item]))
  listenLast('keydown', (event) => {
    if (event.defaultPrevented) return
    const keys = pressedKeys(event, platform)
    const item = items.get(keys)
    if (item?.native) return
    if (item) choose(item.id)
    if (item || isBrowserCommand(keys, platform)) event.preventDefault()
  })
}

/** The pressed keys as a menu writes them, such as "CmdOrCtrl+Shift+O". */
export function pressedKeys(event: KeyboardEvent, platform: string): string {
  const latin = /^Key([A-Z])$/.exec(event.code)?.[1]
  const key = latin && !/^[ -~]$/.test(event.key) ? latin : event.key // on a Cyrillic keyboard K is K as well
  const name = key === '+' ? 'Plus' : key.length === 1 ? key.toUpperCase() : key
  const command = platform === 'darwin' ? event.metaKey : event.ctrlKey
  const shift = event.shiftKey && (name.length > 1 || /[A-Z]/.test(name)) && name !== 'Plus' // else part of the sign
  return [command && 'CmdOrCtrl', event.altKey && 'Alt', shift && 'Shift', name].filter(Boolean).join('+')
}

export const isBrowserCommand = (keys: string, platform: string) =>
  /^CmdOrCtrl\+(Shift\+)?[^ACVXYZ]$|^(Shift\+)?F\d+$/.test(keys) &&
  !(platform === 'darwin' && /^CmdOrCtrl\+[HQ`]$/.test(keys)) // there the system's: hide, quit, next window

const withSubmenus = (items: ShownMenuItem[]): ShownMenuItem[] =>
  items.flatMap((item) => [item, ...withSubmenus(item.submenu ?? [])])
