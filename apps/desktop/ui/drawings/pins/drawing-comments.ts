import type { BoardComment } from '@orvenix/model/comments'
import { PCB_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { useEffect, useEffectEvent, useState } from 'react'
import { useBoardCommentMutations, useBoardComments } from '../../../data/accessors/comments.ts'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { useProjectExitGuard } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { Point } from '../viewer/svg-geometry.ts'
import { buildCommentsAskPrompt, buildCommentsUserPrompt } from './comment-anchors.ts'
import {
  BEGUN,
  CLOSED,
  commentPinAnchor,
  drawingKeyOf,
  isOpen,
  isWritten,
  pendingBoardComments,
  type PinState,
  type PinTexts,
  unfinishedPin,
  unfinishedPins,
} from './pin-state.ts'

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
  const { pin, patch } = useBoardCommentMutations(projectId)
  const drawingKey = drawingKeyOf(projectId, kind, nativeCoordinates)
  const [state, setState] = useState(() => (enabled && unfinishedPins.get(drawingKey)) || CLOSED)
  useEffect(() => {
    if (!enabled) return
    if (isWritten(state)) unfinishedPins.set(drawingKey, state)
    else unfinishedPins.delete(drawingKey)
  }, [enabled, drawingKey, state])
  const isSaving = pin.isPending || patch.isPending
  /** While a pin is saved its form stays as it is: should that fail, the question is still there. */
  const change = (changes: Partial<PinState>) => {
    if (!isSaving) setState((before) => ({ ...before, ...changes }))
  }

  const pins = enabled ? (list.data?.comments.filter(({ anchor }) => anchor.view === kind) ?? []) : []
  const selected = pins.find(({ id }) => id === state.selectedId) ?? null

  useRevealedComment({ projectId, kind, isReady: list.isSuccess && !isSaving }, (id) => {
    if (pins.some((comment) => comment.id === id)) setState({ ...BEGUN, selectedId: id })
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
    selected,
    pending: pendingBoardComments(pins, kind),
    isOpen: isOpen(state),
    isSaving,
    /** Something would be lost if another drawing came now. */
    isBusy: isSaving || state.draftPoint !== null,
    isSavingPin: pin.isPending,
    saveError: pin.error,
    statusError: patch.error,
    begin: () => {
      pin.reset()
      change(BEGUN)
    },
    close: () => {
      pin.reset()
      change(CLOSED)
    },
    /** Takes the new pin to a place of the drawing. */
    place: (point: Point) => change({ draftPoint: point, selectedId: null, commentMode: true }),
    write: (texts: Partial<PinTexts>) => change({ texts: { ...state.texts, ...texts } }),
    cancel: () => {
      pin.reset()
      change({ draftPoint: null, texts: CLOSED.texts })
    },
    select: (id: string) => change({ selectedId: id, draftPoint: null }),
    selectInList: (id: string) => change({ selectedId: id, draftPoint: null, texts: CLOSED.texts }),
    /** For a drawing with other units: what was pointed at isn't there any more. */
    forgetPlaces: () => setState((before) => ({ ...before, selectedId: null, draftPoint: null })),
    save: () => {
      const { draftPoint: point, texts } = state
      const question = texts.question.trim()
      if (!point || !question || isSaving) return
      const [ref, net, pad] = [texts.ref.trim(), texts.net.trim(), texts.pad.trim()]
      const anchor = commentPinAnchor({ view: kind, point, ref, net, pad, nativeCoordinates })
      // The view may be left before the answer comes: what is saved must not wait there, what isn't must.
      unfinishedPins.delete(drawingKey)
      pin.mutateAsync({ question, anchor }).then(
        ({ comment }) => setState({ ...BEGUN, selectedId: comment.id }),
        () => unfinishedPins.set(drawingKey, state),
      )
    },
    setStatus: (status: 'open' | 'resolved') => {
      if (selected && !isSaving) patch.mutate({ commentId: selected.id, patch: { status } })
    },
    ask: (targets: readonly BoardComment[]) => {
      if (targets.length === 0) return
      const details = {
        instructions: buildCommentsAskPrompt(targets),
        view: kind,
        source: kind === 'pcb' ? PCB_PATH : SCHEMATIC_PATH,
        comments: targets.map(identity),
        sourceStatus: 'Inspect the saved source before answering; pin locations are not validation results.',
      }
      askAboutSurface(
        { projectId, label: `${VIEW_NAMES[kind]} · Pinned comments`, details: JSON.stringify(details) },
        buildCommentsUserPrompt(targets),
      )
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
