/*
 * Implements the host's `Shell` on top of an installed browser that this process starts and talks
 * to. Handlers, permission policy, menu and identity are collected first and used once a window
 * exists. `expectWindow` can start the browser early, and `createWindow` then takes it over;
 * requests of the page come back through the window's `call` to the handlers. There is at most one
 * window, and closing it, quitting and signals from outside share the state in `#closing` and
 * `#signalledAt`.
 */
import { EventEmitter } from 'node:events'
import { join, resolve } from 'node:path'
import type { PageAnswer, PageQuestion } from '../../bridge/contract/start-script.ts'
import { findBrowser } from '@orvenix/common/node/browser'
import { platformAppDataDir } from '@orvenix/common/node/folders'
import { readJsonFile } from '@orvenix/common/node/json-file'
import { createTaskQueue } from '@orvenix/common/tasks'
import { explicitUserDataDir } from '../user-data.ts'
import { type Browser, startBrowser } from './chromium/browser.ts'
import { chooseFiles, chooseFolder, copyText } from './chromium/dialogs.ts'
import { lockInstance } from './chromium/instance-lock.ts'
import { pageMenu } from './chromium/menu.ts'
import { downloadsFolder, openWith, openWithSystem, sessionLanguages } from './chromium/system.ts'
import { registerScheme } from './chromium/url-scheme.ts'
import { ChromiumWindow } from './chromium/window.ts'
import type {
  Caller,
  FileFilter,
  FirstPage,
  Identity,
  MenuItem,
  Question,
  Shell,
  ShellEvents,
  ShellWindow,
  ThemeSource,
  WindowOptions,
} from './shell.ts'

const SAME_SIGNAL = 1000 // ms; Ctrl+C reaches every program of a terminal, and those that started us pass it on as well

type Handler = (caller: Caller, ...args: unknown[]) => unknown

/** A plain Node process that shows its window through an installed Chromium, Chrome or Edge. */
export class ChromiumShell implements Shell {
  readonly kind = 'chromium'
  readonly packaged = false
  readonly version: string
  readonly resourcesDir: string
  readonly launcher: { executable: string; appDir: string }

