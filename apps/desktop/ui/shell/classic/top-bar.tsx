/*
 * Draws the bar across the top of the window: menu and sidebar buttons, the project's name, the
 * ways to other places, and the state of the core. Values that change what is drawn are subscribed
 * to in the UI store, while clicks call the store's actions directly. What the host offers decides
 * whether the menu button and the development badge appear, and optional screens are drawn only if
 * they are registered. CoreBadge joins the supervisor's status with that of the event stream into
 * one sign.
 */
import { modKey } from '../../../bridge/adapters.ts'
import type { CoreSupervisorStatus } from '../../../bridge/contract/channels.ts'
import { useProjects } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button, IconButton } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { WaitingButton } from '../waiting-button.tsx'
import { WorkspaceBackButton } from '../workspace-back-button.tsx'

export function TopBar({ coreStatus }: { coreStatus?: CoreSupervisorStatus | null }) {
  const { host } = useCore()
  const sidebarOpen = useUiStore((state) => state.sidebarOpen)
  const projectId = useUiStore((state) => state.activeProjectId)
  // Undefined while the projects load or if the id isn't among them. Only the heading depends on
  // it; the Home button goes by projectId and is there regardless.
  const project = useProjects().data?.find(({ id }) => id === projectId)
  // Read without subscribing, so it is good for actions only: a value taken from it wouldn't cause
  // a new drawing when it changes.
  const ui = useUiStore.getState()
  const mod = modKey(host.platform)
  const { whatsNewLink: WhatsNewLink, updateBadge: UpdateBadge, profileButton: ProfileButton } = SCREENS

  return (
    <header className="zq-top-bar" data-platform={host.fillsWindow && host.platform}>
      <div className="flex items-center gap-2">
        {!(host.fillsWindow && host.platform === 'darwin') && host.showAppMenu && (
          <IconButton
            title="Menu"
            data-testid="app-menu-button"
            onClick={({ currentTarget }) => {
              // Places the menu 2 pixels below the button, flush with its left edge: a button with
              // left 8 and bottom 40 gives x 8 and y 42.
              const { left, bottom } = currentTarget.getBoundingClientRect()
              void host.showAppMenu?.({ x: left, y: bottom + 2 })
            }}
          >
            <Icon name="menu" aria-hidden />
          </IconButton>
        )}
        <IconButton
          title={`Toggle sidebar (${mod} + B)`}
          className={cn(sidebarOpen && 'text-accent')}
          onClick={ui.toggleSidebar}
        >
          <Icon name="sidebar" aria-hidden />
        </IconButton>
      </div>
      <b className="text-md max-[600px]:hidden">
        Tall<span className="text-accent">vine</span>
      </b>
      {host.devBuild && (
        <Tooltip text="Development build — isolated from the installed Tallvine app">
          <Badge tone="warning">Dev</Badge>
        </Tooltip>
      )}
      {project && (
        <h1 className="max-w-60 font-normal text-muted max-[1000.01px]:max-w-40 max-[600px]:sr-only">
          <Tooltip cut text={project.name} className="block truncate">
            {project.name}
          </Tooltip>
        </h1>
      )}
      <div className="ml-auto flex items-center gap-2" data-topbar-actions>
        <WaitingButton />
        {projectId && (
          <>
            <WorkspaceBackButton />
            <Button variant="ghost" size="sm" onClick={() => ui.requestProjectClose(true)}>
              Home
            </Button>
          </>
        )}
        <Tooltip text="Return to the canvas workspace">
          <Button variant="ghost" size="sm" onClick={() => ui.setCanvasMode(true)}>
            <Icon name="pcb" width={16} height={16} aria-hidden />
            Canvas
          </Button>
        </Tooltip>
        {WhatsNewLink && <WhatsNewLink />}
        {UpdateBadge && <UpdateBadge />}
        <CoreBadge status={coreStatus} />
        {ProfileButton && <ProfileButton />}
        <IconButton title={`Command palette (${mod} + K)`} onClick={() => ui.setPaletteOpen(true)}>
          <Icon name="search" aria-hidden />
        </IconButton>
      </div>
    </header>
  )
}

/** Whether the core service runs and its events arrive. In narrow windows only the dot is left of it. */
function CoreBadge({ status }: { status?: CoreSupervisorStatus | null }) {
  const { baseUrl, sseStatus } = useCore()
  // With no status from a supervisor the core counts as ready, and the event stream alone decides
  // whether the badge shows it as connected.
  const state = status?.state ?? 'ready'
  // Both have to hold: a running core whose events don't arrive still gets the warning tone.
  const connected = sseStatus === 'open' && state === 'ready'
  // URL.parse gives null for an address it can't read, and the port is empty when it is the
  // scheme's default. In both cases the tooltip leaves the port out.
  const port = URL.parse(baseUrl)?.port
  // A message from the supervisor takes the place of the composed text; an empty one counts as
  // none. Without a status, the label of an unconnected badge falls back to the stream's state.
  return (
    <Tooltip text={status?.message || `Core ${state}; SSE ${sseStatus}${port ? `; port ${port}` : ''}`}>
      <Badge
        tone={connected ? 'success' : 'warning'}
        className="max-[1000.01px]:size-[25px] max-[1000.01px]:justify-center max-[1000.01px]:p-0"
      >
        <span className="size-2 rounded-full bg-current" />
        <span className="max-[1000.01px]:sr-only">Core {connected ? 'connected' : (status?.state ?? sseStatus)}</span>
      </Badge>
    </Tooltip>
  )
}
