import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import type { Protocol } from 'devtools-protocol'
import { messageOf } from '@orvenix/common/message-of'
import { readJsonFile, replaceFile } from '@orvenix/common/node/json-file'
import { record } from '@orvenix/common/record'
import type { FirstPage, ThemeSource } from '../shell.ts'
import { BrowserConnection } from './connection.ts'
import { openWith } from './system.ts'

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
  /** The window's page, or null when the browser has ended without one. */
  page: Promise<Protocol.Target.AttachedToTargetEvent | null>
}

/** Starts a browser of our own, with a profile of its own, that shows one page in a window without tabs or address. */
export function startBrowser(settings: BrowserSettings, { width, height, pageUrl }: FirstPage): Browser {
  writePreferences(settings)
  const flags = [
    '--remote-debugging-pipe',
    `--user-data-dir=${settings.profile}`,
    `--class=${settings.windowClass}`,
    `--window-size=${width},${height}`,
    `--enable-features=${settings.features.join()}`,
    '--allow-file-access-from-files', // else the page can't load its own modules and style sheets
    '--enable-unsafe-swiftshader', // else there is no 3D without a graphics card; it is unsafe for pages of others only
    ...(hasGraphicsCard() ? [] : ['--disable-gpu']), // else it looks for one before it draws anything
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-backgrounding-occluded-windows', // else scripts that wait for a frame hang behind another window
    '--disable-component-update',
    '--disable-extensions',
    // Some browsers try out keeping pictures that nothing shows any more: with each change of a large drawing 30 MB more.
    '--disable-features=Translate,MemoryCacheStrongReference',
    '--disable-quic',
    '--disable-sync',
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []), // root can't have the browser's sandbox
    ...(process.env['ORVENIX_BROWSER_FLAGS']?.split(' ') ?? []),
    `--app=${pageUrl}`,
  ]
  const child = spawn(settings.program, flags, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: { ...process.env, ...nativeTheme(settings.themeSource), ...readableNames(settings.profile) },
  })
  const connection = new BrowserConnection(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const ended = new Promise<null>((resolve, reject) => {
    child.once('error', reject)
    void connection.closed.then(() => resolve(null))
  })
  const page = Promise.race([firstPage(connection, (url) => void showElsewhere(settings.program, url)), ended])
  page.catch(() => {}) // whoever creates the window hears of it
  return { process: child, connection, page }
}

/**
 * The first page is ours. Others are new windows that no page may have; developer tools may open. Those that no page has
 * opened are links from the system: a Mac gives them to any browser of the user's kind that runs.
 */
function firstPage(
  connection: BrowserConnection,
  onLink: (url: string) => void,
): Promise<Protocol.Target.AttachedToTargetEvent> {
  const attach = (waitForDebuggerOnStart: boolean) =>
    connection
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart,
        flatten: true,
        filter: [{ type: 'page' }],
      })
      .catch(() => {}) // the browser has ended, which its window notices
  return new Promise((resolve) => {
    let own: string | null = null
    connection.on('Target.attachedToTarget', (target) => {
      const { targetId, url, openerId } = target.targetInfo
      if (own === null) {
        own = targetId
        resolve(target)
        void attach(true) // later pages wait until they are closed, so that nobody sees them
      } else if (url.startsWith('devtools:')) {
        connection.send('Runtime.runIfWaitingForDebugger', undefined, target.sessionId).catch(() => {})
      } else if (own !== targetId) {
        if (!openerId && /^https?:/.test(url)) onLink(url)
        connection.send('Target.closeTarget', { targetId }).catch(() => {})
      }
    })
    void attach(false)
  })
}

/** Opens a link in the user's own profile of the browser. */
async function showElsewhere(program: string, url: string): Promise<void> {
  const failure = await openWith(program, url)
  if (failure) console.error('[shell]', failure)
}

/** Those of Linux are known by their devices: of all makers, below Windows, and with a maker's own driver. */
const hasGraphicsCard = (): boolean =>
  process.platform !== 'linux' || ['dri', 'dxg', 'nvidiactl'].some((device) => existsSync(`/dev/${device}`))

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
  if (JSON.stringify(changed) === JSON.stringify(stored)) return
  try {
    replaceFile(file, JSON.stringify(changed), 0o600)
  } catch (error) {
    console.error('[shell] the window may begin in other colours:', messageOf(error))
  }
}

/**
 * Where the system's language isn't set up, the browser reads names of folders in ASCII alone. With a home such as
 * "/home/Jürgen" its storage then crashes again and again.
 */
function readableNames(profile: string): NodeJS.ProcessEnv {
  if (process.platform !== 'linux' || /^[ -~]*$/.test(profile + homedir())) return {}
  const { stdout } = spawnSync('locale', ['charmap'], { encoding: 'utf8' })
  return stdout?.trim() === 'UTF-8' ? {} : { LC_ALL: 'C.UTF-8' }
}

function nativeTheme(source: ThemeSource): NodeJS.ProcessEnv {
  if (process.platform !== 'linux' || source === 'system') return {}
  return { GTK_THEME: source === 'dark' ? 'Adwaita:dark' : 'Adwaita' }
}
