/*
 * Draws the board as a column: a header with the project name and an order button, a row of tabs,
 * then the view. The state comes from useBoardPanel and is spread into OrderAction and Stage,
 * which each choose by the mode of the board sources. A tab choice goes to the store, and the hook
 * reads it back.
 */
import { modKey } from '../../../bridge/adapters.ts'
import { useProjects } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { CircuitLogo } from '../../kit/pictures.tsx'
import { Tabs } from '../../kit/bars/tabs.tsx'
import { BOARD_SCREENS } from '../../state/board-views.ts'
import { numberedTabs } from '../commands/shortcuts.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { BOARD_TABS, VIEW_FACTS } from '../../state/view-facts.ts'
import { BoardViewMenu } from './board-view-menu.tsx'
import { OrderChecksButton } from './order-checks-button.tsx'
import { TabBody } from './tab-body.tsx'
import { useBoardPanel } from './use-board-panel.ts'
import { Tooltip } from '../../kit/popups/tooltip.tsx'

/** The board as a pane beside the conversation. */
export function ClassicBoardPanel() {
  const { host } = useCore()
  const { setBoardTab } = useUiStore.getState()
  const panel = useBoardPanel(() => setBoardTab('drc'))
  const { projectId, tab } = panel
  const { data: projects } = useProjects()
  // Undefined without a project, while the list loads, or when the id is not in it; in each case
  // the heading falls back to "Select a project".
  const name = projects?.find(({ id }) => id === projectId)?.name
  const mod = modKey(host.platform)
  const numbered = numberedTabs()
  // The hint follows the place in numbered, not in BOARD_TABS: the first numbered tab gets the
  // modifier and 1, and a tab outside the list gets no hint. Both the tabs and the menu are
  // rendered, and the width of the pane, not of the window, decides which one shows.
  return (
    <section
      aria-label="Board workspace"
      data-testid="board-panel"
      className="@container flex h-full flex-col bg-panel"
    >
      {/* The button that hides the pane floats over the right end. */}
      <header className="zq-head min-h-16 border-b border-line pr-12">
        <CircuitLogo width={22} height={22} viewBox="6 6 40 40" className="flex-none text-accent" />
        <div className="min-w-0 flex-1">
          <p className="zq-hint truncate">Board workspace</p>
          <h2 className="text-base">
            <Tooltip cut text={name} className="block truncate">
              {name ?? 'Select a project'}
            </Tooltip>
          </h2>
        </div>
        <OrderAction {...panel} />
      </header>
      <div className="zq-board-controls flex-none border-b border-line px-2">
        <Tabs
          variant="underline"
          className="hidden @min-[760.01px]:flex"
          tabs={BOARD_TABS.map((id) => ({
            id,
            label: VIEW_FACTS[id].label,
            hint: numbered.includes(id) ? `${mod} + ${numbered.indexOf(id) + 1}` : undefined,
          }))}
          value={tab}
          onChange={setBoardTab}
        />
        <div className="py-1 @min-[760.01px]:hidden">
          <BoardViewMenu value={tab} onChange={setBoardTab} modifier={mod} />
        </div>
      </div>
      {/* On the canvas the views keep clear of a bar that floats above them; here only of the line. */}
      <div className="relative min-h-0 flex-1 overflow-auto [--zq-canvas-bar:12px]">
        <Stage {...panel} />
      </div>
    </section>
  )
}

type Panel = ReturnType<typeof useBoardPanel>

/**
 * An assembly gets a plain button for its checks in place of the order badge.
 */
function OrderAction({ sources, order, orderUnavailable, openChecks, openOrder }: Panel) {
  if (sources.data?.mode === 'assembly') {
    return (
      <Button size="sm" onClick={openChecks}>
        Board checks
      </Button>
    )
  }
  // One sign of a board is enough: hasRouted alone shows the button. While the order has not
  // loaded, hasBoard is undefined and nothing is drawn.
  const hasBoard = order && (order.hasKicadPcb || order.hasRouted || order.ready)
  return hasBoard && <OrderChecksButton order={order} unavailable={orderUnavailable} onClick={openOrder} />
}

/**
 * A preview needs a screen, a project and a tab that has a picture. An assembly goes to TabBody
 * even on such a tab. While the sources load, the mode is undefined and does not hold the preview
 * back.
 */
function Stage({ projectId, tab, sources, preview, drawing }: Panel) {
  const Preview = BOARD_SCREENS.preview
  return Preview && projectId && preview && sources.data?.mode !== 'assembly' ? (
    <Preview key={projectId} projectId={projectId} mode={preview} onShowDrawing={drawing.show} />
  ) : (
    <TabBody tab={tab} />
  )
}
