import type { BoardComment, CommentAnchor } from '@orvenix/model/comments'
import type { Point } from '../viewer/svg-geometry.ts'

/** What the user writes about a new pin. Only the question is needed. */
export interface PinTexts {
  question: string
  ref: string
  pad: string
  net: string
}

export interface PinState {
  /** Clicks on the drawing place the next pin. */
  commentMode: boolean
  selectedId: string | null
  /** Where the next pin is being placed, in the drawing's units. */
  draftPoint: Point | null
  /** They stay while the pin is moved. */
  texts: PinTexts
}

const NO_TEXTS: PinTexts = { question: '', ref: '', pad: '', net: '' }
export const CLOSED: PinState = { commentMode: false, selectedId: null, draftPoint: null, texts: NO_TEXTS }
export const BEGUN: PinState = { ...CLOSED, commentMode: true }

export const isOpen = ({ commentMode, selectedId, draftPoint }: PinState): boolean =>
  commentMode || selectedId !== null || draftPoint !== null

/** The open questions that nobody has answered. */
export const pendingBoardComments = (comments: readonly BoardComment[], view: CommentAnchor['view']) =>
  comments.filter(({ anchor, status, answer }) => anchor.view === view && status === 'open' && !answer)

interface NewPin extends Partial<Omit<PinTexts, 'question'>> {
  view: 'pcb' | 'schematic'
  point: Point
  /** Whether the drawing's units are the board's millimetres. */
  nativeCoordinates?: boolean
}

export function commentPinAnchor({ view, point, ref, net, pad, nativeCoordinates = true }: NewPin): CommentAnchor {
  const { x, y } = point
  const isNative = view === 'pcb' && nativeCoordinates
  return {
    view,
    x,
    y,
    ...(view === 'pcb' && { coordinateSystem: isNative ? 'kicad-pcb-mm' : 'svg' }),
    ...(isNative && { xMm: x, yMm: y }),
    ...(ref && { ref }),
    ...(net && { net }),
    ...(pad && { pad }),
  }
}

export const hasTexts = (texts: PinTexts): boolean => Object.values(texts).some((text: string) => text.trim() !== '')

/** Why the project can't be left now. */
export function unfinishedPin(state: PinState, isSaving: boolean): string | null {
  if (isSaving) return 'A drawing comment is being saved. Wait for it to finish.'
  return state.draftPoint && hasTexts(state.texts) ? 'Save or cancel the unfinished drawing comment.' : null
}
