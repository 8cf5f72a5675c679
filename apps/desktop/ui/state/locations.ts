import type { AssemblySelection } from '../../data/inspections/assembly.ts'
import type { BoardTab } from './tables.ts'

export type WorkspaceArea =
  | 'overview'
  | 'status'
  | 'boards'
  | 'connections'
  | 'history'
  | 'mechanical'
  | 'parts'
  | 'outputs'
  | 'review'
  | 'files'

/** A board view as one area offers it; its label may differ from area to area. */
export interface WorkspaceView {
  tab: BoardTab
  label: string
}

export const WORKSPACE_AREAS: readonly { id: WorkspaceArea; label: string; views: readonly WorkspaceView[] }[] = [
  { id: 'overview', label: 'Overview', views: [] },
  { id: 'status', label: 'Status', views: [] },
  {
    id: 'boards',
    label: 'Board',
    views: [
      { tab: 'pcb', label: '2D' },
      { tab: 'schematic', label: 'Schematic' },
      { tab: '3d', label: '3D' },
      { tab: 'layers', label: 'Layers' },
      { tab: 'cinema', label: 'Routing' },
      { tab: 'art', label: 'Artwork' },
      { tab: 'placement', label: 'Placement' },
    ],
  },
  { id: 'connections', label: 'Connections', views: [] },
  { id: 'history', label: 'History', views: [] },
  { id: 'mechanical', label: 'Mechanical', views: [{ tab: 'cad', label: 'Enclosure & CAD' }] },
  { id: 'parts', label: 'Parts', views: [{ tab: 'bom', label: 'Parts & shopping' }] },
  {
    id: 'outputs',
    label: 'Outputs',
    views: [
      { tab: 'renders', label: 'Library' },
      { tab: '3d', label: 'Models & video' },
      { tab: 'files', label: 'Export files' },
    ],
  },
  {
    id: 'review',
    label: 'Review',
    views: [
      { tab: 'updates', label: 'Updates' },
      { tab: 'diff', label: 'Changes' },
      { tab: 'comments', label: 'Comments' },
      { tab: 'drc', label: 'Checks' },
    ],
  },
  {
    id: 'files',
    label: 'Files',
    views: [
      { tab: 'files', label: 'Files' },
      { tab: 'notes', label: 'Notes' },
    ],
  },
]

const HOME_AREAS: Record<string, WorkspaceArea> = {
  cad: 'mechanical',
  bom: 'parts',
  renders: 'outputs',
  updates: 'review',
  diff: 'review',
  comments: 'review',
  drc: 'review',
  files: 'files',
  notes: 'files',
}

/** The area in which a view opens when nothing else names one. */
export const workspaceAreaForView = (view: string): WorkspaceArea =>
  Object.hasOwn(HOME_AREAS, view) ? HOME_AREAS[view]! : 'boards'

export const workspaceViews = (area: WorkspaceArea): readonly WorkspaceView[] =>
  WORKSPACE_AREAS.find(({ id }) => id === area)?.views ?? []

/** The view that an area opens with; null for an area without views. */
export function workspaceTabForArea(area: WorkspaceArea, remembered?: BoardTab | null): BoardTab | null {
  const tabs = workspaceViews(area).map((view) => view.tab)
  return tabs.find((tab) => tab === remembered) ?? tabs[0] ?? null
}

/** The draft key of a new chat that belongs to no project. A chat that exists has its thread id as its key. */
export const DRAFT_KEY_NEW = '__new__'

export const newChatDraftKey = (projectId: string | null | undefined): string =>
  projectId ? `${DRAFT_KEY_NEW}:${projectId}` : DRAFT_KEY_NEW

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
