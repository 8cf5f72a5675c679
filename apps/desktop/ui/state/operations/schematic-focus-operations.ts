import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import { historyLocation } from '../locations.ts'
import { withEntry } from '../entries.ts'
import { showView, workspaceNavigationState } from '../navigation-rules.ts'
import { schematicFocusScope } from '../schematic-focus.ts'
import type { UiFields, Write } from '../ui-state.ts'

export interface SchematicFocusOperations {
  /**
   * Shows a component on its sheet, if the request is new, meant for what the user is looking at and in nobody's way.
   * `sources` are the project's boards as just fetched. Whoever wants to know whether it was followed compares
   * `schematicFocus` with its request.
   */
  requestSchematicFocus: (focus: SchematicFocus, endpoint: string, sources?: ProjectBoardSources | null) => void
  /** Ends the focus and returns to where the user was, unless they have gone elsewhere since. */
  clearSchematicFocus: () => void
}

/** All in milliseconds. */
const REMEMBERED_FOR = 60_000
const OLDEST = 30_000
const CLOCK_DIFFERENCE = 5000

export function schematicFocusOperations(write: Write): SchematicFocusOperations {
  return {
    requestSchematicFocus: (focus, endpoint, sources) =>
      write((state) => {
        const key = `${endpoint}/${focus.id}`
        if (Object.hasOwn(state.schematicFocusSeen, key)) return {}

        const now = Date.now()
        const remembered = Object.entries(state.schematicFocusSeen).filter(([, time]) => now - time < REMEMBERED_FOR)
        const schematicFocusSeen = { ...Object.fromEntries(remembered), [key]: focus.requestedAt }
        const age = now - focus.requestedAt
        if (age > OLDEST || -age > CLOCK_DIFFERENCE || !isWelcome(state, focus.projectId, endpoint))
          return { schematicFocusSeen }

        const previous = state.assemblyBoardByProject[focus.projectId]
        const unscoped = focus.board ? null : { board: null }
        const scope = sources ? schematicFocusScope(focus, sources, previous) : unscoped
        if (!scope) return { schematicFocusSeen }

        const returnTo = state.schematicFocus?.returnTo ?? historyLocation(state)
        return {
          schematicFocusSeen,
          schematicFocus: { returnTo, focus: structuredClone(focus), endpoint },
          ...(scope.board && {
            assemblyBoardByProject: { ...state.assemblyBoardByProject, [focus.projectId]: scope.board },
          }),
          ...showView(state, focus.projectId, 'boards', 'schematic'),
          rootFinding: null,
          assemblyFinding: null,
        }
      }),

    clearSchematicFocus: () =>
      write((state) => {
        const returnTo = state.schematicFocus?.returnTo
        const stillThere = state.workspaceArea === 'boards' && state.boardTab === 'schematic'
        if (!returnTo || returnTo.projectId !== state.activeProjectId || !stillThere) return { schematicFocus: null }
        return {
          ...workspaceNavigationState(state, returnTo.area, returnTo.tab),
          boardOpen: returnTo.boardOpen,
          assemblyBoardByProject: withEntry(state.assemblyBoardByProject, returnTo.projectId, returnTo.board),
          schematicFocus: null,
        }
      }),
  }
}

/** Whether the user is in the project's workspace, on the same core service, with no edit that a move would disturb. */
function isWelcome(state: UiFields, projectId: string, endpoint: string): boolean {
  const covered =
    state.settingsOpen ||
    state.sketchOpen ||
    state.inventoryOpen ||
    state.orderFlowOpen ||
    state.activeOpenSourceId !== null
  return (
    !covered &&
    state.activeProjectId === projectId &&
    (!state.navigationEndpoint || state.navigationEndpoint === endpoint) &&
    !Object.values(state.projectExitBlocks).some((block) => block.projectId === projectId)
  )
}
