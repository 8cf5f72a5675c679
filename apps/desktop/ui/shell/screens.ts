import type { ComponentType } from 'react'

interface Closable {
  onClose: () => void
}

/** What opens beside or above the workspace, and what each of them is given. */
interface ScreenProps {
  /** Fills the middle of the workspace as a place to begin, or stands beside it as a chat. */
  conversation: { presentation?: 'chat' | 'start'; referenceStart?: boolean }
  threadSidebar: { onNewChat: () => void; projectOnly?: boolean; onOpenProject?: (projectId: string) => void }
  projectPicker: object
  sketchPad: object
  settings: object
  profile: object
  whatsNew: object
  inventory: object
  orderFlow: object
  openSource: object
  sharedProject: Closable & { shareId: string }
  teamProjects: Closable & { initialProjectId?: string }
}

/**
 * Those without inputs show themselves while the UI store says so. No menu, button or shortcut leads to one that is
 * null. Give large ones as `lazy(() => import('...'))`: they are loaded when they are first opened.
 */
export const SCREENS: { [Screen in keyof ScreenProps]: ComponentType<ScreenProps[Screen]> | null } = {
  conversation: null,
  threadSidebar: null,
  projectPicker: null,
  sketchPad: null,
  settings: null,
  profile: null,
  whatsNew: null,
  inventory: null,
  orderFlow: null,
  openSource: null,
  sharedProject: null,
  teamProjects: null,
}

/** What other subjects put into the workspace's header, in both layouts. Null while there is none. */
export const HEADER_TOOLS: Record<'whatsNewLink' | 'updateBadge' | 'profileButton', ComponentType | null> = {
  whatsNewLink: null,
  updateBadge: null,
  profileButton: null,
}
