/*
 * Turns calls from the screens into patches of the UI state, passed to `write` as an object or as
 * a function of the current state. Two wrappers guard the patches: `writeInProject` gives
 * NO_CHANGE when no project is open, and `writeFor` also when the open project isn't the one
 * named. Plain `write` serves what may be stored for a project that isn't open, such as pins,
 * visits and the stencil thickness. Operations that lead to another view put their request and the
 * `showView` patch into one write, so neither is applied without the other.
 */
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import {
  type AssemblyMapPosition,
  type AssemblySelection,
  parseAssemblyMapPosition,
} from '../../../data/inspections/assembly.ts'
import type { KeptOutputChoice } from '../../../data/inspections/kept-outputs.ts'
import { lastEntries, withEntry, withLastEntry } from '../entries.ts'
import type { AssemblyCheckFinding, RootCheckFinding } from '../../../data/inspections/pinned-findings.ts'
import { SCREENS_CLOSED, showView } from '../navigation-rules.ts'
import type { BoardTab } from '../view-facts.ts'
import { DEFAULT_PARTS_VIEW, type PartsView, stencilThicknessMm } from '../tables.ts'
import { NO_CHANGE, type PageUiFields, type UiFields, type Write } from '../ui-state.ts'

/** What the page remembers of each project, and what one screen asks another to show of it. */
export interface ProjectOperations {
  /** Chooses the member board of the open project; a selection of another project changes nothing. */
  setAssemblyBoard: (selection: AssemblySelection | null) => void
  setAssemblyMapPosition: (key: string, projectId: string, instanceId: string, position: AssemblyMapPosition) => void
  resetAssemblyMapLayout: (key: string, projectId: string) => void
  setBoardComparison: (enabled: boolean) => void
  setBoardWorkspacePath: (projectId: string, path: string) => void
  setKeptOutputChoice: (key: string, choice: KeptOutputChoice | null) => void
  setStencilThickness: (projectId: string, mm: number) => void
  rememberPartsView: (key: string, patch: Partial<PartsView>) => void
  setSchematicPage: (key: string, path: string | null) => void
  rememberProjectFile: (projectId: string, path: string) => void
  recordProjectVisit: (endpoint: string | null, projectId: string | null) => void
  setProjectPinned: (projectId: string, pinned: boolean) => void
  openRootFinding: (finding: RootCheckFinding) => void
  openAssemblyFinding: (finding: AssemblyCheckFinding) => void
  dismissRootFinding: () => void
  dismissAssemblyFinding: () => void
  openBoardComment: (id: string, view: BoardTab, board?: BoardSourceSelection) => void
  openProjectFile: (path: string) => void
  setPartLinkFocus: (focus: PageUiFields['partLinkFocus']) => void
}

/**
 * Limits two maps separately: the parts views and the schematic pages.
 */
const REMEMBERED_VIEWS = 64
/**
 * Counts the project ids in one endpoint's list, whereas RECENT_ENDPOINTS limits how many such
 * lists are kept.
 */
const RECENT_PROJECTS = 20
const RECENT_ENDPOINTS = 20

