/*
 * Builds the store actions that move between projects, areas, views and earlier locations. An open
 * project is never swapped for another directly: the attempt only raises the exit question, and
 * `closeProject` has to succeed before the next one can open. What a move changes is worked out by
 * the navigation rules, and the actions add what is special to them, such as closing screens.
 * Moves to a view also update the remembered tabs of the project, from which `setWorkspaceArea`
 * picks the view later.
 */
import { withEntry } from '../entries.ts'
import {
  newChatInProjectState,
  projectNavigationState,
  rememberedLocation,
  SCREENS_CLOSED,
  workspaceNavigationState,
} from '../navigation-rules.ts'
import type { ProjectAction } from '../screens.ts'
import {
  type BoardTab,
  isBoardTab,
  type WorkspaceArea,
  workspaceAreaForView,
  workspaceTabForArea,
} from '../view-facts.ts'
import { NO_CHANGE, type ProjectExitBlock, type UiFields, type Write } from '../ui-state.ts'

export interface NavigationOperations {
  /**
   * Tells whether the project is open afterwards. While another one is open it isn't: the user is asked to close that
   * one first.
   */
  setActiveProject: (projectId: string | null) => boolean
  /** Tells whether the project was closed. An unfinished edit keeps it open. */
  closeProject: () => boolean
  /** Asks the user whether to close the project, or takes the question back. Afterwards they may want to remove it. */
  requestProjectClose: (requested: boolean, removal?: ProjectAction | null) => void
  setProjectExitBlock: (key: string, block: ProjectExitBlock | null) => void
  startNewChatInProject: (projectId: string | null) => void
  /** Opens an area with the view that it showed last. */
  setWorkspaceArea: (area: WorkspaceArea) => void
  /** Shows a view within the current area. */
  setWorkspaceTab: (tab: BoardTab) => void
  /** Shows a view in its home area. */
  setBoardTab: (tab: BoardTab) => void
  navigateBack: () => void
  /** A history never goes over from one core service to another. */
  setNavigationEndpoint: (endpoint: string | null) => void
}

/**
 * `read` serves the actions that return a result, as they must decide before they write. The
 * others decide inside the write, on the state that it is given.
 */
export function navigationOperations(write: Write, read: () => UiFields): NavigationOperations {
  return {
    setActiveProject(projectId) {
      const { activeProjectId } = read()
      // Asking for the open project succeeds without a write, so its chat and view stay as they
      // are. The same holds for null while none is open.
      if (projectId === activeProjectId) return true
      // This includes null: with amp open, `setActiveProject(null)` returns false and only raises
      // the question.
      if (activeProjectId) {
        write({ projectExitRequested: true })
        return false
      }
      write((state) => projectNavigationState(state, projectId))
      return true
    },

    closeProject() {
      const { activeProjectId, projectExitBlocks } = read()
      // Only blocks of the active project count. One that is held for another project doesn't stop
      // the closing.
      if (Object.values(projectExitBlocks).some((block) => block.projectId === activeProjectId)) {
        write({ projectExitRequested: true })
        return false
      }
      // `removalAfterExit` is not reset here, so the wish to remove the project is still known
      // once it has closed.
      write((state) => ({
        ...projectNavigationState(state, null),
        projectExitRequested: false,
        paletteOpen: false,
      }))
      return true
    },

    // Leaving out the removal clears an earlier one, so taking the question back also takes back
    // the removal.
    requestProjectClose: (requested, removalAfterExit = null) =>
      write({ projectExitRequested: requested, removalAfterExit }),

    setProjectExitBlock: (key, block) =>
      write((state) => ({ projectExitBlocks: withEntry(state.projectExitBlocks, key, block) })),

    startNewChatInProject: (projectId) =>
      write((state) => {
        // Null counts as another project, too: a chat without a project needs the open one closed
        // first.
        if (state.activeProjectId && projectId !== state.activeProjectId) return { projectExitRequested: true }
        // Null gets here only while no project is open, and then the project picker opens.
        // Findings are dropped and the remembered view is restored only when this call opens the
        // project. For the one that is already open the view stays.
        return {
          ...newChatInProjectState(projectId),
          composerFocusNonce: state.composerFocusNonce + 1,
          assistantOpen: true,
          ...(state.canvasMode && { canvasNavigationOpen: false }),
          ...(projectId &&
            !state.activeProjectId && {
              rootFinding: null,
              assemblyFinding: null,
              ...rememberedLocation(state, projectId),
            }),
        }
      }),

    setWorkspaceArea: (area) =>
      write((state) => {
        // For the current area the tab on show is taken, since the remembered one can be older or
        // absent.
        const remembered =
          area === state.workspaceArea
            ? state.boardTab
            : state.workspaceTabsByProject[state.activeProjectId ?? '']?.[area]
        const tab = workspaceTabForArea(area, remembered) ?? state.boardTab
        return { ...workspaceNavigationState(state, area, tab), ...SCREENS_CLOSED }
      }),

    // Unlike the two other ways to a view, this one leaves a covering screen open.
    setWorkspaceTab: (tab) => write((state) => workspaceNavigationState(state, state.workspaceArea, tab)),

    setBoardTab: (tab) =>
      write((state) => ({
        ...workspaceNavigationState(state, workspaceAreaForView(tab), tab),
        ...SCREENS_CLOSED,
      })),

    navigateBack: () =>
      write((state) => {
        const location = state.navigationHistory.at(-1)
        // An entry of another project can't be returned to, so the history is emptied and the view
        // stays.
        if (!location || location.projectId !== state.activeProjectId) return { navigationHistory: [] }

        const { projectId, area, tab, filePath } = location
        // The fields below have to follow the spread, which sets `boardOpen` to true. A location
        // without a board removes the project's chosen board. The entry used is dropped: from A, B
        // the user arrives at B, and A remains for the next step.
        return {
          ...workspaceNavigationState(state, area, isBoardTab(tab) ? tab : 'pcb'),
          boardOpen: location.boardOpen,
          activeOpenSourceId: location.openSourceId,
          inventoryOpen: location.inventoryOpen,
          orderFlowOpen: location.orderFlowOpen,
          assemblyBoardByProject: withEntry(state.assemblyBoardByProject, projectId, location.board),
          fileToReveal: area === 'files' && filePath ? { projectId, path: filePath } : null,
          canvasNavigationOpen: false,
          navigationHistory: state.navigationHistory.slice(0, -1),
        }
      }),

    // Setting the same endpoint again keeps the history. A different one also clears the selected
    // files and the schematic focus.
    setNavigationEndpoint: (endpoint) =>
      write((state) =>
        endpoint === state.navigationEndpoint
          ? NO_CHANGE
          : { navigationEndpoint: endpoint, navigationHistory: [], selectedFileByProject: {}, schematicFocus: null },
      ),
  }
}
