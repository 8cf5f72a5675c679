import { computerOf } from '@orvenix/common/loopback'
import { messageOf } from '@orvenix/common/message-of'
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { PartCore, PartPosition, SavedPart } from '../../../data/accessors/saved-parts.ts'
import type { Point } from '../viewer/svg-geometry.ts'
import { isPlacedAs, type MoveOutcome, type PositionTexts, positionTexts } from './part-positions.ts'
import type { PartShape } from './part-shape.ts'

export interface PartEditState {
  /** The chosen place on the drawing, in the board's millimetres. */
  place: Point | null
  /** The tools that are open there. */
  tools: 'parts' | 'outline' | null
  /** The part that was chosen there. */
  reference: string | null
  /** Where a part is to go. It isn't saved yet. */
  move: PartMove | null
  /** The part as it was drawn when its move began, to be shown at its new place. */
  shape: PartShape | null
  /** Where the part was to go when it was taken hold of. */
  dragStart: Point | null
  /** Where it was let go last. */
  droppedAt: Point | null
  /** The part before its last move, and the board that the move has made: on that board it can be taken back. */
  lastMove: SavedPart | null
  busy: 'apply' | 'reload' | null
  outcome: MoveOutcome | null
  failure: { title: string; text: string } | null
  /** The user wants to go on elsewhere, but the move isn't applied yet. */
  isReminded: boolean
}

interface PartMove {
  /** The part and the board from which it goes. */
  from: SavedPart
  texts: PositionTexts
}

/** Back at its place a part meets the copper that it had left: what it touched on the way isn't missing now. */
const AS_BEFORE = { affectedCopper: 0, possibleShorts: 0 }

const NO_NEWS = { outcome: null, failure: null, isReminded: false }

const NOTHING: PartEditState = {
  place: null,
  tools: null,
  reference: null,
  move: null,
  shape: null,
  dragStart: null,
  droppedAt: null,
  lastMove: null,
  busy: null,
  ...NO_NEWS,
}

interface BoardName {
  projectId: string
  /** A member board of an assembly. */
  board?: Pick<BoardSourceSelection, 'sourceId'> | undefined
}

const views = new Map<string, StoreApi<PartEditState>>()

/**
 * How far the parts of a board have been moved. Whoever looks at another view meanwhile goes on with it afterwards, and can
 * still take back the last move, also once the core service has been started again.
 */
export function partEditView(baseUrl: string, { projectId, board }: BoardName): StoreApi<PartEditState> {
  const key = JSON.stringify([computerOf(baseUrl), projectId, board?.sourceId])
  const view = views.get(key) ?? createStore(() => NOTHING)
  views.set(key, view)
  return view
}

const isSamePoint = (a: Point, b: Point | null): boolean => a.x === b?.x && a.y === b.y

interface Options {
  core: PartCore
  projectId: string
  board: BoardSourceSelection | undefined
}

