import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { usePartCore, useSavedPart } from '../../../data/accessors/saved-parts.ts'
import { usePcbPartsNear } from '../../../data/inspections/inspections.ts'
import { parsePartPositionInput } from '../../../data/inspections/pcb-inspection.ts'
import { useProjectExitGuard } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { partScopeKey, usePartSelection } from '../selection/part-selection.ts'
import { createPartEdit } from './part-edit.ts'
import { isSamePosition, type PositionTexts, positionTexts } from './part-positions.ts'

interface Options {
  projectId: string
  /** A member board of an assembly. */
  board?: BoardSourceSelection | undefined
  /** Whether the drawing shows the saved board, in its own millimetres, as far as was known last. */
  canPosition: boolean
  /** Off for drawings on which no parts are moved. */
  isEnabled?: boolean
}

const NOWHERE = { x: 0, y: 0 }

export type PartEditing = ReturnType<typeof usePartEditing>

/** The part that is chosen on a board's drawing, the position that it may get, and how it gets there. */
export function usePartEditing({ projectId, board, canPosition, isEnabled = true }: Options) {
  const core = usePartCore()
  const { sourceId, manifestSha256 } = board ?? {}
  const edit = useMemo(() => {
    const member = sourceId === undefined || manifestSha256 === undefined ? undefined : { sourceId, manifestSha256 }
    return createPartEdit({ core, projectId, board: member })
  }, [core, projectId, sourceId, manifestSha256])
  const state = useStore(edit.view)
  const { place, tools, move, busy, lastMove } = state
  const finding = useUiStore((ui) => (board ? ui.assemblyFinding : ui.rootFinding))
  useEffect(() => {
    if (isEnabled && finding) edit.makeRoom()
  }, [isEnabled, edit, finding])

  const scope = partScopeKey({ endpoint: core.baseUrl, projectId, sourceId, manifestSha256 })
  const selected = usePartSelection(({ selection }) => (selection?.scope === scope ? selection.ref : null))
  const isLooking = isEnabled && place !== null && tools === 'parts'
  const near = usePcbPartsNear(projectId, place ?? NOWHERE, { board, enabled: isLooking })
  const only = near.data?.parts.length === 1 ? near.data.parts[0]!.ref : null
  const chosen = move?.from.part.ref ?? state.reference ?? (place ? only : selected)
  const reference = isEnabled ? chosen : null
  const listed = near.data?.parts.find(({ ref }) => ref === reference)
  const known = listed && { part: listed, sourceSha256: near.data!.sourceSha256 }
  const saved = useSavedPart({ projectId, board, reference, known })

  const selection = move?.from ?? saved.data ?? null
  const part = selection?.part ?? null
  const texts = move?.texts ?? (part && positionTexts(part))
  const position = texts && parsePartPositionInput(texts)
  const isChanged = move !== null && position !== null && !isSamePosition(position, move.from.part)
  const boardSha256 = (saved.data ?? near.data)?.sourceSha256
  const isSourceChanged = move !== null && !busy && !saved.isFetching && boardSha256 !== move.from.sourceSha256
  const canEdit = part !== null && !part.locked && !busy
  const canApply = canEdit && canPosition && !isSourceChanged && !saved.isError && isChanged
  const canRevert = lastMove !== null && !busy && !move && (!boardSha256 || boardSha256 === lastMove.sourceSha256)

  const editing = {
    ...state,
    projectId,
    board,
    edit,
    near,
    selection,
    part,
    texts,
    position,
    busy: busy !== null,
    isApplying: busy === 'apply',
    isChanged,
    isProposal: move !== null,
    /** A part is being moved by hand: nothing may lie over the place to which it goes. */
    isUnderway: move !== null && tools === null,
    /** Whether there is something to tell of the last move. */
    hasNews: state.outcome !== null || state.failure !== null || state.isReminded,
    isSourceChanged,
    canPosition,
    canEdit,
    canApply,
    canRevert,
    /** Chooses a part near the place, in all views of the board. */
    choosePart: (chosen: string) => {
      edit.choosePart(chosen)
      usePartSelection.getState().select(scope, chosen)
    },
    write: (changes: Partial<PositionTexts>) => selection && edit.write(selection, changes),
    rotate: () => {
      if (selection && texts) edit.write(selection, { rotation: String((Number(texts.rotation) || 0) + 90) })
    },
    /** Takes back what isn't saved yet, or else the last move. */
    undo: () => (move ? edit.discard() : edit.revert()),
    apply: () => {
      if (canApply) edit.apply(position!)
    },
  }
  useProjectExitGuard(projectId, isEnabled ? unfinishedEdit(editing) : null)
  return editing
}

/** Why the project can't be left now. */
export function unfinishedEdit({
  busy,
  isProposal,
  part,
}: Pick<PartEditing, 'busy' | 'isProposal' | 'part'>): string | null {
  if (busy) return 'A native part edit is being saved. Wait for it to finish.'
  return isProposal ? `Apply or discard the proposed position for ${part?.ref ?? 'this part'}.` : null
}
