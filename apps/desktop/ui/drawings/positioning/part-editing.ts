import { messageOf } from '@orvenix/common/message-of'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { PcbPartPosition } from '@orvenix/model/pcb-inspection'
import { useEffect, useRef, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { type PartPosition, type SavedPart, useSavedParts } from '../../../data/accessors/saved-parts.ts'
import { usePcbPartsNear } from '../../../data/inspections/inspections.ts'
import { parsePartPositionInput } from '../../../data/inspections/pcb-inspection.ts'
import { isActiveProject } from '../../state/navigation.ts'
import type { Point } from '../viewer/svg-geometry.ts'
import { keepEdit, keptEdit } from './kept-edit.ts'
import { useLingering } from './lingering.ts'
import { isPlacedAs, isSamePosition, type PositionTexts, positionTexts, savedMessage } from './part-positions.ts'

interface Options {
  projectId: string
  /** A member board of an assembly. */
  board: BoardSourceSelection | undefined
  /** Around it, parts are looked for. */
  point: Point
  /** Whether parts are looked for now. */
  isLooking: boolean
  /** Whether the drawing shows the saved board, in its own millimetres. */
  canPosition: boolean
  onMoved: (point: Point) => void
  onMutationBusyChange: (busy: boolean) => void
}

interface EditState {
  selection: SavedPart | null
  /** The part before its last move, and the board that the move has made. */
  recovery: SavedPart | null
  texts: PositionTexts
  failure: { title: string; text: string } | null
  message: string | null
  /** The user wants to go on elsewhere, but the move isn't applied yet. */
  isReminded: boolean
}

/** Each change of the project has its files looked through again. That takes no longer, and nothing may flicker by it. */
const RECHECK_MS = 3000

const NO_NEWS = { failure: null, message: null, isReminded: false }

const NOTHING: EditState = {
  selection: null,
  recovery: null,
  texts: { x: '', y: '', rotation: '' },
  ...NO_NEWS,
}

const isSamePoint = (a: Point, b: Point | null): boolean => a.x === b?.x && a.y === b.y

export type PartEditing = ReturnType<typeof usePartEditing>

/** The part that is looked at near a place of the board, the position that it may get, and how it gets there. */
export function usePartEditing(options: Options) {
  const { projectId, board, point, isLooking, canPosition, onMoved, onMutationBusyChange } = options
  const savedParts = useSavedParts(projectId, board)
  const near = usePcbPartsNear(projectId, point, { board, enabled: isLooking })
  const [state, setState] = useState((): EditState => {
    const kept = keptEdit(projectId, board)
    return kept && isSamePoint(point, kept.point)
      ? { ...NOTHING, selection: kept.selection, texts: kept.texts }
      : NOTHING
  })
  const [busy, setBusy] = useState<'apply' | 'reload' | null>(null)
  const couldPosition = useLingering(canPosition, RECHECK_MS)

  // The place may follow the part; any other place is the end of the edit.
  const [shownAt, setShownAt] = useState(point)
  const [followed, setFollowed] = useState<Point | null>(null)
  if (!isSamePoint(point, shownAt)) {
    setShownAt(point)
    setFollowed(null)
    if (!isSamePoint(point, followed)) setState(NOTHING)
  }
  /** Where the user is by now, for answers that come later; null once the tools have gone. */
  const current = useRef<Point | null>(null)
  useEffect(() => {
    current.current = point
    return () => {
      current.current = null
    }
  }, [point])

  const { selection, recovery, texts } = state
  const inspection = near.data
  const choose = (chosen: SavedPart, keeps: Partial<EditState> = {}) =>
    setState({ ...NOTHING, selection: chosen, texts: positionTexts(chosen.part), ...keeps })
  const only = inspection?.parts.length === 1 ? inspection.parts[0] : undefined
  if (only && !selection && !busy && !near.isFetching) choose({ part: only, sourceSha256: inspection!.sourceSha256 })

  const part = selection?.part ?? null
  const position = parsePartPositionInput(texts)
  const isChanged = part !== null && position !== null && !isSamePosition(position, part)
  const original = part && positionTexts(part)
  const isProposal =
    original !== null && (texts.x !== original.x || texts.y !== original.y || texts.rotation !== original.rotation)
  useEffect(
    () => keepEdit(projectId, board, isProposal && selection ? { point, selection, texts } : null),
    [projectId, board, isProposal, point, selection, texts],
  )
  const isSourceChanged =
    selection !== null && inspection !== undefined && inspection.sourceSha256 !== selection.sourceSha256
  const canEdit = part !== null && !part.locked && !busy
  const canSave = canEdit && !isSourceChanged && canPosition && certain(near) !== undefined
  const canRevert =
    canSave &&
    !isProposal &&
    recovery?.part.ref === part.ref &&
    recovery.sourceSha256 === selection?.sourceSha256 &&
    recovery.sourceSha256 === inspection?.sourceSha256

  /** Takes the place on the drawing along with its part. */
  const follow = ({ x, y }: PcbPartPosition) => {
    if (!isActiveProject(projectId) || isSamePoint(point, { x, y })) return
    setFollowed({ x, y })
    onMoved({ x, y })
  }

  const move = async (from: SavedPart, wanted: PartPosition, isRevert: boolean) => {
    setBusy('apply')
    onMutationBusyChange(true)
    setState((before) => ({ ...before, ...NO_NEWS }))
    const { ref } = from.part
    let isSaved = false
    try {
      const warnings = await savedParts.place(from, wanted)
      isSaved = true
      keepEdit(projectId, board, null) // also for a view that has been left meanwhile
      setState((before) => ({ ...before, recovery: null }))
      const found = await savedParts.inspect(ref)
      if (!found) throw new Error('The saved part could not be found in the refreshed inspection.')
      if (!isPlacedAs(found.part, from.part, wanted)) {
        throw new Error(
          'The inspected part does not match the requested saved position and identity. Review the latest PCB before making another change.',
        )
      }
      const message = savedMessage({ ref, isRevert, ...warnings })
      if (!isSamePoint(point, current.current)) {
        setState((before) => ({ ...before, message }))
        return
      }
      const undo = isRevert ? null : { part: from.part, sourceSha256: found.sourceSha256 }
      choose(found, { recovery: undo, message })
      follow(found.part)
    } catch (error) {
      const title = isSaved
        ? 'The position was saved, but refresh could not finish.'
        : 'Could not apply this placement.'
      const text = `Reload the part before retrying. ${messageOf(error)}`
      setState((before) => ({ ...before, failure: { title, text } }))
    } finally {
      setBusy(null)
      onMutationBusyChange(false)
    }
  }

  return {
    near,
    ...state,
    part,
    position,
    busy: busy !== null,
    isApplying: busy === 'apply',
    /** Whether there is something to tell of the last move. */
    hasNews: state.message !== null || state.failure !== null || state.isReminded,
    isChanged,
    isProposal,
    isSourceChanged,
    /** Whether the drawing still shows the saved board, as far as one can tell while that is looked at again. */
    canPosition: couldPosition && (canPosition || state.message === null),
    canEdit,
    canApply: canSave && isChanged,
    canRevert,
    choose: (chosen: PcbPartPosition) => {
      if (inspection && !busy) choose({ part: chosen, sourceSha256: inspection.sourceSha256 })
    },
    write: (changes: Partial<PositionTexts>) =>
      setState((before) => ({ ...before, ...NO_NEWS, texts: { ...before.texts, ...changes } })),
    remind: () => setState((before) => ({ ...before, failure: null, isReminded: isProposal })),
    discard: () => {
      if (selection && !busy) choose(selection, { recovery })
    },
    apply: () => {
      if (canSave && isChanged && selection && position) void move(selection, position, false)
    },
    revert: () => {
      if (canRevert && selection && recovery) void move(selection, recovery.part, true)
    },
    reload: async () => {
      if (!part || busy) return
      setBusy('reload')
      setState((before) => ({ ...before, failure: null }))
      try {
        const found = await savedParts.inspect(part.ref)
        if (!found) throw new Error('This part is no longer in the saved PCB.')
        if (!isSamePoint(point, current.current)) return
        // What else has changed on the board doesn't undo the move that is being prepared.
        choose(found, isProposal && isPlacedAs(found.part, part, part) ? { texts } : {})
        follow(found.part)
      } catch (error) {
        const text = messageOf(error)
        setState((before) => ({ ...before, failure: { title: 'Could not reload this part.', text } }))
      } finally {
        setBusy(null)
      }
    },
  }
}