export function projectOperations(write: Write): ProjectOperations {
  /** For what makes sense only in an open project. */
  const writeInProject = (patch: (state: UiFields, projectId: string) => Partial<UiFields>) =>
    write((state) => (state.activeProjectId ? patch(state, state.activeProjectId) : NO_CHANGE))

  /** For what is meant for one project and comes too late once another is open. */
  const writeFor = (projectId: string, patch: (state: UiFields) => Partial<UiFields>) =>
    writeInProject((state, activeProjectId) => (projectId === activeProjectId ? patch(state) : NO_CHANGE))

  return {
    setAssemblyBoard: (selection) =>
      writeInProject((state, projectId) => {
        // A null selection passes this check and reaches `withEntry` as null, so the choice can be
        // cleared without naming a project.
        if (selection && selection.projectId !== projectId) return NO_CHANGE
        // The finding goes in the same patch, because it was opened for a particular board and the
        // choice may now be another.
        return {
          assemblyBoardByProject: withEntry(state.assemblyBoardByProject, projectId, selection && { ...selection }),
          assemblyFinding: null,
        }
      }),

    // `projectId` only decides whether the write still counts; the layout itself is filed under
    // `key`.
    setAssemblyMapPosition: (key, projectId, instanceId, position) =>
      writeFor(projectId, ({ assemblyMapLayouts }) => {
        const parsed = parseAssemblyMapPosition(position)
        if (!parsed || !instanceId) return NO_CHANGE
        // Replaces one instance and keeps the others. For a key without a layout the inner spread
        // adds nothing, so the first position creates the layout.
        return {
          assemblyMapLayouts: { ...assemblyMapLayouts, [key]: { ...assemblyMapLayouts[key], [instanceId]: parsed } },
        }
      }),
    resetAssemblyMapLayout: (key, projectId) =>
      writeFor(projectId, (state) => ({ assemblyMapLayouts: withEntry(state.assemblyMapLayouts, key, null) })),

    setBoardComparison: (enabled) =>
      writeInProject((state, projectId) => ({
        boardComparisonByProject: { ...state.boardComparisonByProject, [projectId]: enabled },
      })),
    // Needs no open project, unlike the comparison above: the path is stored under the id that the
    // caller gives.
    setBoardWorkspacePath: (projectId, path) =>
      write((state) => ({ boardWorkspacePaths: { ...state.boardWorkspacePaths, [projectId]: path } })),
    setKeptOutputChoice: (key, choice) =>
      write((state) => ({ keptOutputChoices: withEntry(state.keptOutputChoices, key, choice && { ...choice }) })),
    // What is stored is the result of `stencilThicknessMm`, not `mm` as given.
    setStencilThickness: (projectId, mm) =>
      write((state) => ({
        stencilThicknessByProject: { ...state.stencilThicknessByProject, [projectId]: stencilThicknessMm(mm) },
      })),

    // Later spreads win: defaults, then the remembered view, then the patch. A patch of one field
    // therefore keeps the rest, but a field given as undefined overwrites the remembered value.
    rememberPartsView: (key, patch) =>
      write(({ partsViewByProject: views }) => ({
        partsViewByProject: lastEntries(
          { ...views, [key]: { ...DEFAULT_PARTS_VIEW, ...views[key], ...patch } },
          REMEMBERED_VIEWS,
        ),
      })),
    // An empty path counts as null, that is, as no page chosen.
    setSchematicPage: (key, path) =>
      write((state) => ({
        schematicPageBySource: withLastEntry(state.schematicPageBySource, key, path || null, REMEMBERED_VIEWS),
      })),

    rememberProjectFile: (projectId, path) =>
      writeFor(projectId, ({ selectedFileByProject: files }) =>
        files[projectId] === path ? NO_CHANGE : { selectedFileByProject: { ...files, [projectId]: path } },
      ),
    recordProjectVisit: (endpoint, projectId) =>
      write(({ recentProjectsByEndpoint: recent }) => {
        if (!endpoint || !projectId) return NO_CHANGE
        const visited = recent[endpoint] ?? []
        // A repeated visit to the newest project writes nothing.
        if (visited[0] === projectId) return NO_CHANGE
        // The id is taken out before it is put in front, so it never stands twice: visiting c in
        // [a, b, c] gives [c, a, b]. Since this comes before the cut, a revisit in a full list of
        // 20 loses nothing, while a new project pushes out the last.
        const projects = [projectId, ...visited.filter((id) => id !== projectId)].slice(0, RECENT_PROJECTS)
        return { recentProjectsByEndpoint: withLastEntry(recent, endpoint, projects, RECENT_ENDPOINTS) }
      }),
    setProjectPinned: (projectId, pinned) =>
      write((state) => {
        // Removing the id first prevents duplicates and makes pinning again a move to the end:
        // pinning a in [a, b] gives [b, a].
        const others = state.pinnedProjectIds.filter((id) => id !== projectId)
        return { pinnedProjectIds: pinned ? [...others, projectId] : others }
      }),

    // Does nothing if the user has opened another project meanwhile. SCREENS_CLOSED is spread
    // last, so it wins over `showView` wherever both set a field.
    openRootFinding: (finding) =>
      writeFor(finding.projectId, (state) => ({
        rootFinding: { ...finding, point: { ...finding.point } },
        assemblyFinding: null,
        ...showView(state, finding.projectId, 'boards', 'pcb'),
        ...SCREENS_CLOSED,
      })),
    // Also makes the finding's board the chosen one, in the same patch, so that the board view and
    // the finding agree. The project comes from the selection.
    openAssemblyFinding: (finding) => {
      const { projectId } = finding.selection
      writeFor(projectId, (state) => ({
        assemblyFinding: { ...finding, selection: { ...finding.selection }, point: { ...finding.point } },
        assemblyBoardByProject: { ...state.assemblyBoardByProject, [projectId]: { ...finding.selection } },
        ...showView(state, projectId, 'boards', 'pcb'),
        ...SCREENS_CLOSED,
      }))
    },
    // Only the finding goes; the view and the chosen board stay as they are.
    dismissRootFinding: () => write({ rootFinding: null }),
    dismissAssemblyFinding: () => write({ assemblyFinding: null }),

    // Without `board` the spread adds no member at all, so the request carries just the project,
    // the id and the view.
    openBoardComment: (id, view, board) =>
      writeInProject((state, projectId) => ({
        commentToReveal: { projectId, id, view, ...(board && { board: { ...board } }) },
        ...showView(state, projectId, 'boards', view),
        ...SCREENS_CLOSED,
      })),
    // Adds no SCREENS_CLOSED, unlike the operations that lead to the boards.
    openProjectFile: (path) =>
      writeInProject((state, projectId) => ({
        fileToReveal: { projectId, path },
        ...showView(state, projectId, 'files', 'files'),
      })),
    setPartLinkFocus: (focus) => write({ partLinkFocus: focus }),
  }
}
