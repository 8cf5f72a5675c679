import type { OrthographicCamera, Vector3 } from 'three'

/** How a board is looked at, when it isn't any model. */
export interface BoardView {
  /** Straight from above or below, or turned. */
  mode: '2d' | '3d'
  side: 'top' | 'bottom'
  /** Another number aims at the side once more. */
  revision: number
}

/**
 * Turns the camera straight to the side that is asked for, as far away as it was. It stays where it is when nothing new is
 * asked for, and when a flat view begins to turn.
 */
export function alignBoardCamera(
  camera: OrthographicCamera,
  target: Vector3,
  next: BoardView,
  previous: BoardView | undefined,
): void {
  const isSameSide = previous?.side === next.side && previous.revision === next.revision
  if (isSameSide && (next.mode === '3d' || previous.mode === '2d')) return
  lookStraight(camera, target, next.side, camera.position.distanceTo(target))
}

/** From there the board turns as on a table. A camera exactly above it wouldn't know which way is up. */
export function lookStraight(
  camera: OrthographicCamera,
  target: Vector3,
  side: BoardView['side'],
  distance: number,
): void {
  const away = side === 'top' ? distance : -distance
  camera.up.set(0, 1, 0)
  camera.position.copy(target)
  camera.position.y += away
  camera.position.z += away * 1e-4
}
