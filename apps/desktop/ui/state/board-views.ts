import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { ComponentType } from 'react'
import { WORKSPACE_AREAS, type WorkspaceArea, workspaceViews } from './areas.ts'
import type { BoardTab } from './tables.ts'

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
  preview: { projectId: string; mode: 'pcb' | '3d' | 'layers' }
  comparison: { projectId: string; active: 'pcb' | 'schematic' | '3d'; onOpenChecks: () => void }
  checks: { projectId: string; open: boolean; onClose: () => void }
  outputs: { projectId: string }
  importedBoard: { projectId: string }
  /** Shows nothing, and keeps the previews of one board up to date. */
  previewUpdates: { projectId: string; directory?: string; board?: BoardSourceSelection }
}

export type BoardViews = Record<BoardTab, BoardView | null>
export type AreaScreens = Partial<Record<WorkspaceArea, AreaScreen | null>>
export type BoardScreens = { [Name in keyof BoardScreenProps]: ComponentType<BoardScreenProps[Name]> | null }

/**
 * The screen of each board view. No menu, tab or shortcut leads to one that is null. The shell's own `board-views.ts`
 * fills the three tables when the workspace loads.
 */
export const BOARD_VIEWS = {} as BoardViews

/** The same for the areas that have a screen of their own instead of board views. */
export const AREA_SCREENS: AreaScreens = {}

/** What the board panel shows in place of a single view, or beside the views. */
export const BOARD_SCREENS = {} as BoardScreens

export const offeredViews = (area: WorkspaceArea) => workspaceViews(area).filter(({ tab }) => BOARD_VIEWS[tab])

/** The areas that have something to show. */
export const offeredAreas = () => WORKSPACE_AREAS.filter(({ id }) => AREA_SCREENS[id] || offeredViews(id).length > 0)

/** The overview stands in for the boards of an assembly, and leads from one to another. */
export const areaOnShow = (area: WorkspaceArea, tab: BoardTab, assembly: boolean): WorkspaceArea =>
  assembly && area === 'boards' && tab !== 'cinema' && tab !== 'placement' ? 'overview' : area

/** Whether there is anything to see at a place of the project. */
export function hasScreen(area: WorkspaceArea, tab: BoardTab, assembly: boolean): boolean {
  const shown = areaOnShow(area, tab, assembly)
  return Boolean(workspaceViews(shown).length > 0 ? BOARD_VIEWS[tab] : AREA_SCREENS[shown])
}
