/** Of a drawing buffer at rest, and of one that is drawn anew many times a second, often without a graphics card. */
const MOST_PIXELS = { resting: 8_000_000, moving: 1_600_000 }

/** How many pixels of a drawing buffer there are along one of the page. */
export function previewPixelRatio(width: number, height: number, devicePixelRatio: number, isMoving = false): number {
  const most = isMoving ? MOST_PIXELS.moving : MOST_PIXELS.resting
  return Math.min(devicePixelRatio || 1, 2, Math.sqrt(most / Math.max(1, width * height)))
}
