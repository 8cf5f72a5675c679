import type { BoardComment } from '@orvenix/model/comments'
import { useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { useBoardComments, useCommentCore } from '../../../data/accessors/comments.ts'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { useProjectExitGuard } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { buildCommentsUserPrompt } from './comment-anchors.ts'
import { createPinEdit } from './pin-edit.ts'
import { pinRequest, pinsOfRequest } from './pin-request.ts'
import { CLOSED, isOpen, pendingBoardComments, unfinishedPin } from './pin-state.ts'

interface Options {
  projectId: string
  kind: 'pcb' | 'schematic'
  /** Whether this is the view that the user works in. */
  active: boolean
  /** Off for sheets that have no pins. */
  enabled: boolean
  nativeCoordinates: boolean
}

const VIEW_NAMES = { pcb: 'PCB', schematic: 'Schematic' }

export type DrawingComments = ReturnType<typeof useDrawingComments>

/** The comments pinned to a drawing of the project's one board, and the one that is being written. */
export function useDrawingComments({ projectId, kind, active, enabled, nativeCoordinates }: Options) {
  const list = useBoardComments(projectId)
  const core = useCommentCore()
  const edit = useMemo(
    () => createPinEdit({ core, projectId, kind, nativeCoordinates }),
    [core, projectId, kind, nativeCoordinates],
  )
  const kept = useStore(edit.view)
  const state = enabled ? kept : { ...kept, ...CLOSED }
  const isSaving = state.saving !== null

  const pins = enabled ? (list.data?.comments.filter(({ anchor }) => anchor.view === kind) ?? []) : []
  const selected = pins.find(({ id }) => id === state.selectedId) ?? null

  const pending = pendingBoardComments(pins, kind)

  useRevealedComment({ projectId, kind, isReady: list.isSuccess && !isSaving }, (id) => {
    if (pins.some((comment) => comment.id === id)) edit.reveal(id)
  })
  useProjectExitGuard(projectId, unfinishedPin(state, isSaving))
  useAssistantSurface(
    active && selected
      ? {
          projectId,
          label: `${kind === 'pcb' ? 'Board' : 'Schematic'} · Comment`,
          priority: 15,
          details: JSON.stringify({ view: kind, comment: identity(selected) }),
        }
      : null,
  )

  return {
    ...state,
    kind,
    pins,
    /** Whether they are known. */
    isRead: list.data !== undefined,
    selected,
    pending,
    /** Those of them that go along with the next request. */
    next: pinsOfRequest(kind, pending),
    isOpen: isOpen(state),
    isSaving,
    /** Something would be lost if another drawing came now. */
    isBusy: isSaving || state.draftPoint !== null,
    isSavingPin: state.saving === 'pin',
    edit,
    ask: (targets: readonly BoardComment[]) => {
      if (targets.length === 0) return
      const label = `${VIEW_NAMES[kind]} · Pinned comments`
      askAboutSurface({ projectId, label, details: pinRequest(kind, targets) }, buildCommentsUserPrompt(targets))
    },
  }
}

const identity = ({ id, question, anchor }: BoardComment) => ({ id, question, anchor })

/** Other screens ask for a comment to be shown on its drawing. Each request is answered once, also when there is no such pin. */
function useRevealedComment(
  { projectId, kind, isReady }: { projectId: string; kind: string; isReady: boolean },
  reveal: (id: string) => void,
): void {
  const request = useUiStore(({ commentToReveal: comment }) =>
    comment?.projectId === projectId && comment.view === kind ? comment : null,
  )
  const onReveal = useEffectEvent(reveal)
  useEffect(() => {
    if (!request || !isReady) return
    if (!request.board) onReveal(request.id)
    useUiStore.setState({ commentToReveal: null })
  }, [request, isReady])
}
