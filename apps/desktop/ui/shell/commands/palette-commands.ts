/*
 * Builds the palette's fixed commands from a context that the caller gathers. The canvas layout
 * with an open project gets one group for each workspace area; the classic one gets board tabs and
 * board tools instead. Most commands call an action from the context or an operation of the UI
 * store, and nothing runs until an item is picked. The items' `terms` are what the filter
 * compares, so a label may change without changing what finds it.
 */
import type { AppActions, Command } from './app-actions.ts'
import type { BoardAction } from './board-actions.ts'
import { hasComputers, openComputers, useSavedHosts } from '../browser/use-saved-hosts.ts'
import type { PaletteGroup, PaletteItem } from './palette-filter.ts'
import { numberedTabs } from './shortcuts.ts'
import { BOARD_TABS, type BoardTab, VIEW_FACTS, WORKSPACE_AREAS, workspaceAreaForView } from '../../state/view-facts.ts'
import { stencilThicknessMm, useUiStore } from '../../state/ui-store.ts'

/** What the palette's commands depend on. */
export interface PaletteContext {
  canvas: boolean
  projectId: string | null
  threadId: string | null
  actions: AppActions
  /** The command modifier as hints name it. */
  mod: string
  /** Whether the project has several boards. */
  assembly: boolean
  hasReleaseNotes: boolean
  /**
   * Null where there is no dashboard to open; the command is then missing.
   */
  openDashboard: Command | null
}

const ui = useUiStore.getState() // for its operations, which never change

/**
 * Groups without items are returned too; filterPalette removes them. Their order here is the order
 * shown while the query is empty.
 */
export function paletteCommands(context: PaletteContext): PaletteGroup[] {
  const { canvas, projectId } = context
  return [
    { heading: 'Project', items: projectId ? [CLOSE_PROJECT] : [] },
    ...(projectId && canvas ? areaCommands(context) : []),
    { heading: 'Actions', items: actionCommands(context) },
    { heading: 'Board tabs', items: projectId && !canvas ? tabCommands(context) : [] },
  ]
}

/**
 * Exported because the palette compares its id, to keep it from being the start row or the
 * remembered pick.
 */
export const CLOSE_PROJECT: PaletteItem = {
  id: 'close-project',
  label: 'Close project · Home',
  terms: 'close project return home open different project',
  run: () => ui.requestProjectClose(true),
}

/**
 * The area is part of each view's id, so a view listed in two areas still gives two distinct
 * items. The digit is hinted only in the area that workspaceAreaForView names for the view.
 */
function areaCommands({ mod, assembly }: PaletteContext): PaletteGroup[] {
  return WORKSPACE_AREAS.map(({ id: area, label, words = label, views }) => {
    // With several boards, the `cinema` and `art` views are withheld from the boards area; other
    // areas keep all of theirs.
    const offered = views.filter(({ tab }) => !(assembly && area === 'boards' && (tab === 'cinema' || tab === 'art')))
    const items: PaletteItem[] = offered.map((view) => ({
      id: `view:${area}:${view.tab}`,
      label: view.label,
      terms: view.terms,
      hint: workspaceAreaForView(view.tab) === area ? digitHint(mod, view.tab) : null,
      // Picking sets both the area and the tab, since the tab alone would not say which area it
      // was picked from.
      run: () => {
        ui.setWorkspaceArea(area)
        ui.setWorkspaceTab(view.tab)
      },
    }))
    // Tests the area's own views, not the offered ones: only an area that has none by definition
    // gets a row for itself.
    if (views.length === 0)
      items.push({
        id: `area:${area}`,
        label: area === 'overview' ? 'Project overview' : label,
        terms: words,
        run: () => ui.setWorkspaceArea(area),
      })
    return { heading: assembly && area === 'boards' ? 'Boards' : label, items }
  })
}

/**
 * indexOf gives -1 for a tab beyond the numbered ones, which becomes 0 and so no hint. The first
 * tab has index 0 and, with `Ctrl` as the modifier, the hint `Ctrl + 1`.
 */
