import type { ProjectDetail } from '@orvenix/model/projects'
import type { ComponentType } from 'react'

interface Closable {
  onClose: () => void
}

/** What is to be done with a project. */
export interface ProjectAction {
  id: string
  name: string
  action: 'rename' | 'delete'
  isDraft?: boolean
}

/** What opens within, beside or above the workspace, and what each of them is given. */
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
  /** The ways to begin without a message. */
  freshStartActions: object
  projectPicker: object
  createProject: Closable & { initialMode?: 'create' | 'github'; onCreated: (projectId: string) => void }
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
  profileButton: object
  userFooter: object
  whatsNew: object
  whatsNewLink: object
  updateBadge: object
  inventory: object
  orderFlow: object
  openSource: object
  /** A drawing in the whole window. */
  drawing: Closable & { name: string; svg: string }
  sharedProject: Closable & { shareId: string }
  teamProjects: Closable & { initialProjectId?: string }
}

export type Screens = { [Screen in keyof ScreenProps]: ComponentType<ScreenProps[Screen]> }

/**
 * The screen of each place. The shell's own `install-screens.ts` fills this table when the workspace loads: here, screens that
 * lead to each other find it without importing each other. Until then, and in tests of a single screen, places are empty.
 */
export const SCREENS = {} as { [Screen in keyof Screens]: Screens[Screen] | null }
