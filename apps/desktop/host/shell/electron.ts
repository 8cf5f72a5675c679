/*
 * Carries out the shell's calls and events through Electron's app, window, dialog and session
 * modules. The shell keeps a list of its live windows and uses it to find who sent an IPC call,
 * which window has the focus, and what is left to close on quitting. Each window loads one page,
 * holds it to its own address and reloads it after a crash. Quitting takes two rounds: the first
 * is stopped so that the windows can close, the second reaches the host once none is left.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type * as Electron from 'electron'
import { isOwnPage } from '../../bridge/contract/start-script.ts'
import { windowTitle } from '../../bridge/contract/window-title.ts'
import { CrashPatience } from './after-crash.ts'
import type {
  BridgeImage,
  BridgeInputEvent,
  Caller,
  FileFilter,
  Identity,
  MenuItem,
  Question,
  Rect,
  Shell,
  ShellEvents,
  ShellWindow,
  ThemeSource,
  TitleBarOverlay,
  WindowOptions,
} from './shell.ts'

const REPAINT = 60 // ms between asking for a repaint and the capture

/** The host inside Electron's program. The module is handed in, since importing it elsewhere starts a download. */
export class ElectronShell implements Shell {
  readonly kind = 'electron'
  readonly packaged: boolean
  readonly version: string
  readonly resourcesDir = process.resourcesPath
  readonly launcher: { executable: string; appDir: string | null }

  #electron: typeof Electron
  /**
   * Closing a window replaces this array instead of changing it, so a loop already running over
   * the old one, as in `#closeWindows`, skips nothing.
   */
  #windows: ElectronWindow[] = []
  /**
   * Set while a quit is closing windows, and cleared when the user chooses to stay. Until then a
   * further quit request starts no second loop.
   */
  #closing = false

  constructor(electron: typeof Electron) {
    const { app } = electron
    this.#electron = electron
    this.packaged = app.isPackaged
    this.version = app.getVersion()
    // `process.defaultApp` is set when the plain Electron binary was given the application's path
    // as an argument. Starting the program again then takes that path too; a packaged one needs
    // just its executable.
    this.launcher = { executable: process.execPath, appDir: process.defaultApp ? app.getAppPath() : null }
  }

  appDataDir = () => this.#electron.app.getPath('appData')
  userDataDir = () => this.#electron.app.getPath('userData')
  downloadsDir = () => this.#electron.app.getPath('downloads')
  locales() {
    const { app } = this.#electron
    return { system: app.getSystemLocale(), preferred: app.getPreferredSystemLanguages() }
  }

  setIdentity({ name, userDataDir, appUserModelId, desktopName, windowClass }: Identity): void {
    const { app } = this.#electron
    if (name) app.setName(name)
    if (userDataDir) app.setPath('userData', userDataDir)
    if (appUserModelId) app.setAppUserModelId(appUserModelId)
    if (desktopName && process.platform === 'linux') app.setDesktopName(desktopName)
    if (windowClass) app.commandLine.appendSwitch('class', windowClass)
    app.commandLine.appendSwitch('enable-unsafe-swiftshader') // else there is no 3D without a graphics card
  }

  setDockIcon(file: string): void {
    this.#electron.app.dock?.setIcon(file)
  }

  enableFeature(name: string): void {
    this.#electron.app.commandLine.appendSwitch('enable-features', name)
  }

  registerScheme(scheme: string, executable?: string, args?: string[]): void {
    this.#electron.app.setAsDefaultProtocolClient(scheme, executable, args)
  }

  async lockInstance(): Promise<boolean> {
    return this.#electron.app.requestSingleInstanceLock()
  }

  ready = () => this.#electron.app.whenReady()

