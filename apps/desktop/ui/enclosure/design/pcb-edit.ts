/*
 * Turns a requested change of the PCB into an edit in board coordinates, and has the core save it.
 * `planEnclosurePcbEdit` only checks and calculates, so it throws before anything is sent.
 * `applyEdit` takes the request from the state, sends the planned edit with the revision of the
 * board that it was made for, and then drops the preview, report and archive that belong to the
 * board as it was.
 */
import type { EnclosureDesign, EnclosurePoint } from '@orvenix/model/enclosure'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { EnclosureDesigner } from './designer.ts'

export type EnclosurePcbEditRequest =
  | { kind: 'outline' }
  | { kind: 'component'; reference: string; x: number; y: number }
  | { kind: 'hole'; x: number; y: number; diameter: number }

/** In the coordinates of the board. */
export type EnclosurePcbEdit =
  | { outline: EnclosurePoint[] }
  | { footprints: { reference: string; position: EnclosurePoint }[] }
  | { holes: (EnclosurePoint & { diameter: number })[] }

const FARTHEST = 10_000
/**
 * NaN and the infinities fail this comparison too, so no separate check is needed.
 */
const isPlace = (value: number) => Math.abs(value) <= FARTHEST

/** What a request means for the board; throws a sentence when it can't be met. */
export function planEnclosurePcbEdit(design: EnclosureDesign, request: EnclosurePcbEditRequest): EnclosurePcbEdit {
  // Applies to every kind of request, also to those that don't use the interior.
  if (!design.confirmed) throw new Error('Confirm the interior dimensions before editing the PCB.')
  const board = design.boards.find(({ path }) => path === PCB_PATH)
  if (!board) throw new Error('Add the project PCB to this enclosure first.')
  // Comes before the coordinates are checked, since this kind has none.
  if (request.kind === 'outline') return { outline: outlineIn(design, board) }
  const { x, y } = request
  if (!isPlace(x) || !isPlace(y)) throw new Error('Enter valid PCB coordinates between −10000 and 10000 mm.')
  if (request.kind === 'component') {
    const { reference } = request
    if (!reference.trim()) throw new Error('Choose a component first.')
    return { footprints: [{ reference, position: { x, y } }] }
  }
  const { diameter } = request
  // Written as a negated range so that NaN is refused as well; 0.5 and 20 themselves are allowed.
  if (!(diameter >= 0.5 && diameter <= 20)) throw new Error('Use a PCB hole diameter from 0.5 to 20 mm.')
  return { holes: [{ x, y, diameter }] }
}

/** The inside of the case without its clearance. */
function outlineIn({ space }: EnclosureDesign, board: EnclosureDesign['boards'][number]): EnclosurePoint[] {
  if (board.rotation !== 0) {
    throw new Error('Set the project PCB rotation to 0° before sizing its rectangular outline.')
  }
  // From the coordinates of the case to those of the board. With the space at 10, a clearance of 1
  // and the board at 5, the outline starts at 6; a space 100 wide leaves 98, so it ends at 104.
  // This holds for an unturned board only.
  const x = space.x + space.clearance - board.x
  const y = space.y + space.clearance - board.y
  const width = space.width - 2 * space.clearance
  const height = space.depth - 2 * space.clearance
  // A width of exactly twice the clearance leaves 0 and is refused.
  if (![x, y].every(Number.isFinite) || !(width > 0 && height > 0)) {
    throw new Error('The interior must be wider and deeper than twice the required clearance.')
  }
  return [
    { x, y },
    { x: x + width, y },
    { x: x + width, y: y + height },
    { x, y: y + height },
  ]
}

/** Makes the change that waits to be confirmed. Runs within `designer.run`. */
export async function applyEdit(designer: EnclosureDesigner): Promise<void> {
  const { design, board, editReview, component, move, hole } = designer.view.getState()
  if (!design || !board || !editReview) return
  const requests = {
    outline: { kind: 'outline' },
    move: { kind: 'component', reference: component, x: move.x, y: move.y },
    hole: { kind: 'hole', ...hole },
  } as const
  // A request that can't be met throws here, which leaves the edit waiting and the preview in
  // place.
  const edit = planEnclosurePcbEdit(design, requests[editReview])
  const { kept = null, notes } = await designer.call('edit_board', {
    design,
    expectedPcbRevision: board.pcbRevision,
    edit,
  })
  // Asked after the edit, so the state gets the new revision of the board, which the next edit has
  // to send.
  const status = await designer.call('status')
  designer.update({
    fitBoards: null,
    board: status.board ?? null,
    editReview: null,
    preview: null,
    baseReport: null,
    archive: null,
    boardBefore: kept,
    notice: [
      'Actual PCB saved. Check fit again and run electrical DRC before fabrication.',
      ...(kept ? [`The board as it was is kept in ${kept}.`] : []),
      ...notes,
    ].join(' '),
  })
}
