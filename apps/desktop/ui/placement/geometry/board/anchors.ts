import { z } from 'zod'
import type { BoardRectangle } from './session.ts'

/** Holds a part to an edge of the board: its coordinate is that of the edge plus `offset`. */
export const EdgeAnchor = z.object({ edge: z.enum(['left', 'right', 'top', 'bottom']), offset: z.number() })
export type EdgeAnchor = z.infer<typeof EdgeAnchor>

/** The coordinate that an anchor holds. */
export const anchorAxis = ({ edge }: Pick<EdgeAnchor, 'edge'>) => (edge === 'left' || edge === 'right' ? 'x' : 'y')

/** Where an anchored part has to stand on the anchor's axis. */
export function anchorTarget(board: BoardRectangle, { edge, offset }: EdgeAnchor): number {
  const { x, y, w, h } = board
  return { left: x, right: x + w, top: y, bottom: y + h }[edge] + offset
}
