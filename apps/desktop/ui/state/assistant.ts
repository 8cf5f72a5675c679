/*
 * Turns the state of the interface into the context that goes to the agent with a message. Screens
 * register what they show in the store under an id of their own; a capture then picks the surface
 * in front, the board and the finding on show, adds what the user attached, and encodes it all as
 * one JSON string of limited length. Asking about a screen takes another way: it writes the
 * question and the content of the screen into the draft. Apart from the hook, the capture works on
 * the state it is given and doesn't read the store.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import type { WorkspaceContext } from '@orvenix/model/workspace-context'
import { useEffect, useId } from 'react'
import { restoreAssemblySelection } from '../../data/inspections/assembly.ts'
import { newChatDraftKey } from './draft-key.ts'
import { WORKSPACE_AREAS } from './view-facts.ts'
import { type AssistantSurface, type DraftBoardContext, type UiFields, useUiStore } from './ui-store.ts'

/** In UTF-16 units, so that a message never carries more than an agent can take in. */
export const SURFACE_LENGTH = 6000
const FINDING_LENGTH = 1000
const LABEL_LENGTH = 160
const ATTACHED_CONTEXTS = 20
/**
 * The attached contexts share this length between them.
 */
const ATTACHED_LENGTH = 6000
/**
 * Measured on the encoded JSON, where quotes and line breaks inside the texts take more than one
 * character.
 */
const DETAILS_LENGTH = 16_000
/**
 * The summary is a piece of JSON that is encoded once more, which at worst doubles its quotes and
 * backslashes: about 12,000 characters, still within DETAILS_LENGTH.
 */
const SUMMARY_LENGTH = 6000

/** Tells the assistant what the calling screen shows, for as long as it shows it. */
export function useAssistantSurface(surface: AssistantSurface | null): void {
  // Differs for each mounted caller, so two screens don't overwrite each other's surface.
  const id = useId()
  const text = surface && JSON.stringify(surface) // only a change of the content counts
  useEffect(() => {
    if (!text) return
    const { setAssistantSurface } = useUiStore.getState()
    setAssistantSurface(id, JSON.parse(text))
    // Runs on unmount, but also before the effect runs again, so a surface that becomes null is
    // removed as well.
    return () => setAssistantSurface(id, null)
  }, [id, text])
}

/** Drafts a question about a screen, with what the screen shows attached to it. */
export function askAboutSurface(
  surface: Pick<AssistantSurface, 'projectId' | 'label' | 'details'>,
  question: string,
): void {
  const { projectId } = surface
  const state = useUiStore.getState()
  // The draft below belongs to the active project or thread, so a question about another project
  // is dropped.
  if (projectId !== state.activeProjectId) return

  const key = state.activeThreadId ?? newChatDraftKey(projectId)
  const written = (state.drafts[key] ?? '').trim()
  // The blank line in front of both makes the question match only as a whole last paragraph. After
  // "Why?" the same question counts as asked; after "And Why?" it doesn't.
  const alreadyAsked = `\n\n${written}`.endsWith(`\n\n${question}`)
  state.setDraft(key, alreadyAsked ? written : written ? `${written}\n\n${question}` : question)

  const label = surface.label.slice(0, LABEL_LENGTH)
  const instruction = surface.details.slice(0, SURFACE_LENGTH)
  // Built from the shortened texts: the same content gives the same key when asked about again,
  // and changed content gives a new one.
  const sourceKey = JSON.stringify(['requested-ui-surface', label, instruction])
  state.setDraftBoardContext(key, { projectId, sourceKey, label, instruction })

  state.setAssistantOpen(true)
  state.focusComposer()
}

/** What a capture reads. Whoever shows the context redraws only when one of these fields changes. */
export const selectAssistantState = (state: UiFields) => ({
  activeProjectId: state.activeProjectId,
  workspaceArea: state.workspaceArea,
  boardTab: state.boardTab,
  assemblyBoardByProject: state.assemblyBoardByProject,
  assistantSurfaces: state.assistantSurfaces,
  settingsOpen: state.settingsOpen,
  settingsSection: state.settingsSection,
  sketchOpen: state.sketchOpen,
  inventoryOpen: state.inventoryOpen,
  orderFlowOpen: state.orderFlowOpen,
  activeOpenSourceId: state.activeOpenSourceId,
  rootFinding: state.rootFinding,
  assemblyFinding: state.assemblyFinding,
})
export type AssistantState = ReturnType<typeof selectAssistantState>

/**
 * What the user is looking at, for the agent that gets the message. `checking` says that the board sources are being
 * fetched or couldn't be; `attached` are the contexts that the user has attached to the draft.
 */
