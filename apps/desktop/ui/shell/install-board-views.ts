/*
 * Fills the shared tables of board screens, board views and project areas with guarded components,
 * merely by being imported; it exports nothing. `Object.assign` changes the tables in place, so
 * whoever already holds one sees the entries without importing the features. Most entries are
 * imported directly, while those in `onDemand` fetch their module through a dynamic `import()`.
 * The guard goes around that wrapper, so an error thrown while the wrapper renders ends in the
 * guard's notice as well.
 */
import { ProjectStatus } from '../overview/status/project-status.tsx'
import { ProjectOverview } from '../overview/summary/project-overview.tsx'
import { onDemand } from '../kit/on-demand.tsx'
import { BoardComparison } from '../drawings/comparison/board-comparison.tsx'
import { PrepareSource } from '../drawings/previews/prepare-source.tsx'
import { RootBoardPreview } from '../drawings/previews/root-board-preview.tsx'
import { PcbTab, SchematicTab } from '../drawings/tab/svg-tab.tsx'
import { ThreeDTab } from '../mechanical/embed/three-d-tab.tsx'
import { FilesTab } from '../outputs/explorer/files-tab.tsx'
import { NotesTab } from '../outputs/notes/notes-tab.tsx'
import '../routing/playback/playback.ts' // hears of routing runs before anybody looks at them
import { BoardChecksDialog } from '../routing/checks/board-checks-dialog.tsx'
import { ChecksTab } from '../routing/checks/drc-tab.tsx'
import { OutputsLibrary } from '../outputs/library/outputs-library.tsx'
import { RendersTab } from '../outputs/library/renders-tab.tsx'
import { ImportedBoardIdentity } from '../review/sharing/imported-board-identity.tsx'
import { inDialog, inPlace, inPlaces, inRow } from './guards.tsx'
import { AssemblyLayers } from './board/assembly-layers.tsx'
import {
  AREA_SCREENS,
  type AreaScreens,
  BOARD_SCREENS,
  BOARD_VIEWS,
  type BoardScreens,
  type BoardViews,
} from '../state/board-views.ts'

// The guard decides what a failure leaves behind: a notice in the place for `inPlace`, a dialog
// that its owner closes through `onClose` for `checks`, and nothing at all for the two in `inRow`.
// `satisfies` checks the entries against the table's type, which `Object.assign` by itself would
// not do.
Object.assign(BOARD_SCREENS, {
  preview: inPlace(RootBoardPreview),
  comparison: inPlace(BoardComparison),
  checks: inDialog(BoardChecksDialog),
  outputs: inPlace(OutputsLibrary),
  importedBoard: inRow(ImportedBoardIdentity),
  previewUpdates: inRow(PrepareSource),
} satisfies BoardScreens)

/** Give large ones as `onDemand(...)`: they are loaded when they are first opened. */
Object.assign(
  BOARD_VIEWS,
  inPlaces({
    schematic: SchematicTab,
    pcb: PcbTab,
    cinema: onDemand(async () => (await import('../routing/runs/cinema-tab.tsx')).CinemaTab),
    '3d': ThreeDTab,
    cad: onDemand(async () => (await import('../mechanical/embed/cad-tab.tsx')).CadTab, 'Opening mechanical workspace'),
    drc: ChecksTab,
    renders: RendersTab,
    files: FilesTab,
    bom: onDemand(async () => (await import('../parts/shopping/shopping-list-tab.tsx')).ShoppingListTab),
    art: onDemand(async () => (await import('../artwork/editor/art-tab.tsx')).ArtTab),
    notes: NotesTab,
    diff: onDemand(async () => (await import('../review/changes/diff-tab.tsx')).DiffTab),
    comments: onDemand(async () => (await import('../review/comments/review-comments.tsx')).ReviewComments),
    updates: onDemand(async () => (await import('../review/updates/review-updates.tsx')).ReviewUpdates),
    placement: onDemand(
      async () => (await import('../placement/workspace/placement-tab.tsx')).PlacementTab,
      'Opening placement workspace…',
    ),
    layers: AssemblyLayers,
  } satisfies BoardViews),
)

// `satisfies` stands inside the call to check the bare screens, since `inPlaces` casts its result.
// Keys pass through `inPlaces` unchanged.
Object.assign(
  AREA_SCREENS,
  inPlaces({
    overview: ProjectOverview,
    status: ProjectStatus,
    connections: onDemand(
      async () => (await import('../overview/connections/connections-workspace.tsx')).ConnectionsWorkspace,
    ),
    history: onDemand(async () => (await import('../overview/history/history-workspace.tsx')).HistoryWorkspace),
  } satisfies AreaScreens),
)
