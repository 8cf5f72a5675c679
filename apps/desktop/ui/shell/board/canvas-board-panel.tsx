/*
 * Draws the board workspace across the whole canvas: a row of controls first, then the body of the
 * current view. CanvasBoardPanel calls useBoardPanel once and spreads the result, with the current
 * area, into Controls and Body, so both work from the same project, tab and drawing choice.
 * Controls picks the tools that suit the area and tab, and Body picks among comparison, outputs,
 * preview and the plain tab. Clicks write to the UI store or to the hook's own state, and that
 * change renders the panel again.
 */
import { type ReactNode, useState } from 'react'
import { restoreAssemblySelection } from '../../../data/inspections/assembly.ts'
import { AssemblyBoardPicker } from '../../widgets/assembly-board-picker.tsx'
import { CanvasToolButton } from '../../kit/bars/canvas-tool-button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { Tabs } from '../../kit/bars/tabs.tsx'
import { BoardTasks } from '../../widgets/board-tasks.tsx'
import { BoardViewTabs } from '../../widgets/board-view-tabs.tsx'
import { WorkspaceMenu } from '../../kit/popups/workspace-menu.tsx'
import { BOARD_SCREENS } from '../../state/board-views.ts'
import { useBoardWork } from '../../state/board-work.ts'
import { SCREENS } from '../../state/screens.ts'
import { VIEW_FACTS, WORKSPACE_AREAS, type WorkspaceArea, workspaceViews } from '../../state/view-facts.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { tellBarHeight } from '../canvas/bar-height.ts'
import { comparedTab, comparesViews } from './comparison.ts'
import { TabBody } from './tab-body.tsx'
import { useBoardPanel } from './use-board-panel.ts'

/** The board views over the whole canvas, with their controls in a row that floats above them. */
export function CanvasBoardPanel({ navigation }: { navigation?: ReactNode }) {
  const [checksOpen, setChecksOpen] = useState(false)
  const area = useUiStore((state) => state.workspaceArea)
  // The boards area opens the checks through a flag on the Checks screen below, so the current tab
  // stays. Elsewhere the checks are a tab, and the call switches to drc. The hook runs this
  // callback only while its project is still the active one.
  const panel = useBoardPanel(() =>
    area === 'boards' ? setChecksOpen(true) : useUiStore.getState().setBoardTab('drc'),
  )
  const { projectId } = panel
  // An area that is not found counts as not drawn. Then the section gets a background and the body
  // starts below the bar; a drawn area gets neither, so its body reaches up behind the floating
  // controls.
  const isDrawn = WORKSPACE_AREAS.find(({ id }) => id === area)?.drawn
  // A screen can be absent from BOARD_SCREENS or SCREENS, which is why each one is tested before
  // it is rendered.
  const Checks = BOARD_SCREENS.checks
  return (
    <section
      aria-label="Board workspace"
      data-testid="board-panel"
      className={cn('zq-canvas-layers absolute inset-0', !isDrawn && 'bg-bg')}
    >
      <Controls {...panel} area={area} navigation={navigation} />
      {Checks && projectId && (
        <Checks key={projectId} projectId={projectId} open={checksOpen} onClose={() => setChecksOpen(false)} />
      )}
      <div
        className={cn(
          'relative mr-(--zq-dock-room) scroll-pb-(--zq-foot-room) overflow-auto',
          !isDrawn && 'mt-(--zq-canvas-bar)',
        )}
      >
        <Body {...panel} area={area} />
      </div>
    </section>
  )
}

/**
 * Derived from the hook, so a field added there reaches the parts below without a second
 * declaration. The area is added because the hook does not return it.
 */
type Panel = ReturnType<typeof useBoardPanel> & { area: WorkspaceArea }

/** The slots in the row are filled by the views, which look for them once: the row comes before the views. */
function Controls({ navigation, ...panel }: Panel & { navigation?: ReactNode }) {
  const { area, tab, projectId } = panel
  const { importedBoard: ImportedBoard } = BOARD_SCREENS
  const { hostedReview: HostedReview } = SCREENS
  const isBoards = area === 'boards'
  const { isTask, toolbar } = VIEW_FACTS[tab]
  // The value of toolbar becomes the name of an empty attribute on the div, by which a view can
  // find its slot. The same value is the key: a view with another slot name gets a new element,
  // and nothing put into the old one carries over.
  const toolSlot = toolbar && <div key={toolbar} {...{ [toolbar]: '' }} />
  const isBusy = useBoardWork((work) => work.isBusy)
  // The ref is a function from module level, so it keeps its identity and React does not detach
  // and attach it again on each render.
  return (
    <div ref={tellBarHeight} className="zq-canvas-bar zq-board-controls">
      <div className="zq-float zq-toolbar [&>hr:last-child]:hidden">
        {navigation}
        {navigation && <hr />}
        {isBoards && projectId && panel.sources.data?.mode === 'single' && ImportedBoard && (
          <ImportedBoard projectId={projectId} />
        )}
        {isTask && <MemberBoardPicker {...panel} disabled={isBusy} />}
        <ViewSwitcher {...panel} disabled={isBusy} />
        {isBoards && !isTask && <BoardTools {...panel} />}
        {area !== 'review' && toolSlot}
      </div>
      {area === 'review' && tab === 'diff' && projectId && HostedReview && (
        <div className="zq-float zq-toolbar">
          <HostedReview key={projectId} projectId={projectId} />
        </div>
      )}
      {area === 'review' && toolSlot /* not a tool: what the views are about */}
      {isBoards ? (
        <div className="zq-float zq-toolbar ml-auto">
          <ComparisonToggle {...panel} />
          <BoardTasks
            tab={tab}
            disabled={isBusy}
            onOpen={useUiStore.getState().setWorkspaceTab}
            onOpenChecks={panel.openChecks}
          />
        </div>
      ) : (
        <div
          data-area-toolbar-slot=""
          className="flex min-w-0 grow flex-wrap items-center justify-end gap-2 empty:hidden"
        />
      )}
    </div>
  )
}

