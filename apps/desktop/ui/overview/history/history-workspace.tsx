/*
 * Finds the board whose history to show from the project's boards and the path remembered in the
 * UI store. A list that cannot be read, one still on its way and an empty choice are each answered
 * before `BoardHistory` is rendered.
 */
import { useState } from 'react'
import { useProjectBoards } from '../../../data/accessors/board-workspace.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { ReadError } from '../../widgets/read-error.tsx'
import { chosenBoard } from './board-choice.ts'
import { BoardHistory } from './board-history.tsx'
import { Waiting } from './waiting.tsx'

/** How a board has changed, from one revision to the next. */
export function HistoryWorkspace({ projectId }: { projectId: string }) {
  const list = useProjectBoards(projectId)
  const remembered = useUiStore((ui) => ui.boardWorkspacePaths[projectId])
  const [listsChanges, setListsChanges] = useState(false)
  if (isUnreadable(list)) {
    return <ReadError title="Could not list this project's boards" query={list} />
  }
  const boards = list.data
  if (!boards) return <Waiting />
  const board = chosenBoard(boards, remembered)
  if (!board) {
    return (
      <EmptyState icon="pcb" title="No boards to compare yet">
        Add a KiCad board to this project to see its history.
      </EmptyState>
    )
  }
  // The key mounts the history anew for another path, so nothing it holds carries over;
  // `listsChanges` lives up here and survives the switch.
  return <BoardHistory key={board.path} {...{ projectId, board, boards, listsChanges, setListsChanges }} />
}
