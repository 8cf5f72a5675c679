/*
 * Shows the thread sidebar in a dialog whose open state lives in the UI store, so other controls
 * can open it. Its title and contents narrow to one project's conversations while a project is
 * active. Choosing a project in the sidebar goes through `openOnCanvas`, which also closes the
 * drawer.
 */
import { IconButton } from '../../kit/button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { Icon } from '../../kit/icon.tsx'
import { openProject } from '../../state/opening.ts'
import { SCREENS } from '../../state/screens.ts'
import { useUiStore } from '../../state/ui-store.ts'

export function openOnCanvas(projectId: string): void {
  openProject(projectId)
  // The board is opened after the project, so this value wins over anything `openProject` has set
  // by the time it returns.
  const { setBoardOpen, setCanvasNavigationOpen } = useUiStore.getState()
  setBoardOpen(true)
  setCanvasNavigationOpen(false)
}

/** The projects and conversations, along the window's left edge. */
export function NavigationDrawer({ onNewChat }: { onNewChat: () => void }) {
  const open = useUiStore((state) => state.canvasNavigationOpen)
  // Selecting a boolean instead of the id means that going from one project to another doesn't by
  // itself render the drawer again.
  const inProject = useUiStore((state) => state.activeProjectId !== null)
  const ThreadSidebar = SCREENS.threadSidebar
  // This return has to stay below the store hooks, because hooks must run in the same order on
  // each render.
  if (!ThreadSidebar) return null
  const close = () => useUiStore.getState().setCanvasNavigationOpen(false)
  return (
    <Dialog
      bare
      open={open}
      onClose={close}
      ariaLabel={inProject ? 'Project conversations' : 'Projects and conversations'}
      className="absolute top-[58px] bottom-0 left-0 max-h-none w-[min(330px,90vw)] rounded-none animate-none border-y-0 border-l-0"
    >
      <div className="flex h-full flex-col">
        <div className="zq-head">
          <h2>{inProject ? 'Project conversations' : 'Projects & conversations'}</h2>
          <IconButton size="sm" title="Close navigation" onClick={close}>
            <Icon name="close" aria-hidden />
          </IconButton>
        </div>
        <div className="min-h-0 flex-1">
          <ThreadSidebar projectOnly={inProject} onNewChat={onNewChat} onOpenProject={openOnCanvas} />
        </div>
      </div>
    </Dialog>
  )
}
