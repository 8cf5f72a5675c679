/*
 * Brings together which board's comments are meant, their list, and the actions on them. The
 * chosen output source and the legacy switch give one board selector, which then goes into
 * reading, changing, opening and asking alike, so that all of them mean the same board. Opening
 * and asking do nothing until that source is ready.
 */
import type { BoardComment, CommentStatus } from '@orvenix/model/comments'
import { useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardCommentMutations, useBoardComments } from '../../../data/accessors/comments.ts'
import { captureAssemblySourceSelection } from '../../../data/inspections/assembly.ts'
import { buildCommentsAskPrompt, buildCommentsUserPrompt } from '../../drawings/pins/comment-anchors.ts'
import { askAboutSurface } from '../../state/assistant.ts'
import { isActiveProject, useOutputSource } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { useSteady } from '../updates/steady.ts'

/**
 * One shared array, so comments stays the same object between renders while there is no data.
 */
const NONE: readonly BoardComment[] = []

export type Discussion = ReturnType<typeof useDiscussion>

/** The comments of one board, and what can be done with them. */
export function useDiscussion(projectId: string) {
  const source = useOutputSource(projectId)
  const { assembly, data, sources, sourceId, row } = source
  /** An assembly can have comments from before it had several boards. */
  const [showsLegacy, setLegacy] = useState(false)
  // The switch counts only in an assembly; if the project stops being one, its comments are simply
  // the project's.
  const isLegacy = assembly && showsLegacy
  // Undefined in two cases: a project with a single board, and legacy comments. An assembly
  // without a selection is undefined too, but there isReady has to hold the work back.
  const board = assembly && !isLegacy ? source.board.selection : undefined
  const isCertain = certain(useSteady([sources])(sources)) !== undefined
  // Legacy comments belong to the project, so they need no usable board source.
  const isReady = isCertain && (isLegacy || source.usable)
  /** Whether there is a drawing with these pins. */
  const hasDrawing = !assembly || board !== undefined

  const list = useBoardComments(projectId, board, isReady)
  const { patch } = useBoardCommentMutations(projectId, board)

  /** Shows a comment on its drawing, or else the board. */
  const openBoard = (comment?: BoardComment) => {
    if (!isReady || !hasDrawing || !isActiveProject(projectId)) return
    const { assemblyBoardByProject, setAssemblyBoard, openBoardComment, setBoardTab } = useUiStore.getState()
    if (assembly) {
      const saved = assemblyBoardByProject[projectId]
      // Captured from the current sources at the time of the click. Without a member nothing is
      // opened, rather than a drawing of some other board.
      const member = data && sourceId && captureAssemblySourceSelection(data, sourceId, saved)
      if (!member) return
      setAssemblyBoard(member)
    }
    const view = comment?.anchor.view
    // Comments on the 3D or product view have no pin to reveal and lead to the PCB tab, as does a
    // call without a comment.
    if (view === 'pcb' || view === 'schematic') openBoardComment(comment!.id, view, board)
    else setBoardTab('pcb')
  }

  const ask = (comment: BoardComment) => {
    if (!isReady) return
    const { id, question, anchor } = comment
    // Puts the selector into the instructions as well, so that the agent's tools address this
    // board and not the project root.
    const selector = board
      ? `Use the captured board selector ${JSON.stringify(board)} for comment_list, comment_answer and native inspection tools. Do not use a root or sibling comment.\n\n`
      : ''
    const details = JSON.stringify({
      instructions: selector + buildCommentsAskPrompt([comment]),
      board,
      sourceDirectory: board && row?.source.location === 'project' ? row.source.directory : undefined,
      comment: { id, question, anchor },
      scope: isLegacy
        ? 'Legacy project-root pin; not qualified for an assembly member. Verify its source before answering.'
        : 'Inspect this saved source before answering; a pin is not validation evidence.',
    })
    const label = 'Review / Comments / Selected pin'
    askAboutSurface({ projectId, label, details }, buildCommentsUserPrompt([comment]))
  }

  return {
    source,
    isLegacy,
    setLegacy,
    board,
    isCertain,
    isReady,
    hasDrawing,
    list,
    comments: list.data?.comments ?? NONE,
    openBoard,
    ask,
    isSaving: patch.isPending,
    savingError: patch.error,
    // Sends only the status, so the question, anchor and answer aren't part of the change.
    setStatus: ({ id }: BoardComment, status: CommentStatus) => patch.mutate({ commentId: id, patch: { status } }),
  }
}
