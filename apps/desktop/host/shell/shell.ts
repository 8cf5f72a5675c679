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
  locales(): { system: string; preferred: string[] }
  setIdentity(identity: Identity): void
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
  setMenu(template: () => MenuItem[]): void

  createWindow(options: WindowOptions): ShellWindow
  windows(): ShellWindow[]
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

  quit(): void
  exit(code: number): void
}

export interface ShellWindow {
  readonly id: number
  isDestroyed(): boolean
  isLoading(): boolean
  info(): Promise<{ bounds: Rect; focused: boolean; title: string; url: string }>
  send(channel: string, payload: unknown): void
  runScript(code: string, userGesture: boolean): Promise<unknown>
  sendInput(event: BridgeInputEvent): Promise<void>
  capture(region?: Rect): Promise<BridgeImage>
  popupMenu(x: number, y: number): void
  setColors(background: string, symbolColor: string): void
  focus(): void
  focusPage(): void
  onConsole(listener: (text: string) => void): void
  /** Lets the page veto: it asks the user, who may stay. */
  close(): Promise<'closed' | 'stayed'>
}

export interface ShellEvents {
  'open-url': (url: string) => void
  'second-instance': (argv: string[]) => void
  activate: () => void
  'all-closed': () => void
  /** `hold` keeps the application running until `quit` is called again. */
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

export interface WindowOptions {
  width: number
  height: number
  minWidth: number
  minHeight: number
  title: string
  background: string
  symbolColor: string
  icon?: string
  /** File of the script that defines the page's bridge object. */
  bridgeScript: string
  pageArgs: string[]
  pageUrl: string
  /** Whether an address belongs to the application; only there does the page get the bridge object. */
  accepts(url: string): boolean
}

/** Who called a channel, for the test that it was the application's own page. */
export interface Caller {
  window: ShellWindow | null
  url: string
  mainFrame: boolean
}

export interface MenuItem {
  id?: string
  label?: string
  accelerator?: string
  role?: string
  type?: 'separator'
  submenu?: MenuItem[]
  click?: () => void
}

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