/**
 * Shows the picker only once the sources have loaded in assembly mode; until then data is
 * undefined and the result is null. The saved choice goes through restoreAssemblySelection
 * together with the current data and is not used directly.
 */
function MemberBoardPicker({ projectId, sources, disabled }: Panel & { disabled: boolean }) {
  // Read before the early return, because hooks must run in the same order on each render. Without
  // a project there is no key to look up, hence undefined.
  const saved = useUiStore((state) => (projectId ? state.assemblyBoardByProject[projectId] : undefined))
  const { data } = sources
  if (!projectId || data?.mode !== 'assembly') return null
  const { setAssemblyBoard, setWorkspaceArea } = useUiStore.getState()
  return (
    <AssemblyBoardPicker
      projectId={projectId}
      data={data}
      selection={restoreAssemblySelection(data, saved)}
      disabled={disabled}
      onChoose={setAssemblyBoard}
      onBack={() => setWorkspaceArea('overview')}
    />
  )
}

/**
 * The boards area has its own tabs, and a task view is shown there with pcb selected. Other areas
 * list their views from workspaceViews, and with fewer than two there is nothing to switch
 * between.
 */
function ViewSwitcher({ area, tab, disabled }: Panel & { disabled: boolean }) {
  const { setWorkspaceTab } = useUiStore.getState()
  if (area === 'boards') {
    return <BoardViewTabs value={VIEW_FACTS[tab].isTask ? 'pcb' : tab} disabled={disabled} onChange={setWorkspaceTab} />
  }
  const views = workspaceViews(area)
  if (views.length < 2) return null
  return (
    <Tabs
      label="Views"
      tabs={views.map(({ tab: id, label }) => ({ id, label }))}
      value={tab}
      onChange={setWorkspaceTab}
    />
  )
}

function BoardTools({ tab, order, drawing, openOrder }: Panel) {
  const { setWorkspaceTab } = useUiStore.getState()
  // The first label names where the click leads, not what is on screen: while the native drawing
  // shows, it offers the realistic view. Without an order the last entry is undefined, and the
  // filter drops it.
  const tools = [
    {
      label: drawing.native ? 'Realistic board view' : 'PCB drawing & comments',
      run: drawing.toggle,
    },
    { label: 'Edit placement', run: () => setWorkspaceTab('placement') },
    { label: 'Artwork', run: () => setWorkspaceTab('art'), current: tab === 'art' },
    order && { label: 'Order options', run: openOrder },
  ].filter((tool) => !!tool)
  // Only Artwork carries a current flag, so this finds a tool just when the tab is art. The menu
  // button then reads "More board tools: Artwork"; on other tabs shown is undefined and the plain
  // name stays.
  const shown = tools.find((tool) => tool.current)
  return (
    <>
      <hr />
      <WorkspaceMenu
        ariaLabel={shown ? `More board tools: ${shown.label}` : 'More board tools'}
        current={shown !== undefined}
        label={
          <>
            {shown && <span className="max-[480.01px]:hidden">{shown.label}</span>}
            <Icon name="more" aria-hidden />
          </>
        }
      >
        <p className="zq-menu-caption">Board tools</p>
        {tools.map(({ label, run, current }) => (
          <button key={label} type="button" aria-current={current ? 'page' : undefined} onClick={run}>
            {label}
          </button>
        ))}
      </WorkspaceMenu>
    </>
  )
}

/**
 * Asks comparedTab and not the stored choice whether to appear, so the button is there to turn the
 * comparison on as well as off. On a tab such as layers it is null, even if the comparison is
 * chosen.
 */
function ComparisonToggle({ area, tab, projectId }: Panel) {
  const compares = useUiStore(comparesViews)
  if (!projectId || !comparedTab(area, tab)) return null
  return (
    <>
      <CanvasToolButton
        icon="panel"
        label={compares ? 'Close all views' : 'Show all three views'}
        variant={compares ? 'secondary' : 'ghost'} // its name says already that it is on
        onClick={() => useUiStore.getState().setBoardComparison(!compares)}
      />
      <hr />
    </>
  )
}

function Body({ area, tab, projectId, preview, drawing, openChecks }: Panel) {
  const compares = useUiStore(comparesViews)
  const { comparison: Comparison, outputs: Outputs, preview: Preview } = BOARD_SCREENS
  // Null when the comparison is off or the tab has no place in it. With the comparison on and the
  // tab at layers, this is null and the layers preview below is shown.
  const compared = compares ? comparedTab(area, tab) : null
  if (projectId) {
    // Comparison is tried before the preview because the 3d tab has a preview of its own, which
    // would otherwise win each time. The project key on these screens makes React build them anew
    // for another project, so no local state crosses over.
    if (compared && Comparison)
      return <Comparison key={projectId} projectId={projectId} active={compared} onOpenChecks={openChecks} />
    if (area === 'outputs' && tab === 'renders' && Outputs) return <Outputs key={projectId} projectId={projectId} />
    if (area === 'boards' && preview && Preview)
      return <Preview key={projectId} projectId={projectId} mode={preview} onShowDrawing={drawing.show} />
  }
  // Reached without a project, or when no special screen answers the tab, as for pcb while the
  // native drawing is needed. There toggle leads back from the drawing to the preview. TabBody
  // reads the project from the store itself.
  const views = { onOpenChecks: openChecks, onShowPreview: drawing.toggle }
  return <TabBody canvas tab={tab} exportFocus={area === 'outputs'} {...views} />
}