/** Moves the parts of one board, one after another, and takes back the last move. */
export function createPartEdit({ core, projectId, board }: Options) {
  const view = partEditView(core.baseUrl, { projectId, board })
  const state = view.getState
  const set = (change: Partial<PartEditState>) => view.setState(change)
  const nameOf = (reference: string) => ({ projectId, board, reference })

  /** Where something is being changed, the place stays: the move would be lost with it. */
  const isHeld = () => state().move !== null || state().busy !== null

  function choosePlace(place: Point | null, reference: string | null = null): boolean {
    if (isHeld()) {
      set({ failure: null, isReminded: state().move !== null })
      return false
    }
    set({ ...NO_NEWS, place, reference, tools: null })
    return true
  }

  /** Takes the chosen place along with its part. */
  const follow = (place: Point | null, { part: { x, y } }: SavedPart) =>
    place && isSamePoint(place, state().place) && set({ place: { x, y } })

  async function save(from: SavedPart, wanted: PartPosition, isRevert: boolean): Promise<void> {
    const { ref } = from.part
    const { place } = state()
    set({ ...NO_NEWS, busy: 'apply' })
    let isSaved = false
    try {
      const effects = await core.place(nameOf(ref), wanted, from.sourceSha256)
      isSaved = true
      const found = await core.inspect(nameOf(ref))
      if (!found) throw new Error('The saved part could not be found in the refreshed inspection.')
      if (!isPlacedAs(found.part, from.part, wanted)) {
        throw new Error(
          'The inspected part does not match the requested saved position and identity. Review the latest PCB before making another change.',
        )
      }
      const lastMove = isRevert ? null : { part: from.part, sourceSha256: found.sourceSha256 }
      set({ move: null, lastMove, outcome: { ref, isRevert, ...effects, ...(isRevert && AS_BEFORE) } })
      follow(place, found)
    } catch (error) {
      const text = `Reload the part before retrying. ${messageOf(error)}`
      if (isSaved) {
        const title = 'The position was saved, but refresh could not finish.'
        set({ move: null, lastMove: null, failure: { title, text } })
      } else set({ failure: { title: 'Could not apply this placement.', text } })
    } finally {
      set({ busy: null })
    }
  }

  /** Only on the board that the move has made: later changes may have counted on the part's new place. */
  async function revert(): Promise<void> {
    const { lastMove } = state()
    if (!lastMove || isHeld()) return
    const { part, sourceSha256 } = lastMove
    set({ ...NO_NEWS, busy: 'apply' })
    const title = `${part.ref} stays where it is.`
    try {
      const found = await core.inspect(nameOf(part.ref))
      if (found?.sourceSha256 === sourceSha256) return await save(lastMove, part, true)
      set({ busy: null, lastMove: null, failure: { title, text: 'The PCB has changed since it was moved.' } })
    } catch (error) {
      set({ busy: null, failure: { title, text: messageOf(error) } })
    }
  }

  async function reload({ part }: SavedPart): Promise<void> {
    if (state().busy) return
    const { place, move } = state()
    set({ busy: 'reload', failure: null })
    try {
      const found = await core.inspect(nameOf(part.ref))
      if (!found) throw new Error('This part is no longer in the saved PCB.')
      // What else has changed on the board doesn't undo the move that is being prepared.
      set({ move: move && isPlacedAs(found.part, part, part) ? { ...move, from: found } : null })
      follow(place, found)
    } catch (error) {
      set({ failure: { title: 'Could not reload this part.', text: messageOf(error) } })
    } finally {
      set({ busy: null })
    }
  }

  /** Changes where a part is to go. */
  function write(from: SavedPart, changes: Partial<PositionTexts>, shape: PartShape | null = null): void {
    if (state().busy) return
    const { move } = state()
    const original = positionTexts(from.part)
    const texts = { ...(move?.texts ?? original), ...changes }
    const isMoved = texts.x !== original.x || texts.y !== original.y || texts.rotation !== original.rotation
    set({
      ...NO_NEWS,
      move: isMoved ? { from, texts } : null,
      shape: move ? state().shape : shape,
      droppedAt: move && state().droppedAt,
    })
  }

  return {
    view,
    /** Chooses a place, or a part there. Tells whether that was possible. */
    choosePlace,
    /** Once the place has been used for something else. */
    leavePlace: () => {
      if (!isHeld()) choosePlace(null)
    },
    /** Gives the drawing to something else that is shown on it. What is told of the last move stays. */
    makeRoom: () => {
      if (!isHeld()) set({ place: null, reference: null, tools: null })
    },
    /** Chooses a part that is shown elsewhere, with the tools for its place. */
    async openPart(reference: string): Promise<void> {
      const found = await core.inspect(nameOf(reference)).catch(() => null)
      if (found) choosePlace({ x: found.part.x, y: found.part.y }, reference)
    },
    choosePart: (reference: string) => {
      if (!isHeld()) set({ ...NO_NEWS, reference })
    },
    showTools: (tools: PartEditState['tools']) => set({ tools }),
    write,
    startDrag: (dragStart: Point) => set({ dragStart }),
    endDrag: (droppedAt: Point | null) => set({ dragStart: null, droppedAt: droppedAt ?? state().droppedAt }),
    /** Tells whether there was one. */
    takeBackDrag(): boolean {
      const { dragStart, move } = state()
      set({ dragStart: null })
      if (dragStart && move) write(move.from, { x: String(dragStart.x), y: String(dragStart.y) })
      return dragStart !== null
    },
    discard: () => {
      if (!state().busy) set({ ...NO_NEWS, move: null })
    },
    apply: (position: PartPosition) => {
      const { move, busy } = state()
      if (move && !busy) void save(move.from, position, false)
    },
    revert: () => void revert(),
    reload: (part: SavedPart) => void reload(part),
    /** Once the last news have been read. */
    dismissNews: () => set(NO_NEWS),
  }
}
