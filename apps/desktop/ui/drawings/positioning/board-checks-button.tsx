/*
 * Offers a button that opens the checks tab, enabled only while that tab would concern the board
 * shown here. For this it compares the given board with the project's sources and the selection
 * saved in the UI store.
 */
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { restoreAssemblySelection } from '../../../data/inspections/assembly.ts'
import { Button } from '../../kit/button.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  projectId: string
  /** A member board of an assembly. */
  board: BoardSourceSelection | undefined
}

/** Leads to the checks, as long as they are those of this very board. */
export function BoardChecksButton({ projectId, board }: Props) {
  const boards = certain(useBoardSources(projectId))
  const isActive = useUiStore((ui) => ui.activeProjectId === projectId)
  const saved = useUiStore((ui) => ui.assemblyBoardByProject[projectId])
  const chosen = boards && board ? restoreAssemblySelection(boards, saved) : null
  // A member board must match in both source id and manifest hash: the same source with another
  // manifest keeps the button disabled. Until the sources are known, chosen is null and the first
  // comparison already fails. Without a board, the project has to be in single mode.
  const isOwn = board
    ? chosen?.sourceId === board.sourceId && chosen.manifestSha256 === board.manifestSha256
    : boards?.mode === 'single'
  const isAvailable = isActive && isOwn
  return (
    <Tooltip
      text={
        isAvailable
          ? 'Review checks for this saved board'
          : 'Reopen this board after its project sources have been checked'
      }
    >
      <Button
        variant="ghost"
        size="sm"
        disabled={!isAvailable}
        onClick={() => useUiStore.getState().setBoardTab('drc')}
      >
        Open checks
      </Button>
    </Tooltip>
  )
}
