import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { coreHome } from '@orvenix/common/node/folders'
import { readJsonFile, replaceFile } from '@orvenix/common/node/json-file'
import { record } from '@orvenix/common/record'

/** What the host itself has to know before there is a core service that could tell its settings. */
export interface DesktopPrefs {
  localAuth?: boolean
  errorReporting?: boolean
}

const fileIn = (userDataDir: string) => join(userDataDir, 'desktop-prefs.json')

export function readDesktopPrefs(userDataDir: string): DesktopPrefs {
  const { localAuth, errorReporting } = record(readJsonFile(fileIn(userDataDir))) ?? {}
  return {
    ...(typeof localAuth === 'boolean' && { localAuth }),
    ...(typeof errorReporting === 'boolean' && { errorReporting }),
  }
}

/** Changes the given preferences. All others stay, also those that only a later release knows. */
export function writeDesktopPrefs(userDataDir: string, changes: DesktopPrefs): void {
  const file = fileIn(userDataDir)
  replaceFile(file, JSON.stringify({ ...record(readJsonFile(file)), ...changes }, null, 2))
}

const localModeMarker = () => join(coreHome(), '.orvenix-dev')

/** Local sign-in is for developers; in an installed application the marker file allows it. */
export const localAuthAllowed = (packaged: boolean): boolean => !packaged || existsSync(localModeMarker())

export function localAuthEnabled(userDataDir: string, byDefault: boolean): boolean {
  const enabled = readDesktopPrefs(userDataDir).localAuth ?? byDefault
  if (enabled) ensureLocalModeMarker()
  return enabled
}

export function ensureLocalModeMarker(): void {
  const marker = localModeMarker()
  if (existsSync(marker)) return
  try {
    const now = new Date().toISOString()
    mkdirSync(coreHome(), { recursive: true, mode: 0o700 }) // the core service will keep its private files there
    replaceFile(marker, `created by the orvenix desktop app when local mode was enabled ${now}\n`)
  } catch (error) {
    console.warn('[main] local mode could not be marked as allowed:', error)
  }
}
