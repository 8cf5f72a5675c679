import type { ReleaseNotes } from '@orvenix/model/releases'
import type { DesktopBridge } from './channels.ts'

/** The optional CAD engine on this computer. */
export type CadRuntimeHost = Pick<
  DesktopBridge,
  | 'cadRuntimeState'
  | 'prepareCadRuntime'
  | 'reconnectCadRuntime'
  | 'downloadCadRuntime'
  | 'deferCadRuntime'
  | 'cancelCadRuntime'
>

/** What only the desktop application can do; a page in a browser lacks these members. */
type DesktopOnly =
  | 'nativeSpeech'
  | 'devBuild'
  | 'fillsWindow'
  | 'copyText'
  | 'openPath'
  | 'pickDirectory'
  | 'setLocalAuth'
  | 'restartCore'
  | 'showAppMenu'
  | 'onMenu'
  | 'openLogs'
  | 'updateStatus'
  | 'checkForUpdates'
  | 'onUpdateStatus'
  | 'updateDownloadState'
  | 'downloadUpdate'
  | 'cancelUpdateDownload'
  | 'openUpdate'
  | 'onUpdateDownload'

/** The platform on which the page runs, as every screen reaches it. */
export interface AppHost
  extends Pick<DesktopBridge, 'platform' | 'pickFile' | 'localAuthAllowed'>, Partial<Pick<DesktopBridge, DesktopOnly>> {
  openExternal: (url: string) => void | Promise<void>
  /** Only in the desktop application. */
  readonly cadRuntime?: CadRuntimeHost
  /** What is new in this build. */
  readonly releaseNotes?: ReleaseNotes
}

/** Stands in where nobody has given a platform. */
export const nullHost: AppHost = {
  platform: 'unknown',
  openExternal: () => {},
  pickFile: async () => [],
  localAuthAllowed: async () => false,
}
