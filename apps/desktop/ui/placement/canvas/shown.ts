import type { PlacementPart, PlacementSession } from '../geometry/board/session.ts'

export type ShownSide = 'both' | 'F' | 'B'

/** Parts and reserved areas on both sides are shown with either. */
export const isOnSide = (shown: ShownSide, { side }: { side: ShownSide }): boolean =>
  shown === 'both' || side === 'both' || side === shown

/** The later ones lie on top. */
export const shownParts = ({ parts }: PlacementSession, side: ShownSide): PlacementPart[] =>
  side === 'both' ? parts : parts.filter((part) => part.side === side)
