/*
 * Gives the loops that bound a board, cutouts among them, and tells whether the outer one is a
 * plain rectangle. Contours kept on the session win, then comes the rectangle for an inferred
 * outline, then the drawn lines. The last two are cached, so asking again gives the same array:
 * the caches in `board-edge.ts` go by that identity.
 */
import { drawnOutline } from '@orvenix/common/kicad/footprint'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { inside, type Outline, type Polygon, rect } from '@orvenix/common/polygons'
import type { BoardRectangle, PlacementSession } from '../board/session.ts'

/** Corners this close to a line lie on it. */
export const NEAR = 5e-3

const drawnOutlines = new WeakMap<KicadList[], Outline>()
const rectangles = new WeakMap<BoardRectangle, { signature: string; outline: Outline }>()

export function boardOutline(session: PlacementSession): Outline {
  if (session.contours) return { loops: session.contours, open: 0 }
  return session.outlineInferred ? rectangleOutline(session.board) : knownOutline(session.outline)
}

export const boardContours = (session: PlacementSession): Polygon[] => boardOutline(session).loops

function knownOutline(outline: KicadList[]) {
  const known = drawnOutlines.get(outline) ?? drawnOutline(outline)
  drawnOutlines.set(outline, known)
  return known
}

function rectangleOutline(board: BoardRectangle) {
  const { x, y, w, h } = board
  const signature = [x, y, w, h].join()
  // The rectangle object may be changed in place, so being the same object isn't enough: a 40 by
  // 30 board at the origin is known as `0,0,40,30`.
  const known = rectangles.get(board)
  if (known?.signature === signature) return known.outline
  const outline = { loops: [rect([x, y], [x + w, y + h])], open: 0 }
  rectangles.set(board, { signature, outline })
  return outline
}

/** Whether the board is one plain rectangle. Cutouts don't matter, rounded corners do. */
export function rectangular(session: PlacementSession): boolean {
  const loops = boardContours(session)
  // A loop whose first corner lies inside another loop counts as a cutout and is left out.
  const outer = loops.filter((loop) => !loops.some((other) => other !== loop && inside(loop[0]!, other, false)))
  const { x, y, w, h } = session.board
  const near = (value: number, sides: number[]) => sides.some((side) => Math.abs(value - side) < NEAR)
  const [only] = outer
  if (outer.length !== 1 || only?.length !== 4) return false
  return only.every((corner) => near(corner[0], [x, x + w]) && near(corner[1], [y, y + h]))
}
