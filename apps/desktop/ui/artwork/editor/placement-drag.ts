import { type ArtPlacement, normalizedDegrees, resizeArtwork } from '@orvenix/model/artwork/placement'

interface Point {
  x: number
  y: number
}

/** What the pointer has taken hold of: the image, the handle that turns it or one of its corners. */
export type Grip = 'move' | 'rotate' | { cornerX: 1 | -1; cornerY: 1 | -1 }

export interface PlacementDrag {
  grip: Grip
  /** As it lay when the drag began: each step is told from there. */
  start: ArtPlacement
  from: Point
}

const SNAP_DEGREES = 15

export function draggedPlacement(
  { grip, start, from }: PlacementDrag,
  to: Point,
  { lock, snap }: { lock: boolean; snap: boolean },
): ArtPlacement {
  if (grip === 'move') {
    return { ...start, centerXmm: start.centerXmm + to.x - from.x, centerYmm: start.centerYmm + to.y - from.y }
  }
  if (grip !== 'rotate') return resizeArtwork(start, to.x, to.y, grip.cornerX, grip.cornerY, lock)
  const degreesTo = ({ x, y }: Point) => (Math.atan2(y - start.centerYmm, x - start.centerXmm) * 180) / Math.PI
  const degrees = start.rotationDeg + degreesTo(to) - degreesTo(from)
  const snapped = snap ? Math.round(degrees / SNAP_DEGREES) * SNAP_DEGREES : degrees
  return { ...start, rotationDeg: normalizedDegrees(snapped) }
}
