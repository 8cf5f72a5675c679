/*
 * Registers the host's side of the `orvenix:` request channels and passes the core service's
 * status on to the windows. Arguments arrive from the page as `unknown`, so text, addresses and
 * paths are checked here before the shell gets them, and a handler throws to refuse one. Requests
 * about the core service go to the supervisor, the rest mostly to the shell.
 */
import { isAbsolute } from 'node:path'
import { record } from '@orvenix/common/record'
import type { MenuPosition } from '../bridge/contract/channels.ts'
import type { CoreSupervisor } from './core-supervisor.ts'
import { openablePath, openOrShow } from './openable-path.ts'
import { answer, notifyWindows } from './page-channels.ts'
import { ensureLocalModeMarker, localAuthAllowed, writeDesktopPrefs } from './preferences.ts'
import type { FileFilter, Shell, ShellWindow } from './shell/shell.ts'
import { setTheme } from './theme.ts'

const MAX_CLIPBOARD = 16_384

interface Needs {
  shell: Shell
  supervisor: CoreSupervisor
  popupAppMenu: (window: ShellWindow, position: MenuPosition) => void
}

/** What the page can't do itself: choosers, the clipboard, opening things, and steering the core service. */
export function answerGeneralRequests({ shell, supervisor, popupAppMenu }: Needs): void {
  answer(shell, 'orvenix:pick-directory', ({ window }) =>
    shell.pickFolder({ title: 'Choose project location', parent: window }),
  )
  answer(shell, 'orvenix:pick-file', ({ window }, options) => {
    const { multiple, filters } = record(options) ?? {}
    return shell.pickFiles({ multiple: Boolean(multiple), filters: filters as FileFilter[], parent: window })
  })

  answer(shell, 'orvenix:core-info', () => supervisor.info())
  answer(shell, 'orvenix:core-restart', () => supervisor.restart())
  answer(shell, 'orvenix:local-auth-allowed', () => localAuthAllowed(shell.packaged))
  // Only `true` itself switches local sign-in on; 1 or 'true' switch it off. The restart comes
  // last, when the preference is stored and the supervisor has the new value. Switching off leaves
  // the marker file where it is.
  answer(shell, 'orvenix:set-local-auth', (_caller, value) => {
    const enabled = value === true
    writeDesktopPrefs(shell.userDataDir(), { localAuth: enabled })
    if (enabled) ensureLocalModeMarker()
    supervisor.setLocalAuth(enabled)
    return supervisor.restart()
  })

  answer(shell, 'orvenix:show-app-menu', ({ window }, position) => {
    const { x, y } = record(position) ?? {}
    // Anything but a finite number becomes 0: { x: '12', y: 7 } opens the menu at 0, 7.
    const coordinate = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
    if (window) popupAppMenu(window, { x: coordinate(x), y: coordinate(y) })
  })
  answer(shell, 'orvenix:set-theme', (_caller, choice) => setTheme(shell, choice))

  answer(shell, 'orvenix:copy-text', (_caller, text) => {
    if (typeof text !== 'string' || text.length > MAX_CLIPBOARD || text.includes('\0')) {
      throw new Error('Clipboard text must be a string under 16 KiB.')
    }
    return shell.copyText(text)
  })
  answer(shell, 'orvenix:open-external', (_caller, url) => {
    if (typeof url !== 'string' || !/^https?:\/\//i.test(url)) throw new Error('only http(s) URLs may be opened')
    return shell.openExternal(url)
  })
  answer(shell, 'orvenix:open-path', async (_caller, path) => {
    if (typeof path !== 'string' || !isAbsolute(path)) throw new Error('an absolute local path is required')
    // The path may come back as its folder. `openPath` reports failure as a text and success as an
    // empty one, so the text has to be turned into an error for the page.
    const failure = await shell.openPath(await openablePath(path))
    if (failure) throw new Error(failure)
  })
  answer(shell, 'orvenix:open-logs', async () => {
    await openOrShow(shell, supervisor.logPath)
  })

  supervisor.on('status', (info) => notifyWindows(shell, 'orvenix:core-status', info))
}
