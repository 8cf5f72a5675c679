import type { PlacementPart, PlacementSession } from '../geometry/board/session.ts'

export type ShownSide = 'both' | 'F' | 'B'

/** Parts and reserved areas on both sides are shown with either. */
export const isOnSide = (shown: ShownSide, { side }: { side: ShownSide }): boolean =>
  shown === 'both' || side === 'both' || side === shown

/** The later ones lie on top: with both sides, those on the front. */
export function shownParts({ parts }: PlacementSession, side: ShownSide): PlacementPart[] {
  const on = (wanted: ShownSide) => parts.filter((part) => part.side === wanted)
  return side === 'both' ? [...on('B'), ...on('F')] : on(side)
}
