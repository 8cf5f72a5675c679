import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { PinMap } from '@orvenix/model/pin-map'
import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import type { ThemeId } from '@orvenix/common/themes'
import type { AssemblyMapPosition, AssemblySelection } from '../../data/inspections/assembly.ts'
import type { KeptOutputChoice } from '../../data/inspections/kept-outputs.ts'
import type { WorkspaceArea } from './view-facts.ts'
import type { WorkspaceLocation } from './locations.ts'
import type { AssemblyCheckFinding, RootCheckFinding } from '../../data/inspections/pinned-findings.ts'
import type { ProjectAction } from './screens.ts'
import type { BoardTab } from './view-facts.ts'
import type { PartsView, SettingsSection, SidebarListTab, StencilThickness } from './tables.ts'

/** An unfinished edit that must be finished or discarded before its project may be closed. */
export interface ProjectExitBlock {
  projectId: string
  /** Says to the user what is unfinished. */
  message: string
}

/** Why the profile window opened by itself. */
export type ProfileReason = 'invitation' | 'sharing' | 'expired'

export type SketchMode = 'draw' | 'upload'

export interface DraftAttachment {
  path: string
  mime: string
  label: string
}

/** A context that the user has attached to a draft. */
export interface DraftBoardContext {
  projectId: string
  /** A context with the same key replaces the earlier one. */
  sourceKey: string
  label: string
  /** The text for the agent. */
  instruction: string
}

/** Notes that aren't saved yet, with the saved text that they started from. */
export interface NotesDraft {
  base: string
  content: string
}

/** What a screen tells the assistant about itself while it is shown. */
export interface AssistantSurface {
  projectId: string
  label: string
  /** Of several surfaces on one page, the one with the highest priority speaks. */
  priority: number
  /** As a rule JSON text of what the screen shows. */
  details: string
  /** The page that the surface belongs to; "workspace" when absent. */
  scope?: 'workspace' | 'inventory' | 'order' | 'catalog'
}

/** The component that the schematic view points at, and where the user was before. */
export interface ActiveSchematicFocus {
  returnTo: WorkspaceLocation | null
  focus: SchematicFocus
  /** The core service that the request came from. */
  endpoint: string
}

type ByProject<T> = Record<string, T>
type ByDraftKey<T> = Record<string, T>

/** What survives a restart of the page, in the order in which it is written. */
export interface PersistedUiFields {
  /** Null follows the system. */
  themeId: ThemeId | null
  canvasMode: boolean
  assistantOpen: boolean
  /** By `keptOutputKey`. */
  keptOutputChoices: Record<string, KeptOutputChoice>
  workspaceArea: WorkspaceArea
  workspaceByProject: ByProject<{ area: WorkspaceArea; tab: BoardTab }>
  workspaceTabsByProject: ByProject<Partial<Record<WorkspaceArea, BoardTab>>>
  assemblyBoardByProject: ByProject<AssemblySelection>
  /** By `assemblyMapLayoutKey`, then by board instance. */
  assemblyMapLayouts: Record<string, Record<string, AssemblyMapPosition>>
  boardComparisonByProject: ByProject<boolean>
  sidebarOpen: boolean
  boardOpen: boolean
  activeThreadId: string | null
  activeProjectId: string | null
  /** In the order in which they were pinned. */
  pinnedProjectIds: string[]
  /** Most recent first. */
  recentProjectsByEndpoint: Record<string, string[]>
  sidebarListTab: SidebarListTab
  boardTab: BoardTab
  stencilThicknessByProject: ByProject<StencilThickness>
  drafts: ByDraftKey<string>
  draftBoardContexts: ByDraftKey<DraftBoardContext[]>
  attachments: ByDraftKey<DraftAttachment[]>
  whatsNewSeenId: string | null
  /** By `notesDraftKey`. */
  notesDrafts: Record<string, NotesDraft>
}