function digitHint(mod: string, tab: BoardTab): string | null {
  const digit = numberedTabs().indexOf(tab) + 1
  return digit > 0 ? `${mod} + ${digit}` : null
}

const tabCommands = ({ mod }: PaletteContext): PaletteItem[] =>
  BOARD_TABS.map((tab) => ({
    id: `tab:${tab}`,
    label: VIEW_FACTS[tab].label,
    terms: `tab ${VIEW_FACTS[tab].label}`,
    hint: digitHint(mod, tab),
    run: () => ui.setBoardTab(tab),
  }))

/**
 * Read from the store at the moment of building, not subscribed to; the label shows two decimals,
 * so 0.1 appears as `0.10 mm`.
 */
function boardCommands({ projectId, actions }: PaletteContext): PaletteItem[] {
  const { stencilThicknessByProject } = useUiStore.getState()
  const thickness = stencilThicknessMm(projectId && stencilThicknessByProject[projectId]).toFixed(2)
  const commands: [BoardAction, label: string, terms: string][] = [
    ['routeBoard', 'Route board', 'route board'],
    ['runDrc', 'Run DRC', 'run drc'],
    ['renderBoard', 'Render board', 'render board'],
    ['exportStencil', `Export solder stencil · ${thickness} mm`, 'export solder stencil'],
    ['exportLaserStencil', 'Export laser-cut stencil (0.1 mm Mylar)', 'export laser cut stencil mylar lightburn'],
  ]
  // The terms double as the id and must therefore differ between commands. Unlike the label they
  // leave out the thickness, so a remembered pick survives a change of it.
  return commands.map(([action, label, terms]) => ({ id: terms, label, terms, run: actions[action] }))
}

function actionCommands(context: PaletteContext): PaletteItem[] {
  const { canvas, projectId, threadId, actions, mod, hasReleaseNotes, openDashboard } = context
  // The classic layout offers the chat commands even without an open thread; the canvas needs one.
  const hasChat = !canvas || threadId !== null
  const sidebarLabel = canvas ? 'Browse projects & conversations' : 'Toggle sidebar'
  // Here too the terms are the id, so two commands with the same terms would collide. Without keys
  // the hint stays undefined.
  const command = (label: string, terms: string, run: Command, keys?: string): PaletteItem => ({
    id: terms,
    label,
    terms,
    run,
    hint: keys && `${mod} + ${keys}`,
  })

  // A condition that fails leaves false in the list, or null for the dashboard, instead of an
  // item.
  const commands = [
    command(canvas ? 'New conversation' : 'New chat', 'new chat conversation', actions.newChat, 'Shift + O'),
    !canvas && command('Finish it', 'finish it', actions.finishIt),
    ...(projectId && !canvas ? boardCommands(context) : []),
    canvas && command('Ask Tallvine', 'ask tallvine assistant finish it', ui.focusComposer),
    hasChat && command('Pin / unpin chat', 'pin unpin thread chat conversation', actions.pinThread, 'Shift + P'),
    hasChat && command('Branch chat', 'branch thread chat conversation', actions.branchThread, 'Shift + D'),
    command('Open sketch pad', 'open sketch pad drawing', actions.openSketch, 'Shift + S'),
    command('Settings', 'settings', actions.openSettings, ','),
    hasReleaseNotes && command('What’s new', 'whats new release notes', () => ui.setWhatsNewOpen(true)),
    command('Parts Inventory', 'parts inventory', () => ui.setInventoryOpen(true)),
    hasComputers(useSavedHosts.getState()) && command('Computers', 'computers paired remote switch', openComputers),
    openDashboard && command('Open Tallvine dashboard', 'open tallvine dashboard', openDashboard),
    command(
      projectId ? 'Project conversations' : sidebarLabel,
      'toggle sidebar browse projects & conversations',
      ui.toggleSidebar,
      'B',
    ),
    command(
      canvas ? 'Switch canvas / conversation' : 'Toggle board panel',
      'toggle board panel switch canvas / conversation',
      ui.toggleBoard,
      'Shift + B',
    ),
  ]
  // Takes out those placeholders, which also narrows the type to real items.
  return commands.filter((item) => item !== null && item !== false)
}