  /**
   * With a `window-all-closed` listener in place, Electron no longer quits by itself after the
   * last window, so that decision is the host's. During a quit the event is swallowed, since the
   * windows are then closing for that reason.
   */
  on<K extends keyof ShellEvents>(event: K, listener: ShellEvents[K]): void {
    const { app } = this.#electron
    const heard = listener as (...args: unknown[]) => void
    if (event === 'open-url') {
      app.on('open-url', (opening, url) => {
        opening.preventDefault()
        heard(url)
      })
    } else if (event === 'second-instance') app.on('second-instance', (_event, argv) => heard(argv))
    else if (event === 'activate') app.on('activate', () => heard())
    else if (event === 'all-closed') app.on('window-all-closed', () => this.#closing || heard())
    else if (event === 'quit') app.on('will-quit', () => heard())
    else app.on('before-quit', (quitting) => this.#beforeQuit(quitting, heard))
  }

  handle(channel: string, handler: (caller: Caller, ...args: unknown[]) => unknown): void {
    // The window is found by its web contents, but the address tested is that of the calling
    // frame, so an embedded frame is judged by its own address. A frame that has already gone
    // counts as an empty address.
    this.#electron.ipcMain.handle(channel, ({ sender, senderFrame }, ...args) => {
      const window = this.#windows.find((one) => one.contents === sender) ?? null
      const url = senderFrame?.url ?? ''
      if (!window?.owns(url)) throw new Error('Only the application may call its host.')
      return handler({ window, url, mainFrame: senderFrame === sender.mainFrame }, ...args)
    })
  }

  setPermissionPolicy(allows: (permission: string, url: string) => boolean): void {
    const { defaultSession } = this.#electron.session
    defaultSession.setPermissionRequestHandler((contents, permission, decide) =>
      decide(allows(permission, contents.getURL())),
    )
    // A check can come without web contents, or before they have an address; the requesting origin
    // is judged instead.
    defaultSession.setPermissionCheckHandler((contents, permission, origin) =>
      allows(permission, contents?.getURL() || origin),
    )
  }

  setMenu(items: MenuItem[]): void {
    this.#electron.Menu.setApplicationMenu(this.#electron.Menu.buildFromTemplate(items))
  }

  expectWindow(): void {
    // This program is the one that shows it.
  }

  createWindow(options: WindowOptions): ShellWindow {
    const window = new ElectronWindow(this.#electron, options)
    this.#windows.push(window)
    // Registered before the listener that `close` adds, so the window has left the list by the
    // time `close` resolves. The second round of quitting needs that to find the list empty.
    window.onClosed(() => {
      this.#windows = this.#windows.filter((one) => one !== window)
    })
    return window
  }

  windows = () => this.#windows
  focusedWindow = () => this.#windows.find((window) => window.isFocused()) ?? null
  prefersDark = () => this.#electron.nativeTheme.shouldUseDarkColors

  setThemeSource(source: ThemeSource): void {
    this.#electron.nativeTheme.themeSource = source
  }

  async pickFolder({ title, parent }: { title: string; parent: ShellWindow | null }): Promise<string | null> {
    const [folder] = await this.#open(parent, { title, properties: ['openDirectory', 'createDirectory'] })
    return folder ?? null
  }

  pickFiles(options: { multiple: boolean; filters?: FileFilter[]; parent: ShellWindow | null }): Promise<string[]> {
    const { multiple, filters, parent } = options
    return this.#open(parent, { filters, properties: multiple ? ['openFile', 'multiSelections'] : ['openFile'] })
  }

  async ask(question: Question): Promise<number> {
    // `noLink` keeps Windows from turning the buttons into large command links. The result is an
    // index into `buttons`; dismissing the box gives `cancelId`.
    const box = { type: 'question', noLink: true, ...question } as const
    return (await this.#electron.dialog.showMessageBox(box)).response
  }

  async copyText(text: string): Promise<void> {
    await this.#electron.clipboard.writeText(text)
  }

  openExternal = (url: string) => this.#electron.shell.openExternal(url)
  openPath = (path: string) => this.#electron.shell.openPath(path)
  quit = () => this.#electron.app.quit()
  exit = (code: number) => this.#electron.app.exit(code)

  async #open(parent: ShellWindow | null, options: Electron.OpenDialogOptions): Promise<string[]> {
    const { dialog } = this.#electron
    const { canceled, filePaths } =
      parent instanceof ElectronWindow
        ? await dialog.showOpenDialog(parent.native, options)
        : await dialog.showOpenDialog(options)
    return canceled ? [] : filePaths
  }

  /** Electron announces quitting before it closes the windows; the host hears of it when no page has objected. */
  #beforeQuit(quitting: Electron.Event, heard: (hold: () => void) => void): void {
    if (this.#windows.length === 0) {
      // `hold` has to be called while the listener runs: once the event is delivered,
      // `preventDefault` no longer stops the quit.
      heard(() => quitting.preventDefault())
      return
    }
    // With windows A and B open, this stops the quit and closes A, then B; `#closeWindows` then
    // calls `quit`, which comes back here with an empty list. If the user stays on B, A is already
    // gone and the application runs on.
    quitting.preventDefault()
    if (!this.#closing) void this.#closeWindows()
  }

  async #closeWindows(): Promise<void> {
    this.#closing = true
    // One after the other, so that the pages do not ask the user all at once, and the first
    // refusal leaves the remaining windows untouched.
    for (const window of this.#windows) {
      if ((await window.close()) === 'stayed') {
        this.#closing = false
        return
      }
    }
    this.quit() // still closing: Electron is only now about to say that no window is left
  }
}

