import type { AssemblySelection } from '../../data/inspections/assembly.ts'
import type { BoardTab, WorkspaceArea } from './view-facts.ts'

/** One entry of the back history. */
export interface WorkspaceLocation {
  projectId: string
  area: WorkspaceArea
  tab: BoardTab
  boardOpen: boolean
  openSourceId: string | null
  inventoryOpen: boolean
  orderFlowOpen: boolean
  board: AssemblySelection | null
  filePath: string | null
}

interface LocationState {
  activeProjectId: string | null
  workspaceArea: WorkspaceArea
  boardTab: BoardTab
  boardOpen: boolean
  activeOpenSourceId: string | null
  inventoryOpen: boolean
  orderFlowOpen: boolean
  assemblyBoardByProject: Record<string, AssemblySelection>
  selectedFileByProject: Record<string, string>
}

/** Where the user is; null while no project is open. */
export function historyLocation(state: LocationState): WorkspaceLocation | null {
  const projectId = state.activeProjectId
  if (!projectId) return null
  return {
    projectId,
    area: state.workspaceArea,
    tab: state.boardTab,
    boardOpen: state.boardOpen,
    openSourceId: state.activeOpenSourceId,
    inventoryOpen: state.inventoryOpen,
    orderFlowOpen: state.orderFlowOpen,
    board: state.assemblyBoardByProject[projectId] ?? null,
    filePath: state.selectedFileByProject[projectId] ?? null,
  }
}

/** Whether two locations are one step of the history: choosing another file, or another board while none shows, is none. */
export function sameWorkspaceLocation(a: WorkspaceLocation, b: WorkspaceLocation): boolean {
  return (
    a.projectId === b.projectId &&
    a.area === b.area &&
    a.tab === b.tab &&
    a.boardOpen === b.boardOpen &&
    a.openSourceId === b.openSourceId &&
    a.inventoryOpen === b.inventoryOpen &&
    a.orderFlowOpen === b.orderFlowOpen &&
    (a.area !== 'boards' || sameBoard(a.board, b.board))
  )
}

function sameBoard(a: AssemblySelection | null, b: AssemblySelection | null): boolean {
  if (!a || !b) return a === b
  return (
    a.projectId === b.projectId &&
    a.instanceId === b.instanceId &&
    a.sourceId === b.sourceId &&
    a.manifestSha256 === b.manifestSha256
  )
}

const HISTORY_LENGTH = 40

/** The history after one write. `coalesced` says that an earlier write of the same action has already made its entry. */
export function recordWorkspaceHistory(
  history: WorkspaceLocation[],
  before: WorkspaceLocation | null,
  after: WorkspaceLocation | null,
  coalesced: boolean,
): WorkspaceLocation[] {
  if (!before || !after || before.projectId !== after.projectId) return history.length > 0 ? [] : history
  if (coalesced || sameWorkspaceLocation(before, after)) return history
  return [...history, before].slice(-HISTORY_LENGTH)
}
