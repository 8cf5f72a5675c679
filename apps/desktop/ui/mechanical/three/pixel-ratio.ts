/** Of a drawing buffer at rest, and of one that is drawn anew many times a second. */
const MOST_PIXELS = {
  card: { resting: 8_000_000, moving: 1_600_000 },
  software: { resting: 3_000_000, moving: 400_000 },
}

/** How many pixels of a drawing buffer there are along one of the page. */
export function previewPixelRatio(
  width: number,
  height: number,
  devicePixelRatio: number,
  isMoving = false,
  isSoftware = false,
): number {
  const most = MOST_PIXELS[isSoftware ? 'software' : 'card'][isMoving ? 'moving' : 'resting']
  // Without a graphics card, more pixels than the screen has make the edges smooth, and only once the view is at rest.
  const finest = Math.max(devicePixelRatio || 1, isSoftware ? 1.5 : 0)
  return Math.min(finest, 2, Math.sqrt(most / Math.max(1, width * height)))
}
