import { expect, test, vi } from 'vitest'
import { createAppMenu, menuTemplate } from './menu.ts'
import type { MenuItem, Shell, ShellWindow } from './shell/shell.ts'

/**
 * Only the given parts exist behind the cast; a test that reaches another member of the shell has
 * to supply it.
 */
const shellWith = (parts: Partial<Shell>) => ({ packaged: false, windows: () => [], ...parts }) as Shell
const labels = (items: MenuItem[] = []) => items.map((item) => item.label ?? item.role)

test('a Mac has its own first menu and closes windows; elsewhere the menu quits', () => {
  const mac = menuTemplate(shellWith({}), '', true)
  const other = menuTemplate(shellWith({ packaged: true }), '', false)
  expect(labels(mac)).toEqual(['appMenu', 'File', 'editMenu', 'View', 'windowMenu', 'Help'])
  expect(labels(other)).toEqual(labels(mac).slice(1))
  // The File menu is second on a Mac, after the application's own, and first elsewhere.
  expect([mac[1], other[0]].map((file) => file?.submenu?.at(-1)?.role)).toEqual(['close', 'quit'])
  // The licenses entry depends on `packaged`, which only the second shell sets, and not on the
  // system.
  expect([mac, other].map((menu) => labels(menu.at(-1)?.submenu))).toEqual([
    ['Tallvine website'],
    ['Tallvine website', 'FreeCAD licenses and source'],
  ])
})

test('a command goes to the focused window only, and the menu opens on whole pixels', () => {
  const sent: [window: string, channel: string, payload: unknown][] = []
  const popupMenu = vi.fn<ShellWindow['popupMenu']>()
  const windowNamed = (name: string) =>
    ({
      popupMenu,
      send: (channel, payload) => sent.push([name, channel, payload]),
    }) as Partial<ShellWindow> as ShellWindow
  const [first, focused] = [windowNamed('first'), windowNamed('focused')]
  const shell = shellWith({ windows: () => [first, focused], focusedWindow: () => focused })

  createAppMenu(shell, '').popupAppMenu(focused, { x: 10.6, y: 3.2 })
  // The first argument is the list of items, the rest the position: 10.6 and 3.2 are rounded to 11
  // and 3.
  const [items = [], ...position] = popupMenu.mock.lastCall ?? []
  expect(position).toEqual([11, 3])
  // The second entry of View toggles the board panel. It is found by label, so the test holds on
  // every system.
  items.find(({ label }) => label === 'View')?.submenu?.[1]?.click?.()
  expect(sent).toEqual([['focused', 'orvenix:menu', 'board']])
})
