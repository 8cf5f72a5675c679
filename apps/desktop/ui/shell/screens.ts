import { ThreadView } from '../chat/embed/thread-view.tsx'
import { ThreadSidebar } from '../chat/sidebar/thread-sidebar.tsx'
import { onDemand } from '../kit/on-demand.tsx'
import { SCREENS, type Screens } from '../state/screens.ts'

/**
 * Those without inputs show themselves while the UI store says so. Give large ones as `onDemand(...)`: they are loaded
 * when they are first opened.
 */
Object.assign(SCREENS, {
  conversation: ThreadView,
  threadSidebar: ThreadSidebar,
  projectHome: null,
  freshStartActions: null,
  projectPicker: null,
  createProject: null,
  promoteIdea: null,
  projectAction: null,
  projectActivity: null,
  hostedReview: null,
  sketchPad: null,
  settings: null,
  profile: null,
  profileButton: null,
  userFooter: null,
  whatsNew: null,
  whatsNewLink: null,
  updateBadge: null,
  inventory: null,
  orderFlow: null,
  openSource: onDemand(async () => (await import('../chat/catalog/open-source-view.tsx')).default),
  sharedProject: null,
  teamProjects: null,
} satisfies Screens)
