import type { ComponentType } from 'react'
import type { BoardRef } from '../../data/connection/board-ref.ts'
import { type BoardTab, VIEW_FACTS, type WorkspaceArea } from './view-facts.ts'

// Each of these screens is given a place of fixed size, which scrolls what is higher than itself. One that is to fill its
// place, as a drawing does, takes its height (`h-full`) and scrolls within itself, if at all.

type BoardView = ComponentType<{
  /** Shown on the canvas, with its tools in the canvas's own controls row. */
  canvas?: boolean
  onOpenChecks?: () => void
  /** For the PCB's drawing: shows the board as it will look. */
  onShowPreview?: () => void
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
 * The screen of each board view. The shell's `install-board-views.ts` fills the three tables when the workspace loads.
 */
export const BOARD_VIEWS = {} as Installed<BoardViews>

/** The same for the areas that have a screen of their own instead of board views. */
export const AREA_SCREENS: Installed<AreaScreens> = {}

/** What the board panel shows in place of a single view, or beside the views. */
export const BOARD_SCREENS = {} as Installed<BoardScreens>

/** The overview stands in for the boards of an assembly, and leads from one to another. */
export const areaOnShow = (area: WorkspaceArea, tab: BoardTab, assembly: boolean): WorkspaceArea =>
  assembly && area === 'boards' && !VIEW_FACTS[tab].isTask ? 'overview' : area
