import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { readJsonFile, replaceFile } from '@orvenix/common/node/json-file'
import { record } from '@orvenix/common/record'
import type { ThemeSource, WindowOptions } from '../shell.ts'
import { BrowserConnection } from './connection.ts'

export interface BrowserSettings {
  program: string
  profile: string
  windowClass: string
  features: string[]
  themeSource: ThemeSource
}

export interface Browser {
  process: ChildProcess
  connection: BrowserConnection
}

/** Starts a browser of our own, with a profile of its own, that shows one window without tabs or address. */
export function startBrowser(settings: BrowserSettings, options: WindowOptions): Browser {
  writePreferences(settings)
  const { title, background, width, height } = options
  // The page itself follows only when its start script is in place; until then the window has its title and colour.
  const startPage = `<title>${title}</title><body bgcolor=${background}>`
  const flags = [
    '--remote-debugging-pipe',
    `--user-data-dir=${settings.profile}`,
    `--class=${settings.windowClass}`,
    `--window-size=${width},${height}`,
    `--enable-features=${settings.features.join()}`,
    '--allow-file-access-from-files', // else the page can't load its own modules and style sheets
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-extensions',
    '--disable-features=Translate',
    '--disable-quic',
    '--disable-sync',
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []), // root can't have the browser's sandbox
    ...(process.env['ORVENIX_BROWSER_FLAGS']?.split(' ') ?? []),
    `--app=data:text/html,${encodeURIComponent(startPage)}`,
  ]
  const child = spawn(settings.program, flags, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: { ...process.env, ...nativeTheme(settings.themeSource) },
  })
  const connection = new BrowserConnection(child.stdio[3] as Writable, child.stdio[4] as Readable)
  return { process: child, connection }
}

/** The browser reads its colours before it listens to anybody. */
function writePreferences({ profile, themeSource }: BrowserSettings): void {
  const file = join(profile, 'Default', 'Preferences')
  const stored = record(readJsonFile(file)) ?? {}
  const part = (parent: unknown, name: string) => record(record(parent)?.[name])
  const changed = {
    ...stored,
    browser: {
      ...part(stored, 'browser'),
      theme: { ...part(stored['browser'], 'theme'), color_scheme2: { system: 0, light: 1, dark: 2 }[themeSource] },
    },
    extensions: {
      ...part(stored, 'extensions'),
      theme: { ...part(stored['extensions'], 'theme'), system_theme: 0 },
    },
    download: { ...part(stored, 'download'), prompt_for_download: true },
  }
  if (JSON.stringify(changed) !== JSON.stringify(stored)) replaceFile(file, JSON.stringify(changed), 0o600)
}

function nativeTheme(source: ThemeSource): NodeJS.ProcessEnv {
  if (process.platform !== 'linux' || source === 'system') return {}
  return { GTK_THEME: source === 'dark' ? 'Adwaita:dark' : 'Adwaita' }
}
