/*
 * Holds the state and actions for the comments on one board's source, for both the drawing and the
 * dialog. A pin goes from `pinAt`, which stores the point in the shared draft, through `write` to
 * `save`, which sends it and then selects the new comment. The draft outlives this hook in its own
 * store, while the selection and the open flag are local. A draft point and a selected comment
 * exclude each other in the actions here: setting one clears the other.
 */
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { BoardComment } from '@orvenix/model/comments'
import { useEffect, useEffectEvent, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardCommentMutations, useBoardComments } from '../../../data/accessors/comments.ts'
import { buildCommentsAskPrompt, buildCommentsUserPrompt } from '../../drawings/pins/comment-anchors.ts'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject, useProjectExitGuard } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useQuestionDraft } from './question-drafts.ts'

interface Options {
  projectId: string
  board: BoardSourceSelection
  /** The board's folder in the project. */
  directory: string
  /** Whether this board may be discussed now. */
  enabled: boolean
  /** Whether a new place may be saved: the drawing is of the board as it is. */
  canPin: boolean
  /** Whether the drawing is on the screen. */
  visible: boolean
  /** Called when a new question is saved at its place. */
  onPinned: () => void
}

/**
 * A single shared array, so that `comments` keeps the same reference between renders while nothing
 * is loaded.
 */
const NO_COMMENTS: readonly BoardComment[] = []

export type SourceComments = ReturnType<typeof useSourceCommentTools>

/**
 * The questions pinned to one board of several. They belong to its source: all boards made from it share them. Mount whoever
 * calls this afresh for each source.
 */
export function useSourceCommentTools({ projectId, board, directory, enabled, canPin, visible, onPinned }: Options) {
  const list = useBoardComments(projectId, board, visible && enabled)
  const { pin, patch } = useBoardCommentMutations(projectId, board)
  const [isOpen, setOpen] = useState(false)
  const draft = useQuestionDraft(projectId, board.sourceId)
  const { point: draftPoint, question } = draft
  const [selectedId, setSelectedId] = useState<string | null>(null)

  const comments = list.data?.comments ?? NO_COMMENTS
  // Found anew by id on each render, so a refreshed list brings its new status and answer along.
  // If the comment is gone, the selection reads as null.
  const selected = comments.find(({ id }) => id === selectedId) ?? null
  // Stricter than having a list: it must also be certain, or neither pins nor status changes are
  // allowed.
  const ready = visible && enabled && certain(list) !== undefined
  const isSaving = pin.isPending
  // A question of blanks alone trims to '' and can't be saved.
  const canSave = ready && canPin && question.trim() !== '' && !isSaving

  const select = (id: string) => {
    if (isSaving) return // its question would go with the draft, should saving fail
    setSelectedId(id)
    draft.change({ point: null })
    setOpen(true)
  }
  useRevealedComment(projectId, board, visible && list.isSuccess, (id) => {
    if (comments.some((comment) => comment.id === id)) select(id)
  })
  // Text without a point doesn't hold the user in the project, since it waits in the drafts. The
  // check before closing in the drafts store does count such text.
  useProjectExitGuard(projectId, unfinished(isSaving || patch.isPending, draftPoint !== null && question.trim() !== ''))
  useAssistantSurface(
    visible && isOpen
      ? {
          projectId,
          label: 'Board / Source comments',
          priority: 35,
          details: JSON.stringify({
            board,
            directory,
            selected: selected && identity(selected),
            draft: draftPoint && { pointMm: draftPoint, question, saved: false },
          }),
        }
      : null,
  )

  // `isOpen` is masked by `visible` while the flag itself stays, so an open dialog returns along
  // with the drawing. `cancel` clears point and text but not the flag, and so leads back to the
  // list.
  return {
    board,
    directory,
    enabled,
    canPin,
    comments,
    list,
    selected,
    select,
    draftPoint,
    question,
    write: (text: string) => draft.change({ question: text }),
    isOpen: visible && isOpen,
    ready,
    isSaving,
    canSave,
    saveError: pin.error,
    isChangingStatus: patch.isPending,
    statusError: patch.error,
    openList: () => {
      if (isSaving) return
      // Clears the point alone, which turns the dialog to the list; the text is merged back in and
      // stays for the next pin.
      draft.change({ point: null })
      setOpen(true)
    },
    close: () => setOpen(false),
    pinAt: (point: Point) => {
      if (!ready || !canPin || isSaving || !isActiveProject(projectId)) return
      draft.change({ point })
      setSelectedId(null)
      // Drops the error of an earlier save, which would otherwise stand in the form for the new
      // place.
      pin.reset()
      setOpen(true)
    },
    cancel: draft.end,
    save: () => {
      if (!canSave || !draftPoint || !isActiveProject(projectId)) return
      // The point is already in board millimetres: x 12.5 and y 40 become xMm 12.5 and yMm 40
      // unchanged.
      const anchor = { view: 'pcb', coordinateSystem: 'kicad-pcb-mm', xMm: draftPoint.x, yMm: draftPoint.y } as const
      const saved = pin.mutateAsync({ question: question.trim(), anchor })
      // The draft ends only on success, so after a failure both place and text are there for
      // another try. The empty second handler keeps the rejection from going unhandled.
      saved.then(
        ({ comment }) => {
          setSelectedId(comment.id)
          draft.end()
          onPinned()
        },
        () => {}, // the dialog shows why
      )
    },
    changeStatus: () => {
      if (!selected || !ready || patch.isPending || !isActiveProject(projectId)) return
      // Toggles between two values: 'resolved' becomes 'open', and whatever else it was becomes
      // 'resolved'.
      patch.mutate({ commentId: selected.id, patch: { status: selected.status === 'resolved' ? 'open' : 'resolved' } })
    },
    ask: () => {
      if (!selected) return
      // The board and directory travel with the question because comment ids may repeat between
      // boards; the id alone wouldn't tell which one is meant.
      const details = JSON.stringify({
        instructions: `Use the captured board selector for comment_list, comment_answer and native inspection tools. Never answer a root or sibling comment with the same ID.\n${buildCommentsAskPrompt([selected])}`,
        board,
        directory,
        comment: identity(selected),
        sourceStatus: 'Inspect saved files before answering; a pin is not validation evidence.',
      })
      askAboutSurface(
        { projectId, label: 'Board / Selected source comment', details },
        buildCommentsUserPrompt([selected]),
      )
      setOpen(false)
    },
  }
}

