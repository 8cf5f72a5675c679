import type { OpenCatalogIntent, OpenSharedProjectIntent } from '@orvenix/model/links'
import type { UpdateCheckResult, UpdateDownloadState } from '@orvenix/model/releases'

/**
 * What the page may ask of the host: channel, arguments and answer. The host's handlers and the page's bridge object
 * are typed from this table; the host still checks every argument, since any script of the page can send anything.
 */
export interface HostRequests {
  'orvenix:pick-directory'(): string | null
  'orvenix:pick-file'(options: FileChoice): string[]
  'orvenix:core-info'(): CoreInfo
  'orvenix:core-restart'(): void
  'orvenix:show-app-menu'(position?: MenuPosition): void
  'orvenix:local-auth-allowed'(): boolean
  'orvenix:set-local-auth'(enabled: boolean): void
  'orvenix:set-theme'(themeId: string | null): void
  'orvenix:set-error-reporting'(enabled: boolean): void
  'orvenix:set-sentry-user'(user: ErrorReportUser | null): void
  'orvenix:copy-text'(text: string): void
  'orvenix:open-external'(url: string): void
  'orvenix:open-path'(path: string): void
  'orvenix:open-logs'(): void

  'orvenix:speech-status'(language: string): NativeSpeechStatus
  'orvenix:speech-prepare'(language: string, id: string): NativeSpeechStatus
  'orvenix:speech-transcribe'(request: NativeSpeechRequest): { text: string }
  'orvenix:speech-cancel'(id: string): void

  'orvenix:update-status'(): UpdateCheckResult | null
  'orvenix:check-updates'(): UpdateCheckResult
  'orvenix:update-download-state'(): UpdateDownloadState
  'orvenix:download-update'(): UpdateDownloadState
  'orvenix:cancel-update-download'(): void
  'orvenix:open-update'(): string

  'orvenix:pending-open-shared-project'(): OpenSharedProjectIntent | null
  'orvenix:pending-open-catalog'(): OpenCatalogIntent | null

  'orvenix:cad-runtime-state'(): CadRuntimeState
  'orvenix:prepare-cad-runtime'(): CadRuntimeState
  'orvenix:reconnect-cad-runtime'(): CadRuntimeState
  'orvenix:download-cad-runtime'(): CadRuntimeState
  'orvenix:defer-cad-runtime'(): CadRuntimeState
  'orvenix:cancel-cad-runtime'(): CadRuntimeState
}

/** Takes what the page's error reports would otherwise send over the network; not part of the bridge object. */
export const PAGE_REPORTS = 'orvenix:page-reports'

/** What the host tells the page unasked: notice and payload. */
export interface HostNotices {
  'orvenix:core-status': CoreInfo
  'orvenix:menu': MenuCommand
  'orvenix:update-status': UpdateCheckResult
  'orvenix:update-download': UpdateDownloadState
  'orvenix:open-shared-project': OpenSharedProjectIntent
  'orvenix:open-catalog': OpenCatalogIntent
}