class ElectronWindow implements ShellWindow {
  readonly native: Electron.BrowserWindow
  readonly contents: Electron.WebContents
  #electron: typeof Electron
  #options: WindowOptions
  #stayed = new Set<() => void>()

  constructor(electron: typeof Electron, options: WindowOptions) {
    const { width, height, minWidth, minHeight, title, background, titleBar, icon, pageUrl } = options
    this.#electron = electron
    this.#options = options
    // Hidden until the first paint is ready, so no blank window flashes up. On other platforms the
    // conditional parts spread `false`, which adds nothing. The page has no Node and shares no
    // globals with the preload script, so it can use just what that script exposes. Without
    // `backgroundThrottling: false`, Chromium would slow its timers in the background.
    this.native = new electron.BrowserWindow({
      width,
      height,
      minWidth,
      minHeight,
      title,
      icon,
      show: false,
      backgroundColor: background,
      autoHideMenuBar: true,
      ...(process.platform === 'darwin' && {
        titleBarStyle: 'hiddenInset',
        trafficLightPosition: {
          x: 12,
          y: 17,
        },
      }),
      ...(process.platform === 'win32' && {
        titleBarStyle: 'hidden',
        titleBarOverlay: titleBar,
      }),
      webPreferences: {
        preload: options.bridgeScript,
        additionalArguments: options.pageArgs,
        contextIsolation: true,
        sandbox: true,
        nodeIntegration: false,
        webSecurity: true,
        backgroundThrottling: false,
      },
    })
    this.contents = this.native.webContents
    if (process.platform !== 'darwin') this.native.setMenuBarVisibility(false)
    this.native.on('page-title-updated', (event, pageTitle) => {
      event.preventDefault()
      this.native.setTitle(windowTitle(title, pageTitle))
    })
    this.native.once('ready-to-show', () => this.native.show())
    this.#guard()
    void this.native.loadURL(pageUrl)
  }

  get id() {
    return this.native.id
  }

