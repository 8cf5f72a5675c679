import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { ComponentType } from 'react'
import { AssemblyLayers } from './board/assembly-layers.tsx'
import { WORKSPACE_AREAS, type WorkspaceArea, workspaceViews } from './state/areas.ts'
import type { BoardTab } from './state/tables.ts'

export type BoardView = ComponentType<{
  /** Shown on the canvas, with its tools in the canvas's own controls row. */
  canvas?: boolean
  onOpenChecks?: () => void
  /** For the files: shows what is made for manufacturing in place of the explorer. */
  exportFocus?: boolean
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

/** What the board panel shows in place of a single view, or beside the views. */
export const BOARD_SCREENS: { [Name in keyof BoardScreenProps]: ComponentType<BoardScreenProps[Name]> | null } = {
  preview: null,
  comparison: null,
  checks: null,
  outputs: null,
  importedBoard: null,
  previewUpdates: null,
}

/** The screen of each board view. No menu, tab or shortcut leads to one that is null. */
export const BOARD_VIEWS: Record<BoardTab, BoardView | null> = {
  schematic: null,
  pcb: null,
  cinema: null,
  '3d': null,
  cad: null,
  drc: null,
  renders: null,
  files: null,
  bom: null,
  art: null,
  notes: null,
  diff: null,
  comments: null,
  updates: null,
  placement: null,
  layers: BOARD_SCREENS.preview && AssemblyLayers,
}

export type AreaScreen = ComponentType<{
  projectId: string
  /** For the overview, when it stands in for the boards of an assembly. */
  boardPicker?: boolean
}>

/** The same for the areas that have a screen of their own instead of board views. */
export const AREA_SCREENS: Partial<Record<WorkspaceArea, AreaScreen | null>> = {
  overview: null,
  status: null,
  connections: null,
  history: null,
}

export const offeredViews = (area: WorkspaceArea) => workspaceViews(area).filter(({ tab }) => BOARD_VIEWS[tab])

const isAreaOffered = (area: WorkspaceArea): boolean => Boolean(AREA_SCREENS[area]) || offeredViews(area).length > 0

/** The areas that have something to show. */
export const offeredAreas = () => WORKSPACE_AREAS.filter(({ id }) => isAreaOffered(id))
