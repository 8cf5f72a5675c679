import { type BoardTab, type WorkspaceArea, workspaceViews } from './view-facts.ts'
import type { UiFields } from './ui-state.ts'

/** The screens that cover the workspace. */
export const SCREENS_CLOSED = { activeOpenSourceId: null, inventoryOpen: false, orderFlowOpen: false }

/** Shows a view of the project, and makes it the place where the project opens next time. */
export const showView = (state: UiFields, projectId: string, area: WorkspaceArea, tab: BoardTab) => ({
  workspaceArea: area,
  boardTab: tab,
  boardOpen: true,
  workspaceByProject: { ...state.workspaceByProject, [projectId]: { area, tab } },
})

/** Moves to an area and a view. The view that is left is remembered, too, however it was reached. */
export function workspaceNavigationState(state: UiFields, area: WorkspaceArea, tab: BoardTab): Partial<UiFields> {
  const projectId = state.activeProjectId
  if (!projectId) return { workspaceArea: area, boardTab: tab, boardOpen: true }

  const tabs = { ...state.workspaceTabsByProject[projectId] }
  const remember = (place: WorkspaceArea, view: BoardTab) => {
    if (workspaceViews(place).some((offered) => offered.tab === view)) tabs[place] = view
  }
  remember(state.workspaceArea, state.boardTab)
  remember(area, tab)
  return {
    ...showView(state, projectId, area, tab),
    workspaceTabsByProject: { ...state.workspaceTabsByProject, [projectId]: tabs },
  }
}

/** Where a project was left, or where it opens for the first time. */
export function rememberedLocation(state: UiFields, projectId: string | null) {
  const location = projectId ? state.workspaceByProject[projectId] : undefined
  return { workspaceArea: location?.area ?? 'boards', boardTab: location?.tab ?? 'pcb' } as const
}

/** Opens a project, or none, with nothing left over from the one before. */
export function projectNavigationState(state: UiFields, projectId: string | null): Partial<UiFields> {
  return {
    activeProjectId: projectId,
    activeThreadId: null,
    schematicFocus: null,
    rootFinding: null,
    assemblyFinding: null,
    commentToReveal: null,
    fileToReveal: null,
    projectPickerOpen: false,
    ...SCREENS_CLOSED,
    ...(state.canvasMode && { boardOpen: true, assistantOpen: false, canvasNavigationOpen: false }),
    ...rememberedLocation(state, projectId),
  }
}

export const newChatInProjectState = (projectId: string | null): Partial<UiFields> => ({
  activeProjectId: projectId,
  activeThreadId: null,
  projectPickerOpen: !projectId,
  sidebarListTab: 'projects',
  ...SCREENS_CLOSED,
})