export function captureAssistantContext(
  state: AssistantState,
  sources: ProjectBoardSources | null | undefined,
  checking: boolean,
  attached: DraftBoardContext[] = [],
  now = new Date().toISOString(),
): WorkspaceContext {
  // The row comes before the finding, because a finding of an assembly is shown only for the board
  // chosen there.
  const page = pageName(state)
  const surface = focusedSurface(state)
  const row = chosenSource(state, sources)
  const finding = shownFinding(state, sources, row?.sourceId)
  // Fields that are undefined drop out of the JSON. The hash of the PCB is withheld while the
  // sources are being checked, since it may no longer be current.
  const details = JSON.stringify({
    page,
    catalogProjectId: state.activeOpenSourceId ?? undefined,
    focusedSurface: surface && { label: surface.label, details: surface.details.slice(0, SURFACE_LENGTH) },
    sourceCheck: checking ? 'pending or unavailable' : (sources?.mode ?? 'unavailable'),
    board: row && { ...row, pcbSha256: checking ? undefined : row.pcbSha256 },
    finding: finding && {
      description: finding.description.slice(0, FINDING_LENGTH),
      item: finding.itemDescription.slice(0, FINDING_LENGTH),
      pointMm: finding.point,
      recordedSourceSha256: finding.sourceSha256,
      locationStatus: 'Requested from a saved report; current source and drawing match require verification',
    },
    ...attachedContext(attached),
  })
  // Details that are too long aren't simply cut, as the rest would no longer parse. They become
  // the text of a new object that keeps the page readable.
  return {
    projectId: state.activeProjectId,
    label: (surface?.label ?? page).slice(0, LABEL_LENGTH),
    details:
      details.length > DETAILS_LENGTH
        ? JSON.stringify({ page, summary: details.slice(0, SUMMARY_LENGTH), truncated: true })
        : details,
    capturedAt: now,
  }
}

/**
 * The order decides which name wins when several are open, and activeScope asks in the same order.
 * A change to one needs the same change in the other, or the page and the surface would disagree.
 */
function pageName(state: AssistantState): string {
  if (state.settingsOpen) return `Settings / ${state.settingsSection ?? 'General'}`
  if (state.sketchOpen) return 'Sketch editor'
  if (state.inventoryOpen) return 'Parts inventory'
  if (state.orderFlowOpen) return 'Order review'
  if (state.activeOpenSourceId) return 'Open source project'
  if (!state.activeProjectId) return 'New idea'
  const area = state.workspaceArea
  // The tab counts only if the area has it: boards with the tab pcb gives "Boards / 2D", while an
  // area without that tab gives just its own name.
  const view = WORKSPACE_AREAS.find(({ id }) => id === area)?.views.find(({ tab }) => tab === state.boardTab)
  const name = area.charAt(0).toUpperCase() + area.slice(1)
  return view ? `${name} / ${view.label}` : name
}

/** What the screen in front tells of itself. */
export function focusedSurface(state: AssistantState): AssistantSurface | undefined {
  // Neither has a scope of its own. Without this line a surface hidden behind them would be
  // reported.
  if (state.settingsOpen || state.sketchOpen) return undefined
  const scope = activeScope(state)
  const surfaces = Object.values(state.assistantSurfaces).filter(
    (surface) => surface.projectId === state.activeProjectId && (surface.scope ?? 'workspace') === scope,
  )
  // The sort is stable: of equal priorities the first one registered stays in front.
  return surfaces.toSorted((a, b) => b.priority - a.priority)[0]
}

function activeScope(state: AssistantState): NonNullable<AssistantSurface['scope']> {
  if (state.inventoryOpen) return 'inventory'
  if (state.orderFlowOpen) return 'order'
  return state.activeOpenSourceId ? 'catalog' : 'workspace'
}

/** Whether the workspace itself is on show, with nothing over it. */
const showsWorkspace = (state: AssistantState): boolean =>
  !state.settingsOpen && !state.sketchOpen && activeScope(state) === 'workspace'

/** The member board on show. */
function chosenSource(state: AssistantState, sources: ProjectBoardSources | null | undefined) {
  const { activeProjectId, workspaceArea } = state
  // The sources may be missing or belong to another project; then no board is named.
  if (!showsWorkspace(state) || !activeProjectId || sources?.projectId !== activeProjectId) return undefined
  if (workspaceArea !== 'boards' && workspaceArea !== 'review') return undefined
  const selection = restoreAssemblySelection(sources, state.assemblyBoardByProject[activeProjectId])
  if (!selection) return undefined
  const { sourceId, instanceId, manifestSha256 } = selection
  // The row may be missing. The ids of the selection are still sent then, without name, status and
  // hash.
  const row = sources.sources.find(({ source }) => source.id === sourceId)
  return {
    sourceId,
    instanceId,
    manifestSha256,
    name: row?.source.name,
    availability: row?.status,
    pcbSha256: row?.pcbSha256,
  }
}

function shownFinding(
  state: AssistantState,
  sources: ProjectBoardSources | null | undefined,
  sourceId: string | undefined,
) {
  if (!showsWorkspace(state) || state.workspaceArea !== 'boards' || state.boardTab !== 'pcb') return undefined
  const { activeProjectId, assemblyFinding, rootFinding } = state
  // A finding of an assembly needs the same project and the same board. Without a chosen board
  // sourceId is undefined and matches none, and the root finding gets its turn, but only in a
  // project with a single board.
  const selection = assemblyFinding?.selection
  if (selection && selection.projectId === activeProjectId && selection.sourceId === sourceId) return assemblyFinding
  return rootFinding?.projectId === activeProjectId && sources?.mode === 'single' ? rootFinding : undefined
}

function attachedContext(attached: DraftBoardContext[]) {
  // Leaves both fields out, and keeps the division below from dividing by zero.
  if (attached.length === 0) return {}
  const sent = attached.slice(0, ATTACHED_CONTEXTS)
  // One context may use all 6000 characters, seven get 857 each. What a short one leaves unused
  // isn't passed on.
  const length = Math.floor(ATTACHED_LENGTH / sent.length)
  return {
    explicitlyAttachedContext: sent.map(({ label, instruction }) => ({
      label: label.slice(0, LABEL_LENGTH),
      details: instruction.slice(0, length),
    })),
    attachedContextCount: attached.length,
  }
}
