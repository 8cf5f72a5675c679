/*
 * Lays out the workspace as two nested groups of resizable panes: the outer one holds the sidebar
 * and everything beside it, the inner one the centre screen and the board. The UI store says which
 * panes are open, and useSlidingPane turns that into expanding and collapsing. A drag by the user
 * goes the other way, through onResize and syncOpen back into the store. Measured widths turn
 * pixel limits into percentages for the panels, and pane sizes are remembered in page storage
 * where there is one.
 */
import type { ReactNode, RefObject } from 'react'
import { Group, type Layout, Panel, Separator, useDefaultLayout } from 'react-resizable-panels'
import { cn } from '../../kit/cn.ts'
import { BoardPanel } from '../board/board-panel.tsx'
import { BoardPanelToggle } from '../board/board-panel-toggle.tsx'
import { SCREENS } from '../../state/screens.ts'
import { pageStorage } from '../../state/page-storage.ts'
import { type UiState, useUiStore } from '../../state/ui-store.ts'
import type { WorkspaceProps } from '../workspace.ts'
import { usePaneWidth } from './pane-width.ts'
import { useSlidingPane } from './sliding-pane.ts'
import { TopBar } from './top-bar.tsx'

/** The workspace as three panes: chats, the conversation, and the board. */
export function ClassicAppShell({ onNewChat, coreStatus, banner }: WorkspaceProps) {
  // Both hooks start from a guess, the window's width and that less the sidebar's default 240
  // pixels, so that the first drawing has usable percentages before anything is measured.
  const shell = usePaneWidth(innerWidth)
  const main = usePaneWidth(innerWidth - 240)
  const { setSidebarOpen, setBoardOpen } = useUiStore.getState()
  const sidebarOpen = useUiStore((ui) => ui.sidebarOpen)
  // An open source or the inventory only covers the board: boardOpen stays as it was, so the board
  // slides back in when they close. The order flow isn't among them and leaves the board where it
  // is.
  const hidesBoard = useUiStore((ui) => Boolean(ui.activeOpenSourceId) || ui.inventoryOpen)
  const boardVisible = useUiStore((ui) => ui.boardOpen) && !hidesBoard
  const sidebar = useSlidingPane(sidebarOpen, setSidebarOpen)
  const board = useSlidingPane(boardVisible, setBoardOpen)

  // At 1200 pixels the sidebar's 240 become 20%. The floors keep the least sizes from asking for
  // more than there is: at 560 the chat's 300 and the board's 260 add up to exactly 100%, and in a
  // narrower pane the percentages stop growing.
  const ofShell = share(Math.max(760, shell.width))
  const ofMain = share(Math.max(560, main.width))
  const { threadSidebar: ThreadSidebar, projectPicker: ProjectPicker } = SCREENS

  return (
    <div ref={shell.ref} className="flex h-full flex-col">
      <TopBar coreStatus={coreStatus} />
      {banner}
      <Panes id="orvenix-shell-sidebar" onResize={sidebar.syncOpen}>
        <Panel
          id="sidebar"
          panelRef={sidebar.panel}
          collapsible
          defaultSize={ofShell(240)}
          minSize={ofShell(190)}
          maxSize={ofShell(280)}
        >
          <PaneContent pane={sidebar} open={sidebarOpen} side="left">
            {ThreadSidebar && <ThreadSidebar onNewChat={onNewChat} />}
          </PaneContent>
        </Panel>
        <Handle open={sidebarOpen} moving={sidebar.moving} />
        <Panel id="main" minSize={ofShell(300)}>
          <div ref={main.ref} className="relative h-full">
            <Panes id="orvenix-shell-content" onResize={board.syncOpen}>
              <Panel id="chat" minSize={ofMain(300)}>
                <main tabIndex={-1} className="h-full overflow-auto">
                  <Centre />
                </main>
              </Panel>
              <Handle open={boardVisible} moving={board.moving} />
              <Panel id="board" panelRef={board.panel} collapsible defaultSize="40%" minSize={ofMain(260)}>
                <PaneContent pane={board} open={boardVisible} side="right">
                  <BoardPanel />
                </PaneContent>
              </Panel>
            </Panes>
            {!hidesBoard && (
              <div className={cn('absolute right-[14px]', boardVisible ? 'top-[18px]' : 'top-2')}>
                <BoardPanelToggle />
              </div>
            )}
          </div>
        </Panel>
      </Panes>
      {ProjectPicker && <ProjectPicker />}
    </div>
  )
}

