/**
 * What the host needs of the program that draws its window. Two adapters stand behind it: Electron, and an installed
 * Chromium that the host drives itself.
 */
export interface Shell {
  readonly kind: 'electron' | 'chromium'
  readonly packaged: boolean
  readonly version: string
  /** The folder of what ships beside the program. */
  readonly resourcesDir: string
  /** How this program was started; `appDir` only in a development run. */
  readonly launcher: { executable: string; appDir: string | null }

  appDataDir(): string
  userDataDir(): string
  downloadsDir(): string
  locales(): { system: string; preferred: string[] }
  setIdentity(identity: Identity): void
  /** Does nothing where there is no dock. */
  setDockIcon(file: string): void
  /** Before `ready`. */
  enableFeature(name: string): void
  registerScheme(scheme: string, executable?: string, args?: string[]): void
  /** False when another instance runs: it has received this one's arguments, and this one should quit. */
  lockInstance(): Promise<boolean>
  /** Fails with a clear sentence when no window can be shown. */
  ready(): Promise<void>

  on<K extends keyof ShellEvents>(event: K, listener: ShellEvents[K]): void
  handle(channel: string, handler: (caller: Caller, ...args: unknown[]) => unknown): void
  setPermissionPolicy(allows: (permission: string, url: string) => boolean): void
  setMenu(items: MenuItem[]): void

  /** A window with these options is about to be created: a shell that needs a program for it starts that already. */
  expectWindow(options: FirstPage): void
  createWindow(options: WindowOptions): ShellWindow
  /** The windows that live, in the order of their making. */
  windows(): ShellWindow[]
  focusedWindow(): ShellWindow | null
  prefersDark(): boolean
  setThemeSource(source: ThemeSource): void

  pickFolder(options: { title: string; parent: ShellWindow | null }): Promise<string | null>
  pickFiles(options: { multiple: boolean; filters?: FileFilter[]; parent: ShellWindow | null }): Promise<string[]>
  /** The index of the chosen button. */
  ask(options: Question): Promise<number>
  copyText(text: string): Promise<void>
  openExternal(url: string): Promise<void>
  /** An empty text, or why the path could not be opened. */
  openPath(path: string): Promise<string>

  /** Closes every window first. Where a page vetoes and the user stays, nothing else happens. */
  quit(): void
  /** Ends at once, without asking and without the events of quitting. */
  exit(code: number): void
}

export interface ShellWindow {
  readonly id: number
  isDestroyed(): boolean
  /** Whether the page is still loading, and would not hear what it is sent. */
  isLoading(): boolean
  info(): Promise<{ bounds: Rect; focused: boolean; title: string; url: string }>
  send(channel: string, payload: unknown): void
  runScript(code: string, userGesture: boolean): Promise<unknown>
  sendInput(event: BridgeInputEvent): Promise<void>
  /** The page, or a part of it, as it looks after its next repaint. */
  capture(region?: Rect): Promise<BridgeImage>
  popupMenu(items: MenuItem[], x: number, y: number): void
  setColors(background: string, titleBar: TitleBarOverlay): void
  /** Brings the window to the front, also out of the task bar. */
  focus(): void
  focusPage(): void
  onConsole(listener: (text: string) => void): void
  /** Gives the function that takes the listener away again. */
  onClosed(listener: () => void): () => void
  /** Lets the page veto: it asks the user, who may stay. */
  close(): Promise<'closed' | 'stayed'>
}

export interface ShellEvents {
  'open-url': (url: string) => void
  /** The whole command line of the other instance. None comes before `ready`. */
  'second-instance': (argv: string[]) => void
  activate: () => void
  /** The user has closed the last window; not sent while the application quits. */
  'all-closed': () => void
  /** All windows are closed. `hold` keeps the application running until `quit` is called again. */
  'before-quit': (hold: () => void) => void
  quit: () => void
}

export interface Identity {
  name?: string
  userDataDir?: string
  appUserModelId?: string
  desktopName?: string
  windowClass?: string
}

export interface FirstPage {
  width: number
  height: number
  /** The only page that the window shows and that gets the bridge object; with a server, all of that server's. */
  pageUrl: string
}

export interface WindowOptions extends FirstPage {
  minWidth: number
  minHeight: number
  /** Stays, whatever title the page gives itself. */
  title: string
  background: string
  titleBar: TitleBarOverlay
  icon?: string
  /** File of the script that defines the page's bridge object. */
  bridgeScript: string
  pageArgs: string[]
  /** The page asked for a new window, which it never gets. */
  openLink(url: string): void
}

/** The window controls that Windows draws over the page. */
export interface TitleBarOverlay {
  color: string
  symbolColor: string
  height: number
}

/** Who called a channel, for the test that it was the application's own page. */
export interface Caller {
  window: ShellWindow | null
  url: string
  mainFrame: boolean
}

export interface MenuItem {
  label?: string
  accelerator?: string
  role?: MenuRole
  type?: 'separator'
  submenu?: MenuItem[]
  click?: () => void
}

/** Items and menus that the system words and carries out itself. */
export type MenuRole =
  | 'appMenu'
  | 'editMenu'
  | 'windowMenu'
  | 'close'
  | 'quit'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'

export interface BridgeInputEvent {
  type: 'mouseMove' | 'mouseDown' | 'mouseUp' | 'keyDown' | 'char' | 'keyUp'
  x?: number
  y?: number
  button?: 'left' | 'right' | 'middle'
  clickCount?: number
  keyCode?: string
  modifiers?: ('meta' | 'control' | 'alt' | 'shift')[]
}

export interface BridgeImage {
  width: number
  height: number
  resize(width: number, height: number): Promise<BridgeImage>
  encode(type: 'png' | 'jpeg', quality: number): Promise<Buffer>
}

export interface Question {
  title?: string
  message: string
  detail?: string
  buttons: string[]
  defaultId: number
  cancelId: number
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export type ThemeSource = 'system' | 'light' | 'dark'
export type Rect = { x: number; y: number; width: number; height: number }
