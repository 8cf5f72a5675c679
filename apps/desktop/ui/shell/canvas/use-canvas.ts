/*
 * Collects the open project, the user's place in it and the state of the open chat into one object
 * that the canvas components share. The place comes from the UI store, the project and its boards
 * from queries, and `canvasState` derives the rest from them. Only the draft view is kept here, as
 * local state.
 */
import { useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useBoardSources, useProject, useProjects } from '../../../data/accessors/projects.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { useRunsStore } from '../../../data/connection/runs-store.ts'
import { newChatDraftKey } from '../../state/draft-key.ts'
import { type DraftAttachment, type UiState, useUiStore } from '../../state/ui-store.ts'
import { type CanvasInput, canvasState } from './canvas-state.ts'

/**
 * One shared array, because a selector that returned a new `[]` each time would look like a change
 * to the store on every check.
 */
const NO_ATTACHMENTS: DraftAttachment[] = []

/** What the canvas shows: the open project, where the user is in it, and what follows from both. */
export function useCanvas() {
  // `selectPlace` builds a new object on each call, so `useShallow` compares its fields instead.
  const { projectId, threadId, area, tab, boardOpen, page } = useUiStore(useShallow(selectPlace))
  const attachments = useUiStore((ui) => ui.attachments[threadId ?? newChatDraftKey(projectId)] ?? NO_ATTACHMENTS)
  const isReplying = useRunsStore((runs) => threadId !== null && runs.runsByThread[threadId] !== undefined)
  const record = useProject(projectId)
  const sources = useBoardSources(projectId)
  const { data: projects } = useProjects()
  // The view is stored with its project. "Conversation" chosen in project A doesn't carry over to
  // B, which starts with the sketch.
  const [draft, setDraft] = useState<{ projectId: string | null; view: CanvasInput['draftView'] }>()

  const project = record.data
  const listed = projects?.find(({ id }) => id === projectId)
  // Once the record is loaded it alone decides. Until then the project list answers, and a project
  // found in neither isn't a draft.
  const isDraft = project ? project.manifest.ideaDraft !== undefined : listed?.isDraft === true
  const mode = sources.data?.mode
  return {
    projectId,
    threadId,
    area,
    record,
    sources,
    isDraft,
    isAssembly: mode === 'assembly',
    name: project?.name ?? listed?.name ?? (record.isPending ? '' : 'Untitled project'),
    /** An agent is answering in the open chat. */
    isReplying,
    page,
    setDraftView: (view: CanvasInput['draftView']) => setDraft({ projectId, view }),
    ...canvasState({
      projectId,
      threadId,
      area,
      tab,
      boardOpen,
      page,
      isDraft,
      draftView: draft?.projectId === projectId ? draft.view : 'sketch',
      files: project?.files ?? null,
      boards: isUnreadable(sources) ? 'failed' : (mode ?? null),
      attached: attachments.map(({ path }) => path),
    }),
  }
}

export type Canvas = ReturnType<typeof useCanvas>

const selectPlace = (ui: UiState) => ({
  projectId: ui.activeProjectId,
  threadId: ui.activeThreadId,
  area: ui.workspaceArea,
  tab: ui.boardTab,
  boardOpen: ui.boardOpen,
  page: openPage(ui),
})

/**
 * Several of these flags may be set at once, so the order is the precedence: order flow, then
 * inventory, then an open source design.
 */
function openPage({ orderFlowOpen, inventoryOpen, activeOpenSourceId }: UiState): CanvasInput['page'] {
  if (orderFlowOpen) return 'orderFlow'
  if (inventoryOpen) return 'inventory'
  return activeOpenSourceId ? 'openSource' : null
}
