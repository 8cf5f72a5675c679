import type { ComponentType } from 'react'
import type { WorkspaceArea } from './state/areas.ts'
import type { BoardTab } from './state/tables.ts'

export type BoardView = ComponentType<{
  /** Shown on the canvas, with its tools in the canvas's own controls row. */
  canvas?: boolean
  onOpenChecks?: () => void
}>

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
  layers: null,
}

export type AreaScreen = ComponentType<{ projectId: string }>

/** The same for the areas that have a screen of their own instead of board views. */
export const AREA_SCREENS: Partial<Record<WorkspaceArea, AreaScreen | null>> = {
  overview: null,
  status: null,
  connections: null,
  history: null,
}
