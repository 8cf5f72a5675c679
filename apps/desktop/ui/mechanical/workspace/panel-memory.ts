import { computerOf } from '@orvenix/common/loopback'
import type { SidePanel } from './workspace-state.ts'

// Remembered as long as the window is open: whoever left a project in the enclosure designer comes back to it.

const storageKey = (baseUrl: string, projectId: string) => `zq:mechanical:panel:${computerOf(baseUrl)}:${projectId}`

export function rememberedPanel(baseUrl: string, projectId: string): SidePanel {
  try {
    return sessionStorage.getItem(storageKey(baseUrl, projectId)) === 'design' ? 'design' : 'add'
  } catch {
    return 'add'
  }
}

export function rememberPanel(baseUrl: string, projectId: string, panel: SidePanel | null): void {
  try {
    sessionStorage.setItem(storageKey(baseUrl, projectId), panel ?? 'add')
  } catch {
    // it opens as it does for the first time
  }
}
