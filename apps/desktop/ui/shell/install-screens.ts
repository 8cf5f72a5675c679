import { ProfileButton } from '../account/profile/profile-button.tsx'
import { UserFooter } from '../account/profile/user-footer.tsx'
import { UpdateBadge } from '../account/releases/update-badge.tsx'
import { WhatsNewDialog } from '../account/releases/whats-new-dialog.tsx'
import { WhatsNewLink } from '../account/releases/whats-new-link.tsx'
import { ThreadView } from '../chat/embed/thread-view.tsx'
import { ThreadSidebar } from '../chat/sidebar/thread-sidebar.tsx'
import { onDemand } from '../kit/on-demand.tsx'
import { ProjectActivity } from '../projects/activity/project-activity.tsx'
import { CreateIdeaProjectDialog } from '../projects/creation/create-idea-project-dialog.tsx'
import { CreateProjectDialog } from '../projects/creation/create-project-dialog.tsx'
import { FreshStartActions } from '../projects/home/fresh-start-actions.tsx'
import { ProjectActionDialog } from '../projects/home/project-action-dialog.tsx'
import { ProjectHome } from '../projects/home/project-home.tsx'
import { ProjectPickerDialog } from '../projects/home/project-picker-dialog.tsx'
import { HostedReviewTools } from '../review/package/hosted-review-tools.tsx'
import { SCREENS, type Screens } from '../state/screens.ts'
import { inConversation, inDialog, inDialogOf, inPlace, inRow } from './guards.tsx'

/**
 * Puts each screen into its place. Those without inputs show themselves while the UI store says so. Give large ones as
 * `onDemand(...)`: they are loaded when they are first opened.
 */
Object.assign(SCREENS, {
  conversation: inConversation(ThreadView),
  threadSidebar: inPlace(ThreadSidebar),
  projectHome: inPlace(ProjectHome),
  freshStartActions: inRow(FreshStartActions),
  projectPicker: inDialogOf('projectPickerOpen', ProjectPickerDialog),
  createProject: inDialog(CreateProjectDialog),
  promoteIdea: inDialog(CreateIdeaProjectDialog),
  projectAction: inDialog(ProjectActionDialog),
  projectActivity: inRow(ProjectActivity),
  hostedReview: inRow(HostedReviewTools),
  sketchPad: inDialogOf(
    'sketchOpen',
    onDemand(async () => (await import('../projects/sketches/sketch-pad.tsx')).SketchPad),
  ),
  settings: inDialogOf(
    'settingsOpen',
    onDemand(async () => (await import('../account/settings/settings-dialog.tsx')).SettingsDialog),
  ),
  profile: inDialogOf(
    'profileOpen',
    onDemand(async () => (await import('../account/profile/profile-account-dialog.tsx')).ProfileAccountDialog),
  ),
  profileButton: inRow(ProfileButton),
  userFooter: inRow(UserFooter),
  whatsNew: inDialogOf('whatsNewOpen', WhatsNewDialog),
  whatsNewLink: inRow(WhatsNewLink),
  updateBadge: inRow(UpdateBadge),
  orderFlow: inPlace(onDemand(async () => (await import('../parts/order/order-flow.tsx')).OrderFlow)),
  inventory: inPlace(onDemand(async () => (await import('../parts/inventory/inventory-view.tsx')).InventoryView)),
  openSource: inPlace(onDemand(async () => (await import('../chat/catalog/open-source-view.tsx')).default)),
  drawing: inDialog(onDemand(async () => (await import('../drawings/viewer/drawing-dialog.tsx')).DrawingDialog)),
  sharedProject: inDialog(
    onDemand(async () => (await import('../review/sharing/shared-project-dialog.tsx')).SharedProjectDialog),
  ),
  teamProjects: inDialog(
    onDemand(async () => (await import('../account/profile/team-projects-dialog.tsx')).TeamProjectsDialog),
  ),
} satisfies Screens)
