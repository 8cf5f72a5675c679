import { once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import { isOwnPage } from '../../../bridge/contract/start-script.ts'
import { hasEnded } from '../../child-service.ts'
import { CrashPatience } from '../after-crash.ts'
import type {
  BridgeImage,
  BridgeInputEvent,
  MenuItem,
  Rect,
  ShellWindow,
  ThemeSource,
  WindowOptions,
} from '../shell.ts'
import type { Browser } from './browser.ts'
import { capturePage } from './capture.ts'
import type { PageCommands } from './connection.ts'
import { sendInput } from './input.ts'
import { type MenuTarget, type PageMenu, pageMenu } from './menu.ts'
import { PageLink } from './page-link.ts'

const SETTLED = 150 // ms without a change of size, after which the user has let go of the window's edge
const LEAST_CRASH_CODE = 0xc0000000 // of Windows; other systems name a signal
const SLOWEST_END = 3000 // ms that the browser has for saving before it is killed

/** What a window needs of the application around it. */
export interface WindowHost {
  /** Started already, on the window's page. */
  browser: Browser
  startBrowser(): Browser
  themeSource(): ThemeSource
  menu: PageMenu
  call(window: ShellWindow, channel: string, args: unknown[], url: string): Promise<unknown>
  allows(permission: string, url: string): boolean
  pagePrefersDark(value: boolean): void
  closed(): void
  quit(): void
}

/** The page's tab in the browser, once it is there. */
export interface Session {
  browser: Browser
  page: PageCommands
  targetId: string
  link: PageLink
}

/** A browser of its own with one window, which lives as long as that window. */
export class ChromiumWindow implements ShellWindow {
  readonly id: number
  #options: WindowOptions
  #host: WindowHost
  #browser: Browser
  #session: Promise<Session>
  #link: PageLink | null = null
  #ending = false
  #destroyed = false
  #loading = true
  #drawnInBackground = 0
  #closeListeners = new Set<() => void>()
  #onStayed = () => {}
  #consoleListeners = new Set<(text: string) => void>()
  #crashes = new CrashPatience()

  constructor(id: number, options: WindowOptions, host: WindowHost) {
    this.id = id
    this.#options = options
    this.#host = host
    this.#browser = host.browser
    this.#session = this.#open()
  }

  isDestroyed = () => this.#destroyed
  isLoading = () => this.#loading

  async info() {
    const { browser, targetId, page } = await this.#session
    const [{ bounds }, focused, { targetInfo }] = await Promise.all([
      browser.connection.send('Browser.getWindowForTarget', { targetId }),
      page('Runtime.evaluate', { expression: 'document.hasFocus()', returnByValue: true }),
      browser.connection.send('Target.getTargetInfo', { targetId }),
    ])
    const { left: x = 0, top: y = 0, width = 0, height = 0 } = bounds
    return {
      bounds: { x, y, width, height },
      focused: focused.result.value === true,
      title: this.#options.title,
      url: targetInfo.url,
    }
  }

  send(channel: string, payload: unknown): void {
    this.#link?.notify(channel, payload)
  }

  async runScript(code: string, userGesture: boolean): Promise<unknown> {
    return this.#whileDrawn(async ({ page }) => {
      const { result, exceptionDetails } = await page('Runtime.evaluate', {
        expression: code,
        awaitPromise: true,
        returnByValue: true,
        userGesture,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value as unknown
    })
  }

  async sendInput(event: BridgeInputEvent): Promise<void> {
    const { page } = await this.#session
    await sendInput(page, event)
  }

  async capture(region?: Rect): Promise<BridgeImage> {
    const { page, link } = await this.#session
    return capturePage(page, link, region)
  }

  popupMenu(items: MenuItem[], x: number, y: number): void {
    const menu = pageMenu(items)
    this.#link?.call('showMenu', menu.items, x, y).then(
      (id) => {
        if (typeof id === 'number') menu.choose(id, this.#menuTarget)
      },
      () => {}, // the page was reloaded under the menu
    )
  }

  setColors(): void {
    // The page paints the whole window, and the system its title bar.
  }

  focus(): void {
    void this.#quietly(async ({ browser, targetId, page }) => {
      const { bounds, windowId } = await browser.connection.send('Browser.getWindowForTarget', { targetId })
      if (bounds.windowState === 'minimized') await this.#setWindow({ windowState: 'normal' }, windowId)
      await page('Page.bringToFront')
    })
  }

  focusPage(): void {
    // Keys given to `sendInput` reach the page wherever the focus is, and the window has nothing but the page.
  }

  onConsole(listener: (text: string) => void): void {
    this.#consoleListeners.add(listener)
  }

  onClosed(listener: () => void): () => void {
    const own = () => listener()
    this.#closeListeners.add(own)
    return () => this.#closeListeners.delete(own)
  }

  async close(): Promise<'closed' | 'stayed'> {
    const session = await this.#session.catch(() => null)
    if (!session || this.#destroyed) return 'closed'
    return new Promise((resolve) => {
      this.onClosed(() => resolve('closed'))
      this.#onStayed = () => resolve('stayed')
      session.page('Page.close').catch(() => {}) // it may end before it answers
    })
  }

  /** Ends the browser without asking the page. */
  destroy(): void {
    this.#ending = true
    this.#browser.process.kill()
  }

  /** Ends the browser without asking the page either, but lets it save what the page has stored in the last seconds. */
  end(): void {
    this.#ending = true
    this.#browser.connection.send('Browser.close').catch(() => {})
    setTimeout(() => this.destroy(), SLOWEST_END).unref()
  }

  setThemeSource(source: ThemeSource): void {
    void this.#quietly(({ page }) => showTheme(page, source))
  }

  /** Runs an action of the start script for a dialog or the clipboard. */
  async inPage<T>(action: (session: Session) => Promise<T>): Promise<T> {
    return action(await this.#session)
  }

  #open(): Promise<Session> {
    const session = this.#reachPage()
    session.catch((error: unknown) => {
      if (!this.#ending) console.error('[shell] the window could not be opened:', error)
      this.#end()
    })
    return session
  }

  /** A browser of an earlier run that was killed may still hold the profile for a moment: then ours ends at once. */
  async #reachPage(): Promise<Session> {
    for (let attempt = 1; ; attempt++) {
      const browser = this.#browser
      const target = await browser.page
      if (target) {
        void browser.connection.closed.then(() => this.#browserEnded(browser))
        return this.#connect(browser, target)
      }
      if (this.#ending || attempt === 20) throw new Error('The browser ends as soon as it is started.')
      await delay(250)
      this.#browser = this.#host.startBrowser()
    }
  }

  /** The user has closed the window, or else the browser has crashed and a new one takes its place. */
  async #browserEnded({ process }: Browser): Promise<void> {
    if (!hasEnded(process)) await once(process, 'exit')
    const crashed = process.signalCode !== null || Number(process.exitCode) >= LEAST_CRASH_CODE
    if (!crashed || this.#ending || this.#destroyed || !this.#crashes.mayComeBack()) return this.#end()
    console.error(`[shell] the browser has crashed (${process.signalCode ?? process.exitCode}); starting it again`)
    this.#loading = true
    this.#browser = this.#host.startBrowser()
    this.#session = this.#open()
  }

  #loaded(): void {
    this.#loading = false
    this.#crashes.isBack()
  }

  /** The page is loading meanwhile, or has loaded: it waits for its bridge object. */
  async #connect(browser: Browser, target: Protocol.Target.AttachedToTargetEvent): Promise<Session> {
    const { connection } = browser
    const { sessionId } = target
    const { targetId } = target.targetInfo
    const page: PageCommands = (command, params) => connection.send(command, params, sessionId)
    const link = new PageLink(page, this.#options, {
      started: () => this.#loaded(),
      call: (channel, args, url) => this.#host.call(this, channel, args, url),
      prefersDark: (value) => this.#host.pagePrefersDark(value),
      openLink: (url) => this.#options.openLink(url),
      chooseMenuItem: (id) => this.#host.menu.choose(id, this.#menuTarget),
    })
    this.#watch(browser, page, targetId)
    this.#link = link
    await link.install(connection, this.#host.menu.items)
    await Promise.all([
      page('Page.enable'),
      page('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
      showTheme(page, this.#host.themeSource()),
      this.#grantPermissions(browser),
      connection.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }), // else none completes
    ])
    return { browser, page, targetId, link }
  }

  #watch({ connection }: Browser, page: PageCommands, targetId: string): void {
    connection.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const foreign = frameId === targetId && !isOwnPage(this.#options.pageUrl, request.url)
      const decision = foreign
        ? page('Fetch.failRequest', { requestId, errorReason: 'Aborted' }) // the window keeps its page
        : page('Fetch.continueRequest', { requestId })
      decision.catch(() => {})
    })
    connection.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === targetId) this.#loading = true
    })
    connection.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === targetId) this.#loaded()
    })
    connection.on('Target.detachedFromTarget', (target) => {
      // On a Mac a browser goes on without a window.
      if (target.targetId === targetId) connection.send('Browser.close').catch(() => {})
    })

    connection.on('Inspector.targetCrashed', () => {
      if (this.#crashes.mayComeBack()) void this.#quietly(() => page('Page.reload'))
    })

    connection.on('Page.javascriptDialogClosed', ({ result }) => {
      if (!result) this.#onStayed() // the browser has asked about unsaved work by itself
    })

    let resized: NodeJS.Timeout | undefined
    connection.on('Page.frameResized', () => {
      clearTimeout(resized)
      resized = setTimeout(() => void this.#quietly(() => this.#keepLeastSize()), SETTLED)
    })

    let logged = 0
    connection.on('Runtime.consoleAPICalled', ({ args }) => {
      for (const listener of this.#consoleListeners) {
        listener(args.map((arg) => String(arg.value ?? arg.description ?? '')).join(' '))
      }
      // The browser keeps every logged object for us, so a page that logs much would grow for ever.
      if (++logged % 100 === 0) page('Runtime.discardConsoleEntries').catch(() => {})
    })
  }

  async #grantPermissions({ connection }: Browser): Promise<void> {
    const { pageUrl } = this.#options
    await connection.send('Browser.grantPermissions', { permissions: [] }) // refuses everything without asking
    if (!this.#host.allows('audioCapture', pageUrl)) return
    const origin = pageUrl.startsWith('file:') ? 'file://' : new URL(pageUrl).origin
    await connection.send('Browser.grantPermissions', { permissions: ['audioCapture'], origin })
  }

  async #keepLeastSize(): Promise<void> {
    const { browser, targetId } = await this.#session
    const { bounds, windowId } = await browser.connection.send('Browser.getWindowForTarget', { targetId })
    const width = Math.max(bounds.width ?? 0, this.#options.minWidth)
    const height = Math.max(bounds.height ?? 0, this.#options.minHeight)
    if (bounds.windowState !== 'normal' || (width === bounds.width && height === bounds.height)) return
    await this.#setWindow({ width, height }, windowId)
  }

  async #setWindow(bounds: Protocol.Browser.Bounds, windowId: number): Promise<void> {
    const { browser } = await this.#session
    await browser.connection.send('Browser.setWindowBounds', { windowId, bounds })
  }

  /** A minimised page draws nothing, and scripts that wait for a frame would wait for ever. */
  async #whileDrawn<T>(action: (session: Session) => Promise<T>): Promise<T> {
    const session = await this.#session
    const { browser, targetId, page } = session
    const { bounds } = await browser.connection.send('Browser.getWindowForTarget', { targetId })
    if (bounds.windowState !== 'minimized') return action(session)
    if (this.#drawnInBackground++ === 0) await page('Emulation.setFocusEmulationEnabled', { enabled: true })
    try {
      return await action(session)
    } finally {
      if (--this.#drawnInBackground === 0) await page('Emulation.setFocusEmulationEnabled', { enabled: false })
    }
  }

  #menuTarget: MenuTarget = {
    press: (event) => this.sendInput(event),
    minimize: () =>
      void this.#quietly(async ({ browser, targetId }) => {
        const { windowId } = await browser.connection.send('Browser.getWindowForTarget', { targetId })
        await this.#setWindow({ windowState: 'minimized' }, windowId)
      }),
    quit: () => this.#host.quit(),
  }

  /** For what nobody waits for: the window may close in the middle of it. */
  async #quietly(action: (session: Session) => Promise<unknown>): Promise<void> {
    try {
      await action(await this.#session)
    } catch (error) {
      if (!this.#destroyed) console.error('[shell]', error)
    }
  }

  #end(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    this.#browser?.process.kill()
    for (const listener of this.#closeListeners) listener()
    this.#host.closed()
  }
}

const showTheme = (page: PageCommands, source: ThemeSource): Promise<void> =>
  page('Emulation.setEmulatedMedia', {
    features: source === 'system' ? [] : [{ name: 'prefers-color-scheme', value: source }],
  })
