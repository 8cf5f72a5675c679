import type { WorkspaceArea } from '../../state/view-facts.ts'
import type { BoardTab, UiState } from '../../state/ui-store.ts'

/** The views that can stand side by side. */
export type ComparedTab = 'pcb' | 'schematic' | '3d'

export const comparedTab = (area: WorkspaceArea, tab: BoardTab): ComparedTab | null =>
  area === 'boards' && (tab === 'pcb' || tab === 'schematic' || tab === '3d') ? tab : null

/** Whether the user has chosen to see the project's three views at once. */
export const comparesViews = ({ activeProjectId, boardComparisonByProject }: UiState): boolean =>
  activeProjectId !== null && boardComparisonByProject[activeProjectId] === true
