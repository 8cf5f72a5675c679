import type { ProjectDetail } from '@orvenix/model/projects'
import type { ComponentType } from 'react'
import { ThreadView } from '../chat/embed/thread-view.tsx'
import { ThreadSidebar } from '../chat/thread-sidebar.tsx'
import { onDemand } from '../kit/on-demand.tsx'

interface Closable {
  onClose: () => void
}

/** What is to be done with a project. */
export interface ProjectAction {
  id: string
  name: string
  action: 'rename' | 'delete'
  isDraft: boolean
}

/** What opens beside or above the workspace, and what each of them is given. */
interface ScreenProps {
  /** Fills the middle of the workspace as a place to begin, or stands beside it as a chat. */
  conversation: { presentation?: 'chat' | 'start'; referenceStart?: boolean }
  threadSidebar: { onNewChat: () => void; projectOnly?: boolean; onOpenProject?: (projectId: string) => void }
  /** Home, as a place to begin or as the list of all projects and ideas. */
  projectHome: {
    listing: boolean
    onViewProjects: () => void
    onCreate: () => void
    onImport: () => void
    /** Asks for the designs of others. */
    onBrowse: () => void
  }
  projectPicker: object
  createProject: Closable & { initialMode: 'create' | 'github'; onCreated: (projectId: string) => void }
  /** Makes a project of an idea. */
  promoteIdea: Closable & { project: ProjectDetail; threadId: string | null }
  projectAction: Closable & { project: ProjectAction }
  /** The project's tasks, for the workspace's header. */
  projectActivity: { projectId: string }
  /** Whom the project is shared with. */
  hostedReview: { projectId: string; shareButton?: boolean }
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
 * null. Give large ones as `onDemand(...)`: they are loaded when they are first opened.
 */
export const SCREENS: { [Screen in keyof ScreenProps]: ComponentType<ScreenProps[Screen]> | null } = {
  conversation: ThreadView,
  threadSidebar: ThreadSidebar,
  projectHome: null,
  projectPicker: null,
  createProject: null,
  promoteIdea: null,
  projectAction: null,
  projectActivity: null,
  hostedReview: null,
  sketchPad: null,
  settings: null,
  profile: null,
  whatsNew: null,
  inventory: null,
  orderFlow: null,
  openSource: onDemand(async () => (await import('../chat/open-source-view.tsx')).default),
  sharedProject: null,
  teamProjects: null,
}

/** What other subjects put into the workspace's header, in both layouts. Null while there is none. */
export const HEADER_TOOLS: Record<'whatsNewLink' | 'updateBadge' | 'profileButton', ComponentType | null> = {
  whatsNewLink: null,
  updateBadge: null,
  profileButton: null,
}