  owns = (url: string) => isOwnPage(this.#options.pageUrl, url)
  isDestroyed = () => this.native.isDestroyed()
  isFocused = () => !this.isDestroyed() && this.native.isFocused()
  isLoading = () => this.contents.isLoadingMainFrame()

  async info() {
    const { native, contents } = this
    return {
      bounds: native.getBounds(),
      focused: native.isFocused(),
      title: native.getTitle(),
      url: contents.getURL(),
    }
  }

  send(channel: string, payload: unknown): void {
    if (!this.isDestroyed()) this.contents.send(channel, payload)
  }

  runScript = (code: string, userGesture: boolean): Promise<unknown> =>
    this.contents.executeJavaScript(code, userGesture)

  async sendInput(event: BridgeInputEvent): Promise<void> {
    this.contents.sendInputEvent(event as Electron.MouseInputEvent | Electron.KeyboardInputEvent)
  }

  async capture(region?: Rect): Promise<BridgeImage> {
    // `invalidate` merely asks for a repaint. Without the wait, the capture could still show the
    // page as it was before. No region means the whole page.
    this.contents.invalidate()
    await delay(REPAINT)
    return bridgeImage(await this.contents.capturePage(region))
  }

  popupMenu(items: MenuItem[], x: number, y: number): void {
    this.#electron.Menu.buildFromTemplate(items).popup({ window: this.native, x, y })
  }

  setColors(background: string, titleBar: TitleBarOverlay): void {
    this.native.setBackgroundColor(background)
    if (process.platform === 'win32') this.native.setTitleBarOverlay(titleBar)
  }

  focus(): void {
    if (this.native.isMinimized()) this.native.restore()
    this.native.focus()
  }

  focusPage = () => this.contents.focus()

  onConsole(listener: (text: string) => void): void {
    this.contents.on('console-message', ({ message }) => listener(message))
  }

  onClosed(listener: () => void): () => void {
    // A new function for each registration, so that the returned one removes exactly this one,
    // even when the same listener was added twice.
    const own = () => listener()
    this.native.on('closed', own)
    return () => {
      if (!this.isDestroyed()) this.native.off('closed', own)
    }
  }

  close(): Promise<'closed' | 'stayed'> {
    // Settles by whichever comes first: the `closed` event, or `#guard` after the user has
    // answered Stay. A page without objections raises no question and goes straight to `closed`.
    // After Stay, a later `closed` changes nothing, as a promise settles once.
    return new Promise((resolve) => {
      const stayed = () => resolve('stayed')
      this.#stayed.add(stayed)
      this.onClosed(() => resolve('closed'))
      this.native.close()
    })
  }

  /** Keeps the window on the application's page, and brings the page back when it has crashed. */
  #guard(): void {
    const { contents, native } = this
    contents.setWindowOpenHandler(({ url }) => {
      this.#options.openLink(url)
      return { action: 'deny' }
    })
    contents.on('will-navigate', (event) => {
      if (!this.owns(event.url)) event.preventDefault()
    })
    // Raised when the page's `beforeunload` objects, on a reload as well as on closing. The box is
    // synchronous because the event must be decided before this handler returns.
    contents.on('will-prevent-unload', (event) => {
      const answer = this.#electron.dialog.showMessageBoxSync(native, {
        type: 'question',
        message: 'Leave app?',
        detail: 'Changes you made may not be saved.',
        buttons: ['Leave', 'Stay'],
        defaultId: 1,
        cancelId: 1,
      })
      if (answer === 0) event.preventDefault() // this prevents the page's objection
      else for (const stayed of this.#stayed) stayed()
      // Both answers end the wait: after Leave, the `closed` event settles the pending calls, and
      // a later Stay must not.
      this.#stayed.clear()
    })
    // One count for the window's whole life, told whenever loading stops. On a crash it decides
    // between a silent reload and asking the user; a clean exit does not reach it.
    const crashes = new CrashPatience()
    contents.on('did-stop-loading', () => crashes.isBack())
    contents.on('render-process-gone', (_event, { reason }) => {
      if (reason === 'clean-exit') return
      if (crashes.mayComeBack()) contents.reload()
      else void this.#offerReload()
    })
  }

  /** What has crashed again at once may do so for ever, and an empty window helps nobody. */
  async #offerReload(): Promise<void> {
    const { response } = await this.#electron.dialog.showMessageBox(this.native, {
      type: 'error',
      message: 'The window has crashed again.',
      buttons: ['Reload', 'Close'],
      defaultId: 0,
      cancelId: 1,
    })
    if (response === 0) this.contents.reload()
    else this.native.close()
  }
}

function bridgeImage(image: Electron.NativeImage): BridgeImage {
  return {
    ...image.getSize(),
    // Wrapped again, so that the smaller image can itself be resized or encoded.
    resize: async (width, height) => bridgeImage(image.resize({ width, height, quality: 'good' })),
    // `quality` matters for JPEG alone; PNG is lossless.
    encode: async (type, quality) => (type === 'png' ? image.toPNG() : image.toJPEG(quality)),
  }
}