  #identity: Identity
  #features: string[] = []
  #events = new EventEmitter()
  #handlers = new Map<string, Handler>()
  /**
   * Until a policy is set, every permission is refused.
   */
  #allows: (permission: string, url: string) => boolean = () => false
  #menu = pageMenu([])
  #program = findBrowser()
  /** The browser of a window that is still to be created. */
  #expected: Browser | null = null
  #window: ChromiumWindow | null = null
  #windowsMade = 0
  #themeSource: ThemeSource = 'system'
  /**
   * What the page last reported; it counts as light until then.
   */
  #systemIsDark = false
  /**
   * Has to stand before `#isReady`: that promise's executor runs at once and assigns this private
   * field, which would throw if the field didn't exist yet.
   */
  #becomeReady = () => {}
  #isReady = new Promise<void>((resolve) => {
    this.#becomeReady = resolve
  })
  #closing = false
  #signalledAt = 0
  /**
   * Choosers and questions share this queue; copying text doesn't go through it.
   */
  #oneDialog = createTaskQueue()

  constructor() {
    // The path with which Node was started must be the application's folder, for `package.json`
    // and the resources are looked up in it.
    const appDir = resolve(process.argv[1] ?? '.')
    const about = readJsonFile(join(appDir, 'package.json')) as { version: string; productName: string } | null
    this.version = about?.version ?? '0.0.0'
    this.resourcesDir = join(appDir, 'resources')
    this.launcher = { executable: process.execPath, appDir }
    const chosen = explicitUserDataDir()
    this.#identity = { name: about?.productName ?? 'Tallvine', userDataDir: chosen ? resolve(chosen) : undefined }
    // A listener takes away Node's usual end on these signals, so `#endFromOutside` has to bring
    // it about.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.#endFromOutside())
  }

  appDataDir = () => platformAppDataDir(process.env, process.platform)
  /**
   * Worked out at each call: without a folder of its own, a new name from `setIdentity` also moves
   * the data. The identity must therefore be set before the lock or the browser uses this folder.
   */
  userDataDir = () => this.#identity.userDataDir ?? join(this.appDataDir(), this.#identity.name ?? '')
  downloadsDir = () => downloadsFolder()
  locales = () => sessionLanguages(process.env)

  setIdentity(identity: Identity): void {
    // Keys that are left out keep their value, but a key that is present with undefined would
    // erase it. A caller who wants to keep the user's folder must omit `userDataDir`.
    Object.assign(this.#identity, identity)
  }

  setDockIcon(): void {
    // The dock shows the browser, whose icon is its own.
  }

  enableFeature(name: string): void {
    this.#features.push(name)
  }

  registerScheme(scheme: string, executable = process.execPath, args: string[] = [this.launcher.appDir]): void {
    registerScheme(scheme, this.#identity.name ?? scheme, [executable, ...args])
  }

  lockInstance(): Promise<boolean> {
    return lockInstance(this.userDataDir(), process.argv, (argv) => {
      // A second start may come while this one is still starting. Its arguments wait until `ready`
      // has succeeded.
      void this.#isReady.then(() => this.#events.emit('second-instance', argv))
    })
  }

  async ready(): Promise<void> {
    if (!hasDisplay()) throw new Error('There is no display to open a window on.')
    if (!this.#program) throw new Error('No browser was found: install Chromium or name one in ORVENIX_BROWSER.')
    this.#becomeReady()
  }

  on<K extends keyof ShellEvents>(event: K, listener: ShellEvents[K]): void {
    this.#events.on(event, listener)
  }

  handle(channel: string, handler: Handler): void {
    // A channel has one handler; a later one replaces it.
    this.#handlers.set(channel, handler)
  }

  setPermissionPolicy(allows: (permission: string, url: string) => boolean): void {
    this.#allows = allows
  }

  setMenu(items: MenuItem[]): void {
    // A window gets the menu when it is created, so this has to come before `createWindow`.
    this.#menu = pageMenu(items)
  }

  expectWindow(page: FirstPage): void {
    if (!hasDisplay() || !this.#program) return // `ready` says so
    const browser = this.#startBrowser(page)
    this.#expected = browser
    // Waits until the page has been shown and the connection has closed again. If `createWindow`
    // has taken the browser by then, `#expected` has changed and the window reports its own end.
    void Promise.all([browser.page, browser.connection.closed]).then(([shown]) => {
      if (this.#expected !== browser || !shown) return
      this.#expected = null // the user has closed it already
      this.#events.emit('all-closed')
    })
  }

  createWindow(options: WindowOptions): ShellWindow {
    if (this.#window) throw new Error('There can be only one window.')
    const expected = this.#expected
    // Cleared so that the watcher in `expectWindow` leaves this browser alone and a later window
    // starts a new one.
    this.#expected = null
    this.#window = new ChromiumWindow(++this.#windowsMade, options, {
      browser: expected ?? this.#startBrowser(options),
      startBrowser: () => this.#startBrowser(options),
      themeSource: () => this.#themeSource,
      menu: this.#menu,
      // Being async, it turns a missing handler or one that throws into a rejection.
      call: async (window, channel, args, url) => {
        const handler = this.#handlers.get(channel)
        if (!handler) throw new Error(`Nothing answers "${channel}".`)
        return handler({ window, url, mainFrame: true }, ...args)
      },
      allows: (permission, url) => this.#allows(permission, url),
      pagePrefersDark: (value) => {
        // Under a forced theme the page's preference says nothing about the system, so the last
        // known value stays.
        if (this.#themeSource === 'system') this.#systemIsDark = value
      },
      closed: () => {
        this.#window = null
        // While `#quit` waits for the window it goes on by itself, and the event would announce
        // the same end twice.
        if (!this.#closing) this.#events.emit('all-closed')
      },
      quit: () => this.quit(),
    })
    return this.#window
  }

  windows = () => (this.#window ? [this.#window] : [])
  /**
   * The only window counts as focused even when another program is in front.
   */
  focusedWindow = () => this.#window

  prefersDark(): boolean {
    return this.#themeSource === 'system' ? this.#systemIsDark : this.#themeSource === 'dark'
  }

  setThemeSource(source: ThemeSource): void {
    this.#themeSource = source
    this.#window?.setThemeSource(source)
  }

  async pickFolder({ title }: { title: string }): Promise<string | null> {
    return this.#oneDialog(() => chooseFolder(title, (question) => this.#askInPage(question)))
  }

  async pickFiles({ multiple, filters = [] }: { multiple: boolean; filters?: FileFilter[] }): Promise<string[]> {
    // Without a window nothing can be chosen, which gives an empty list.
    return this.#oneDialog(() => this.#window?.inPage((page) => chooseFiles(page, multiple, filters)) ?? [])
  }

  async ask(question: Question): Promise<number> {
    return this.#oneDialog(async () => (await this.#askInPage(question)).button)
  }

  async copyText(text: string): Promise<void> {
    await this.#window?.inPage((page) => copyText(page, text))
  }

  async openExternal(url: string): Promise<void> {
    const failure = await openWithSystem(url)
    // A system without a usual browser still has the one that shows this window: it opens links in the user's own profile.
    if (failure && (!this.#program || (await openWith(this.#program, url)))) throw new Error(failure)
  }

  openPath = (path: string) => openWithSystem(path)

  quit(): void {
    void this.#quit()
  }

  exit(code: number): never {
    this.#window?.destroy()
    // A browser that no window has taken over yet would otherwise outlive this process.
    this.#expected?.process.kill()
    process.exit(code)
  }

  async #quit(): Promise<void> {
    if (this.#closing) return
    this.#closing = true
    const answer = await this.#window?.close()
    // Reset before the answer is looked at, so that a user who chose to stay can quit later.
    this.#closing = false
    if (answer === 'stayed') return
    let held = false
    // `emit` runs its listeners before it returns, so `held` is settled on the next line. Whoever
    // holds the end has to quit or exit later.
    this.#events.emit('before-quit', () => {
      held = true
    })
    if (held) return
    this.#events.emit('quit')
    this.exit(0)
  }

  #startBrowser(page: FirstPage): Browser {
    if (!this.#program) throw new Error('The window program is not ready.')
    const settings = {
      program: this.#program,
      profile: join(this.userDataDir(), 'browser'),
      windowClass: this.#identity.windowClass ?? this.#identity.name ?? '',
      features: this.#features,
      themeSource: this.#themeSource,
    }
    return startBrowser(settings, page)
  }

  /** Who ends the process from outside waits for no answer: the page isn't asked, and a second signal ends it at once. */
  #endFromOutside(): void {
    // A signal 300 ms after the first is taken for the same one and ignored; one after 1500 ms
    // ends the process with code 1.
    if (!this.#signalledAt) {
      this.#signalledAt = Date.now()
      this.#window?.end()
      this.quit()
    } else if (Date.now() - this.#signalledAt > SAME_SIGNAL) {
      this.exit(1)
    }
  }

  #askInPage = async (question: PageQuestion): Promise<PageAnswer> => {
    // Without a window, or when the page fails to answer, the question counts as cancelled.
    const unanswered = { button: question.cancelId, text: '' }
    return this.#window?.inPage(({ link }) => link.call('ask', question)).catch(() => unanswered) ?? unanswered
  }
}

const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY'])
