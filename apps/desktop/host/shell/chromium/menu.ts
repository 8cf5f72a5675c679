import type { ShownMenuItem } from '../../../bridge/contract/start-script.ts'
import type { BridgeInputEvent, MenuItem, MenuRole } from '../shell.ts'

/** Items whose keys the browser knows; choosing one presses them. */
const BROWSER_ITEMS = {
  undo: ['Undo', 'CmdOrCtrl+Z'],
  redo: ['Redo', 'CmdOrCtrl+Shift+Z'],
  cut: ['Cut', 'CmdOrCtrl+X'],
  copy: ['Copy', 'CmdOrCtrl+C'],
  paste: ['Paste', 'CmdOrCtrl+V'],
  selectAll: ['Select All', 'CmdOrCtrl+A'],
  close: ['Close Window', 'CmdOrCtrl+W'],
  reload: ['Reload', 'CmdOrCtrl+R'],
  forceReload: ['Force Reload', 'CmdOrCtrl+Shift+R'],
  toggleDevTools: ['Toggle Developer Tools', 'CmdOrCtrl+Shift+I'],
  resetZoom: ['Actual Size', 'CmdOrCtrl+0'],
  zoomIn: ['Zoom In', 'CmdOrCtrl+Plus'],
  zoomOut: ['Zoom Out', 'CmdOrCtrl+-'],
  togglefullscreen: ['Toggle Full Screen', 'F11'],
} as const
type BrowserItem = keyof typeof BROWSER_ITEMS

const EDIT_MENU: (BrowserItem | null)[] = ['undo', 'redo', null, 'cut', 'copy', 'paste', null, 'selectAll']

/** What the menu needs of the window that it is chosen in. */
export interface MenuTarget {
  press(event: BridgeInputEvent): Promise<void>
  minimize(): void
  quit(): void
}

export interface PageMenu {
  items: ShownMenuItem[]
  choose(id: number, target: MenuTarget): void
}

/** The menu as the page draws it. Each item's number stands for what it does. */
export function pageMenu(template: MenuItem[]): PageMenu {
  const actions: ((target: MenuTarget) => void)[] = []
  const own = (
    label: string,
    accelerator: string | undefined,
    action: (target: MenuTarget) => void,
  ): ShownMenuItem => ({
    id: actions.push(action) - 1,
    label,
    accelerator,
  })
  const native = (name: BrowserItem): ShownMenuItem => {
    const [label, accelerator] = BROWSER_ITEMS[name]
    return { ...own(label, accelerator, (target) => void pressKeys(accelerator, target)), native: true }
  }
  const line = { id: -1 }
  const byRole = (role: MenuRole): ShownMenuItem => {
    if (role === 'editMenu')
      return { id: -1, label: 'Edit', submenu: EDIT_MENU.map((name) => (name ? native(name) : line)) }
    if (role === 'windowMenu') {
      const minimize = own('Minimize', 'CmdOrCtrl+M', (target) => target.minimize())
      return { id: -1, label: 'Window', submenu: [minimize, native('close')] }
    }
    if (role === 'quit') return own('Quit', 'CmdOrCtrl+Q', (target) => target.quit())
    if (role === 'appMenu') return line // the system's own menu bar has it
    return native(role)
  }
  const show = (item: MenuItem): ShownMenuItem => {
    if (item.type === 'separator') return line
    if (item.role) return byRole(item.role)
    const { label = '', accelerator, submenu, click } = item
    return submenu ? { id: -1, label, submenu: submenu.map(show) } : own(label, accelerator, () => click?.())
  }
  return {
    items: template.filter(({ role }) => role !== 'appMenu').map(show),
    choose: (id, target) => actions[id]?.(target),
  }
}

async function pressKeys(accelerator: string, target: MenuTarget): Promise<void> {
  const names = accelerator.split('+').map((name) => (name === 'Plus' ? '+' : name))
  const command = process.platform === 'darwin' ? ('meta' as const) : ('control' as const)
  const modifiers = names.slice(0, -1).map((name) => (name === 'Shift' ? ('shift' as const) : command))
  const keyCode = names.at(-1)?.replace(/^[A-Z]$/, (letter) => letter.toLowerCase())
  await target.press({ type: 'keyDown', keyCode, modifiers })
  await target.press({ type: 'keyUp', keyCode, modifiers })
}
