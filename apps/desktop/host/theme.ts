import { join } from 'node:path'
import { readJsonFile, replaceFile } from '@orvenix/common/node/json-file'
import { record } from '@orvenix/common/record'
import {
  isThemeId,
  resolveThemeId,
  THEME_FOREGROUNDS,
  themeBackground,
  type ThemeId,
  themeIsDark,
} from '@orvenix/common/themes'
import type { Shell, ThemeSource, TitleBarOverlay } from './shell/shell.ts'

const TITLE_BAR_HEIGHT = 48

/** The theme's copy in the user-data folder lets a new window open in the right colours before its page has loaded. */
const cacheFile = (userDataDir: string) => join(userDataDir, 'theme.json')

export function readCachedThemeId(userDataDir: string): ThemeId | null {
  const themeId = record(readJsonFile(cacheFile(userDataDir)))?.['themeId']
  return isThemeId(themeId) ? themeId : null
}

export function writeCachedThemeId(userDataDir: string, themeId: ThemeId | null): void {
  replaceFile(cacheFile(userDataDir), `${JSON.stringify({ themeId })}\n`)
}

export interface WindowTheme {
  themeId: ThemeId
  backgroundColor: string
  /** What menus, dialogs and the title bar follow, and the preference that the page sees. */
  themeSource: ThemeSource
}

export function resolveWindowTheme(userDataDir: string, prefersDark: boolean): WindowTheme {
  const cached = readCachedThemeId(userDataDir)
  const themeId = resolveThemeId(cached, null, prefersDark)
  return { themeId, backgroundColor: themeBackground(themeId), themeSource: cached ? sourceOf(cached) : 'system' }
}

/** The controls that Windows draws leave the last line free, where the page's top bar has its divider. */
export const titleBarOverlayFor = (themeId: ThemeId): TitleBarOverlay => ({
  color: '#00000000',
  symbolColor: THEME_FOREGROUNDS[themeId],
  height: TITLE_BAR_HEIGHT - 1,
})

/** The page's choice; null follows the system, and anything but a theme is ignored. */
export function setTheme(shell: Shell, choice: unknown): void {
  if (choice !== null && !isThemeId(choice)) return
  const userDataDir = shell.userDataDir()
  writeCachedThemeId(userDataDir, choice)
  shell.setThemeSource(choice ? sourceOf(choice) : 'system') // first, since it decides what the system prefers
  const { themeId, backgroundColor } = resolveWindowTheme(userDataDir, shell.prefersDark())
  for (const window of shell.windows()) window.setColors(backgroundColor, titleBarOverlayFor(themeId))
}

const sourceOf = (themeId: ThemeId): ThemeSource => (themeIsDark(themeId) ? 'dark' : 'light')
