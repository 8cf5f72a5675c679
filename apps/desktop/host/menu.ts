/*
 * Builds the application's menu as plain data and gives it to the shell, either for the menu bar
 * or as a popup in a window. Commands travel to the page over `orvenix:menu`, where the page
 * carries them out; entries with only a `role` leave label and action to the shell. The Help
 * entries open a web address or a local folder.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { CAD_RUNTIME_REPOSITORY, WEBSITE_ORIGIN } from '@orvenix/common/addresses'
import type { MenuCommand, MenuPosition } from '../bridge/contract/channels.ts'
import type { MenuItem, Shell, ShellWindow } from './shell/shell.ts'

/**
 * One object stands in several places of the menu, so nobody may change it.
 */
const LINE: MenuItem = { type: 'separator' }

/** The application's menu, as the system's menu bar and as the menu of the page's own button. */
export function createAppMenu(shell: Shell, cadRelease: string) {
  const template = () => menuTemplate(shell, cadRelease)
  return {
    installAppMenu: () => shell.setMenu(template()),
    popupAppMenu: (window: ShellWindow, { x, y }: MenuPosition) => {
      const items = template().filter(({ role }) => role !== 'appMenu') // only the system's menu bar has it
      // The page may send fractions, as in 10.6, which becomes 11.
      window.popupMenu(items, Math.round(x), Math.round(y))
    },
  }
}

/**
 * `isMac` is a parameter so that both forms can be built on any system. It decides on the first
 * menu and on whether File ends with closing the window or quitting.
 */
export function menuTemplate(shell: Shell, cadRelease: string, isMac = process.platform === 'darwin'): MenuItem[] {
  const command = (label: string, accelerator: string, name: MenuCommand): MenuItem => ({
    label,
    accelerator,
    // The window is looked up at the click, not when the menu is built, so an installed menu also
    // serves windows that open later.
    click: () => sendMenuCommand(shell, name),
  })
  return [
    ...(isMac ? [{ role: 'appMenu' } as const] : []),
    {
      label: 'File',
      submenu: [
        command('New chat', 'CmdOrCtrl+Shift+O', 'new-chat'),
        command('Command palette…', 'CmdOrCtrl+K', 'palette'),
        LINE,
        command('Settings…', 'CmdOrCtrl+,', 'settings'),
        LINE,
        { role: isMac ? 'close' : 'quit' },
      ],
    },
    { role: 'editMenu' },
    {
      label: 'View',
      submenu: [
        command('Toggle sidebar', 'CmdOrCtrl+B', 'sidebar'),
        command('Toggle board panel', 'CmdOrCtrl+Shift+B', 'board'),
        LINE,
        { role: 'reload' },
        { role: 'forceReload' },
        { role: 'toggleDevTools' },
        LINE,
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        LINE,
        { role: 'togglefullscreen' },
      ],
    },
    { role: 'windowMenu' },
    {
      label: 'Help',
      submenu: [
        { label: 'Tallvine website', click: () => open(shell, WEBSITE_ORIGIN) },
        ...(shell.packaged
          ? [{ label: 'FreeCAD licenses and source', click: () => openCadLicenses(shell, cadRelease) }]
          : []),
      ],
    },
  ]
}

/** Tells the page of the focused window, else of the first one. */
export function sendMenuCommand(shell: Shell, command: MenuCommand): void {
  // Without any window the command is dropped.
  const window = shell.focusedWindow() ?? shell.windows()[0]
  window?.send('orvenix:menu', command)
}

function openCadLicenses(shell: Shell, cadRelease: string): void {
  // The runtime of exactly this release is looked for below the user data folder. Until it is
  // there, the entry leads to the web page of its repository.
  const runtime = join(shell.userDataDir(), 'cad-runtimes', cadRelease, 'CADRuntime.app')
  const licenses = join(runtime, 'Contents', 'Resources', 'cad', 'freecad')
  if (existsSync(licenses)) void shell.openPath(licenses)
  else open(shell, CAD_RUNTIME_REPOSITORY)
}

function open(shell: Shell, url: string): void {
  // A click waits for nothing, so a rejection has to be caught here or it would go unhandled.
  shell.openExternal(url).catch((error: unknown) => console.error('[menu]', error))
}
