/*
 * Draws the header of the canvas, whose contents follow from the canvas state: a project brings
 * its title, activity and review tools, while home brings the ways to a new project and to the
 * list of projects. Actions leave by two routes. Those that concern home or a dialog call back to
 * the parent, which owns that state, and those that concern the open project write to the UI
 * store. Screens that may be absent are looked up in a registry and left out when they are not
 * there.
 */
import { isLoopback } from '@orvenix/common/loopback'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Brand } from '../../kit/pictures.tsx'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { WaitingButton } from '../waiting-button.tsx'
import { WorkspaceBackButton } from '../workspace-back-button.tsx'
import type { WorkspaceProps } from '../workspace.ts'
import type { ProjectDialog } from './project-dialogs.tsx'
import type { Canvas } from './use-canvas.ts'
import { WorkspaceOptions } from './workspace-options.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

interface Props {
  canvas: Canvas
  coreStatus: WorkspaceProps['coreStatus']
  /** Whether home shows all projects. */
  listsProjects: boolean
  /**
   * Gets the wanted state and not a toggle: true for the list, false for home itself.
   */
  onListProjects: (all: boolean) => void
  onDialog: (dialog: ProjectDialog) => void
}

/**
 * The review tools wait until the project is neither fresh nor a draft. The activity is keyed by
 * core address and project id together, so the same id on another core starts with state of its
 * own.
 */
export function CanvasHeader({ canvas, coreStatus, listsProjects, onListProjects, onDialog }: Props) {
  const { baseUrl, host } = useCore()
  const { projectId, home, fresh, isDraft } = canvas
  // Renamed with a capital because JSX takes a lower-case name for an HTML element.
  const { projectActivity: ProjectActivity, projectHome, profileButton: ProfileButton } = SCREENS
  return (
    <header className="zq-header" data-platform={host.fillsWindow && host.platform}>
      <HomeButton {...canvas} onHome={() => onListProjects(false)} />
      {projectId ? (
        <ProjectTitle {...canvas} />
      ) : (
        <h1 className="font-normal text-muted max-[600px]:sr-only">{listsProjects ? 'Projects' : 'Home'}</h1>
      )}
      {isDraft && <Badge>Draft</Badge>}
      {fresh && canvas.sketchReference && (
        <span className="truncate text-muted max-[1100.01px]:hidden">/ Start with sketch</span>
      )}
      <span className="flex-1" />
      {/* Comes and goes, and pushes nothing aside here. */}
      <WaitingButton />
      {home && !listsProjects && (
        <Button variant="ghost" size="sm" onClick={() => onDialog({ create: 'create' })}>
          <Icon name="plus" width={16} height={16} aria-hidden />
          New project
        </Button>
      )}
      {home && projectHome && (
        <Button variant="ghost" size="sm" onClick={() => onListProjects(!listsProjects)}>
          <Icon name={listsProjects ? 'chevronLeft' : 'folder'} width={16} height={16} aria-hidden />
          {listsProjects ? 'Home' : 'Projects'}
        </Button>
      )}
      {projectId && ProjectActivity && <ProjectActivity key={`${baseUrl} ${projectId}`} projectId={projectId} />}
      <Connection coreStatus={coreStatus} />
      {projectId && !fresh && !isDraft && <ReviewTools projectId={projectId} />}
      {ProfileButton && <ProfileButton />}
      <WorkspaceOptions canvas={canvas} onDialog={onDialog} />
    </header>
  )
}

/**
 * Leads one step up: from a project to its overview, and without a project to plain home.
 */
function HomeButton({ projectId, onHome }: Canvas & { onHome: () => void }) {
  // Only actions are taken from the store, so the button needs no subscription to it.
  const { setWorkspaceArea, setActiveThread } = useUiStore.getState()
  const goHome = () => {
    // An open chat without a project counts as a place of its own, so home appears only once the
    // thread is cleared. The callback then also leaves the list of projects.
    setActiveThread(null)
    onHome()
  }
  return (
    <Tooltip text="Project overview">
      <button type="button" className="zq-brand" onClick={projectId ? () => setWorkspaceArea('overview') : goHome}>
        <Brand />
      </button>
    </Tooltip>
  )
}

/**
 * Going home from here is only a request to the store with true as its argument; the project is
 * not closed by this component itself.
 */
function ProjectTitle({ name }: { name: string }) {
  return (
    <>
      <WorkspaceBackButton />
      <h1 className="min-w-0 max-w-[min(38vw,420px)] max-[780.01px]:max-w-[180px]">
        <Tooltip cut text={name} className="block truncate">
          {name}
        </Tooltip>
      </h1>
      <Tooltip text="Close project and return to Home" className="max-[900.01px]:hidden">
        <Button
          variant="ghost"
          size="sm"
          className="text-muted"
          onClick={() => useUiStore.getState().requestProjectClose(true)}
        >
          Home
        </Button>
      </Tooltip>
    </>
  )
}

/** Whether changes elsewhere arrive here. */
function Connection({ coreStatus }: Pick<Props, 'coreStatus'>) {
  const { baseUrl, sseStatus } = useCore()
  // Without a status from the core, the event stream alone decides. With no status and a stream
  // that is "open", the dot shows success and the place is named; with any other stream status it
  // shows a warning and "Reconnecting…".
  const state = coreStatus?.state ?? 'ready'
  const connected = sseStatus === 'open' && state === 'ready'
  // Judged by the address of the core, and shown only while connected.
  const place = isLoopback(baseUrl) ? 'Local workspace' : 'Remote workspace'
  return (
    <Tooltip
      className="zq-status flex-none px-2 max-[780.01px]:hidden"
      text={coreStatus?.message ?? `Core ${state}; events ${sseStatus}`}
    >
      <i className="zq-dot" data-tone={connected ? 'success' : 'warning'} />
      <span className="max-[1100.01px]:sr-only">{connected ? place : 'Reconnecting…'}</span>
    </Tooltip>
  )
}

/**
 * Opens the updates tab, and adds the hosted review with its share button where that screen
 * exists. The key gives the hosted review new state for another project.
 */
function ReviewTools({ projectId }: { projectId: string }) {
  // Both conditions are needed: the mark stays off while the tab is still "updates" but another
  // area is open.
  const isCurrent = useUiStore(({ workspaceArea, boardTab }) => workspaceArea === 'review' && boardTab === 'updates')
  const HostedReview = SCREENS.hostedReview
  return (
    <>
      <Tooltip text="Review source and output updates">
        <Button
          size="sm"
          aria-current={isCurrent ? 'page' : undefined}
          onClick={() => useUiStore.getState().setBoardTab('updates')}
        >
          <Icon name="checklist" width={16} height={16} className="min-[480.02px]:hidden" aria-hidden />
          <span className="max-[480.01px]:sr-only">Review</span>
        </Button>
      </Tooltip>
      {HostedReview && <HostedReview key={projectId} projectId={projectId} shareButton />}
    </>
  )
}
