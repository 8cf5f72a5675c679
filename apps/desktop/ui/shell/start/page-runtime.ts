import type { CoreClient } from '../../../data/connection/client.ts'
import type { CoreInfo } from '../../../bridge/contract/channels.ts'

/** What the page's automation sees of the connection to the core service. The token is never in it. */
export interface PageRuntime {
  client: CoreClient | null
  /** Null until the host has answered. */
  coreInfo: (Omit<CoreInfo, 'token'> & { token: null }) | null
}

declare global {
  interface Window {
    /** Only while the host lets other programs drive the application. */
    __orvenixRuntime?: PageRuntime
  }
}

/** To be called at every change of the two. */
export function sharePageRuntime(client: CoreClient | null, info: CoreInfo | null): void {
  if (window.orvenix?.automationEnabled) {
    window.__orvenixRuntime = { client, coreInfo: info && { ...info, token: null } }
  }
}