/**
 * Leaves out answer and status, so the captured details carry just what identifies the comment.
 */
const identity = ({ id, question, anchor }: BoardComment) => ({ id, question, anchor })

function unfinished(isSaving: boolean, isWritten: boolean): string | null {
  // A running save goes first, as the advice to save or cancel can't be followed during it.
  if (isSaving) return 'A board comment is being saved. Wait for it to finish.'
  return isWritten ? 'Save or cancel the unfinished board comment.' : null
}

/** Other screens ask for a comment of this board to be shown. Each request is answered once, also when there is none. */
function useRevealedComment(
  projectId: string,
  { sourceId, manifestSha256 }: BoardSourceSelection,
  isReady: boolean,
  reveal: (id: string) => void,
): void {
  // The manifest hash must match too, so a request made for another state of the same source isn't
  // taken up. Returning the stored object itself keeps the result stable between renders.
  const request = useUiStore(({ commentToReveal: comment }) =>
    comment?.projectId === projectId &&
    comment.view === 'pcb' &&
    comment.board?.sourceId === sourceId &&
    comment.board.manifestSha256 === manifestSha256
      ? comment
      : null,
  )
  // The callback is new on each render. As an effect event it sees the latest comments without
  // being a dependency that would run the effect again each time.
  const onReveal = useEffectEvent(reveal)
  useEffect(() => {
    // A request waits in the store until the list has loaded. Clearing it afterwards runs the
    // effect once more, which then stops here.
    if (!request || !isReady) return
    onReveal(request.id)
    useUiStore.setState({ commentToReveal: null })
  }, [request, isReady])
}