/** What lives only while the page runs. */
export interface PageUiFields {
  /** Oldest first. */
  navigationHistory: WorkspaceLocation[]
  /** The core service that the history belongs to. */
  navigationEndpoint: string | null
  /** The file last selected in the explorer. */
  selectedFileByProject: ByProject<string>
  /** For the explorer, which tells one request from the next by identity. */
  fileToReveal: { projectId: string; path: string } | null
  /** For the drawing that shows the comment; it clears the request. */
  commentToReveal: { projectId: string; id: string; view: BoardTab; board?: BoardSourceSelection } | null
  /** The close-project dialog is asked for. */
  projectExitRequested: boolean
  /** Pins joined by hand that aren't saved yet, by the two parts. A pin without a partner has an empty one. */
  pinEdits: Record<string, PinMap>
  /** The project that is to be taken off the list once it is closed. */
  removalAfterExit: ProjectAction | null
  /** By a key of the screen that holds the edit. */
  projectExitBlocks: Record<string, ProjectExitBlock>
  canvasNavigationOpen: boolean
  /** The open-source project on show. */
  activeOpenSourceId: string | null
  inventoryOpen: boolean
  orderFlowOpen: boolean
  projectPickerOpen: boolean
  paletteOpen: boolean
  profileOpen: boolean
  profileReason: ProfileReason | null
  settingsOpen: boolean
  settingsSection: SettingsSection | null
  sketchOpen: boolean
  sketchMode: SketchMode
  /** The saved sketch that the pad edits a copy of. */
  sketchSourcePath: string | null
  agentPickerOpen: boolean
  whatsNewOpen: boolean
  /** This device doesn't keep what is written and not sent or saved, such as on a full disk. */
  draftsAtRisk: boolean
  /** A message that the conversation is asked to show. */
  focusMessageId: string | null
  /** Each increase asks the composer to take the focus. */
  composerFocusNonce: number
  /** The board file chosen in the views of two boards. */
  boardWorkspacePaths: ByProject<string>
  /** For the connections view; it clears the request. */
  partLinkFocus: { projectId: string; linkId: string } | null
  partsViewByProject: Record<string, PartsView>
  /** The open sheet, by core service, project and board source. */
  schematicPageBySource: Record<string, string>
  rootFinding: RootCheckFinding | null
  assemblyFinding: AssemblyCheckFinding | null
  schematicFocus: ActiveSchematicFocus | null
  /** When each request that was looked at had been made, accepted or not. */
  schematicFocusSeen: Record<string, number>
  /** In the order of their registration. */
  assistantSurfaces: Record<string, AssistantSurface>
}

export type UiFields = PersistedUiFields & PageUiFields

/** Writes a patch of the state, and with it the back history and the end of a schematic focus that follow from it. */
export type Write = (patch: Partial<UiFields> | ((state: UiFields) => Partial<UiFields>)) => void

/** The patch of an operation whose conditions don't hold. */
export const NO_CHANGE: Partial<UiFields> = {}

export const INITIAL_PERSISTED_FIELDS: PersistedUiFields = {
  themeId: null,
  canvasMode: true,
  assistantOpen: false,
  keptOutputChoices: {},
  workspaceArea: 'boards',
  workspaceByProject: {},
  workspaceTabsByProject: {},
  assemblyBoardByProject: {},
  assemblyMapLayouts: {},
  boardComparisonByProject: {},
  sidebarOpen: true,
  boardOpen: true,
  activeThreadId: null,
  activeProjectId: null,
  pinnedProjectIds: [],
  recentProjectsByEndpoint: {},
  sidebarListTab: 'projects',
  boardTab: 'pcb',
  stencilThicknessByProject: {},
  drafts: {},
  draftBoardContexts: {},
  attachments: {},
  whatsNewSeenId: null,
  notesDrafts: {},
}

export const INITIAL_PAGE_FIELDS: PageUiFields = {
  navigationHistory: [],
  navigationEndpoint: null,
  selectedFileByProject: {},
  fileToReveal: null,
  commentToReveal: null,
  projectExitRequested: false,
  pinEdits: {},
  removalAfterExit: null,
  projectExitBlocks: {},
  canvasNavigationOpen: false,
  activeOpenSourceId: null,
  inventoryOpen: false,
  orderFlowOpen: false,
  projectPickerOpen: false,
  paletteOpen: false,
  profileOpen: false,
  profileReason: null,
  settingsOpen: false,
  settingsSection: null,
  sketchOpen: false,
  sketchMode: 'draw',
  sketchSourcePath: null,
  agentPickerOpen: false,
  whatsNewOpen: false,
  draftsAtRisk: false,
  focusMessageId: null,
  composerFocusNonce: 0,
  boardWorkspacePaths: {},
  partLinkFocus: null,
  partsViewByProject: {},
  schematicPageBySource: {},
  rootFinding: null,
  assemblyFinding: null,
  schematicFocus: null,
  schematicFocusSeen: {},
  assistantSurfaces: {},
}
