import type { DesktopBridge } from './channels.ts'

declare global {
  interface Window {
    /** Only in the desktop application. */
    readonly orvenix?: DesktopBridge
    /** Sends what the page's error reports contain; only while the host reports errors. */
    readonly __orvenixReports?: (envelope: string | Uint8Array) => Promise<void>
  }
}