/** Pixels as a share of a width. */
const share = (width: number) => (pixels: number) => `${(pixels / width) * 100}%`

/** What fills the middle: the conversation, unless something else is open in its place. */
function Centre() {
  // A screen that isn't registered is undefined here, and the middle then stays empty.
  const Screen = SCREENS[useUiStore(screenInCentre)]
  return Screen && <Screen />
}

/**
 * The order decides when several are open at once: the order flow covers the inventory, and the
 * inventory covers an open source.
 */
function screenInCentre({ orderFlowOpen, inventoryOpen, activeOpenSourceId }: UiState) {
  if (orderFlowOpen) return 'orderFlow'
  if (inventoryOpen) return 'inventory'
  return activeOpenSourceId ? 'openSource' : 'conversation'
}

/**
 * Used where pageStorage() gives nothing: reading finds no saved layout, so the default sizes
 * apply, and writing does nothing.
 */
const NO_STORAGE = { getItem: () => null, setItem() {} }

interface PanesProps {
  /** Under which the panes' sizes are remembered. */
  id: string
  /**
   * Called after the user has changed the layout, not when a pane slides by itself.
   */
  onResize: () => void
  children: ReactNode
}

function Panes({ id, onResize, children }: PanesProps) {
  const { defaultLayout, onLayoutChanged } = useDefaultLayout({ id, storage: pageStorage() ?? NO_STORAGE })
  return (
    <Group
      className="zq-panes min-h-0 flex-1"
      defaultLayout={defaultLayout}
      onLayoutChanged={(layout, meta) => {
        // Sliding a pane open or shut changes the layout as well. Without this check those passing
        // sizes would be saved and reported as if the user had dragged.
        if (!meta.isUserInteraction) return
        // A pane that is remembered as shut would open at its least width.
        if (isAllOpen(layout)) onLayoutChanged(layout, meta)
        // Runs even when the layout wasn't saved: a pane dragged shut still has to be marked as
        // closed in the store.
        onResize()
      }}
    >
      {children}
    </Group>
  )
}

/**
 * The layout maps each panel's id to its size, so a sidebar at 0 beside a main at 100 gives false.
 */
const isAllOpen = (layout: Layout) => Object.values(layout).every((size) => size > 0)

interface PaneContentProps {
  /**
   * While a pane slides shut, present is still true though open is already false, so the content
   * stays to be seen until the slide ends.
   */
  pane: { content: RefObject<HTMLDivElement | null>; present: boolean }
  open: boolean
  side: 'left' | 'right'
  children: ReactNode
}

/** Slides out under the window's edge, instead of being squeezed. */
function PaneContent({ pane, open, side, children }: PaneContentProps) {
  // During a slide the content keeps a fixed width and overflows the shrinking pane. Aligned to
  // the end, the left pane's content is cut off at its left; the right pane's content, aligned to
  // the start, is cut off at its right.
  return (
    <div className={cn('relative flex h-full overflow-hidden', side === 'left' && 'justify-end')}>
      <aside
        ref={pane.content}
        aria-label={side === 'left' ? 'Conversations' : 'Board'}
        className="h-full w-full flex-none"
        inert={!open}
      >
        {pane.present && children}
      </aside>
    </div>
  )
}

/**
 * A shut pane can't be pulled open by its edge, and a drag can't interfere with a slide under way.
 */
const Handle = ({ open, moving }: { open: boolean; moving: boolean }) => (
  <Separator className="zq-pane-handle" disabled={!open || moving} inert={!open} />
)
