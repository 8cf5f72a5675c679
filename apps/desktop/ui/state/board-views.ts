import type { ComponentType } from 'react'
import type { BoardRef } from '../../data/connection/board-ref.ts'
import {
  BOARD_TABS,
  type BoardTab,
  VIEW_FACTS,
  WORKSPACE_AREAS,
  type WorkspaceArea,
  workspaceViews,
} from './view-facts.ts'

// Each of these screens is given a place of fixed size, which scrolls what is higher than itself. One that is to fill its
// place, as a drawing does, takes its height (`h-full`) and scrolls within itself, if at all.

type BoardView = ComponentType<{
  /** Shown on the canvas, with its tools in the canvas's own controls row. */
  canvas?: boolean
  onOpenChecks?: () => void
  /** For the files: shows what is made for manufacturing in place of the explorer. */
  exportFocus?: boolean
}>

type AreaScreen = ComponentType<{
  projectId: string
  /** For the overview, when it stands in for the boards of an assembly. */
  boardPicker?: boolean
}>

interface BoardScreenProps {
  /** The saved board as it will look, for projects with one board. */
  preview: { projectId: string; mode: 'pcb' | '3d' | 'layers'; onShowDrawing: () => void }
  comparison: { projectId: string; active: 'pcb' | 'schematic' | '3d'; onOpenChecks: () => void }
  checks: { projectId: string; open: boolean; onClose: () => void }
  outputs: { projectId: string }
  importedBoard: { projectId: string }
  /** Shows nothing, and keeps the previews of one board up to date. */
  previewUpdates: { board: BoardRef }
}

export type BoardViews = Record<BoardTab, BoardView>
export type AreaScreens = Partial<Record<WorkspaceArea, AreaScreen>>
export type BoardScreens = { [Name in keyof BoardScreenProps]: ComponentType<BoardScreenProps[Name]> }

/** Until they are installed, and in tests of a single screen, places are empty. */
type Installed<Screens> = { [Name in keyof Screens]: Screens[Name] | null }

/**
 * The screen of each board view. The shell's `install-board-views.ts` fills the three tables when the workspace loads. Menus
 * and shortcuts list the views with `offeredViews` and the functions after it.
 */
export const BOARD_VIEWS = {} as Installed<BoardViews>

/** The same for the areas that have a screen of their own instead of board views. */
export const AREA_SCREENS: Installed<AreaScreens> = {}

/** What the board panel shows in place of a single view, or beside the views. */
export const BOARD_SCREENS = {} as Installed<BoardScreens>

/** The overview stands in for the boards of an assembly, and leads from one to another. */
export const areaOnShow = (area: WorkspaceArea, tab: BoardTab, assembly: boolean): WorkspaceArea =>
  assembly && area === 'boards' && !VIEW_FACTS[tab].toolbar ? 'overview' : area

/** Whether the canvas has anything to show at a place of the project. */
export function hasScreen(area: WorkspaceArea, tab: BoardTab, assembly: boolean): boolean {
  const shown = areaOnShow(area, tab, assembly)
  return Boolean(workspaceViews(shown).length > 0 ? BOARD_VIEWS[tab] : AREA_SCREENS[shown])
}

/** Whether a way to the view leads to it. */
export const isOffered = (area: WorkspaceArea, tab: BoardTab, assembly: boolean): boolean =>
  Boolean(BOARD_VIEWS[tab]) && hasScreen(area, tab, assembly)

export const offeredViews = (area: WorkspaceArea, assembly: boolean) =>
  workspaceViews(area).filter(({ tab }) => isOffered(area, tab, assembly))

export const offeredAreas = (assembly: boolean) =>
  WORKSPACE_AREAS.filter(({ id }) => AREA_SCREENS[id] || offeredViews(id, assembly).length > 0)

/** The classic layout has no areas, and shows each view itself, for assemblies as well. */
export const classicTabs = () => BOARD_TABS.filter((tab) => BOARD_VIEWS[tab])