/** The global "orvenix" of a page that runs in the desktop application; a page in a browser has none. */
export interface DesktopBridge {
  readonly platform: string
  copyText: (text: string) => Promise<void>
  readonly nativeSpeech: NativeSpeech
  /** The page's zoom; 1 is 100 %. */
  getZoomFactor: () => number
  cadRuntimeState: () => Promise<CadRuntimeState>
  reconnectCadRuntime: () => Promise<CadRuntimeState>
  prepareCadRuntime: () => Promise<CadRuntimeState>
  downloadCadRuntime: () => Promise<CadRuntimeState>
  deferCadRuntime: () => Promise<CadRuntimeState>
  cancelCadRuntime: () => Promise<CadRuntimeState>
  /** Whether the host sends error reports, the page's included. */
  readonly errorReporting: boolean
  readonly sentryTest: boolean
  readonly automationEnabled: boolean
  readonly devBuild: boolean
  /** The page fills the whole window, and the system draws its buttons over it. */
  readonly fillsWindow: boolean
  setTheme: (themeId: string | null) => Promise<void>
  setErrorReporting: (enabled: boolean) => Promise<void>
  setSentryUser: (user: ErrorReportUser | null) => Promise<void>
  coreInfo: () => Promise<CoreInfo>
  showAppMenu: (position?: MenuPosition) => Promise<void>
  onMenu: (callback: (command: string) => void) => Unsubscribe
  /** Resolves once the restart has finished. */
  restartCore: () => Promise<void>
  onCoreStatus: (callback: (info: CoreInfo) => void) => Unsubscribe
  openExternal: (url: string) => Promise<void>
  openPath: (path: string) => Promise<void>
  openLogs: () => Promise<void>
  pickDirectory: () => Promise<string | null>
  pickFile: (options?: FileChoice) => Promise<string[]>
  localAuthAllowed: () => Promise<boolean>
  /** Resolves once the core service has restarted. */
  setLocalAuth: (enabled: boolean) => Promise<void>
  updateStatus: () => Promise<UpdateCheckResult | null>
  checkForUpdates: () => Promise<UpdateCheckResult>
  onUpdateStatus: (callback: (result: UpdateCheckResult) => void) => Unsubscribe
  updateDownloadState: () => Promise<UpdateDownloadState>
  /** Resolves when the download has ended; `onUpdateDownload` tells how far it is. */
  downloadUpdate: () => Promise<UpdateDownloadState>
  cancelUpdateDownload: () => Promise<void>
  /** An empty text when the installer was opened, else why it wasn't. */
  openUpdate: () => Promise<string>
  onUpdateDownload: (callback: (state: UpdateDownloadState) => void) => Unsubscribe
  pendingOpenSharedProject: () => Promise<OpenSharedProjectIntent | null>
  onOpenSharedProject: (callback: (intent: OpenSharedProjectIntent) => void) => Unsubscribe
  pendingOpenCatalog: () => Promise<OpenCatalogIntent | null>
  onOpenCatalog: (callback: (intent: OpenCatalogIntent) => void) => Unsubscribe
}

export interface NativeSpeech {
  status: (language: string) => Promise<NativeSpeechStatus>
  prepare: (language: string, id: string) => Promise<NativeSpeechStatus>
  transcribe: (request: NativeSpeechRequest) => Promise<{ text: string }>
  cancel: (id: string) => Promise<void>
}

/** Removes one listener; calling it again does nothing. */
export type Unsubscribe = () => void

/** Where the page reaches the core service: both null unless its state is "ready". */
export interface CoreInfo {
  url: string | null
  token: string | null
  status: CoreSupervisorStatus
}

export interface CoreSupervisorStatus {
  state: 'starting' | 'restarting' | 'ready' | 'crashed' | 'stopped'
  port?: number
  pid?: number
  /** The host follows a core service that it didn't start. */
  attached?: boolean
  localAuth?: boolean
  /** Which restart of the last minute this is. */
  attempt?: number
  message?: string
}

/** The optional CAD engine: whether it is installed, and how far its download is. */
export interface CadRuntimeState {
  status: 'missing' | 'deferred' | 'consent' | 'downloading' | 'verifying' | 'ready' | 'unsupported' | 'error'
  offer?: CadRuntimeManifest
  /** Bytes, while downloading. */
  received?: number
  message?: string
}

export interface CadRuntimeManifest {
  format: 1
  version: string
  target: string
  minimumOS: string
  freecadCommit: string
  qelCadCommit: string
  url: string
  sha256: string
  sourcesUrl: string
  sourcesSha256: string
  licensesUrl: string
  licensesSha256: string
  sourceUrl: string
  downloadBytes: number
  installedBytes: number
}

export interface NativeSpeechStatus {
  available: boolean
  needsDownload?: boolean
  message: string
}

export interface NativeSpeechRequest {
  id: string
  language: string
  /** A WAV recording. */
  audio: Uint8Array
}

export interface ErrorReportUser {
  id: string
  username?: string
}

export interface FileChoice {
  multiple?: boolean
  filters?: { name: string; extensions: string[] }[]
}

/** In page pixels from the window's top left corner. */
export interface MenuPosition {
  x: number
  y: number
}

export type MenuCommand = 'new-chat' | 'palette' | 'settings' | 'sidebar' | 'board'
