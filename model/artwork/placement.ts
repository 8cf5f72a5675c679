import type { BoardArtworkSettings } from '@orvenix/model/board-artwork'

/** Where the image lies on the board, in millimetres from its upper left corner. It is turned clockwise. */
export type ArtPlacement = NonNullable<BoardArtworkSettings['placement']>

type OutlineKind = BoardArtworkSettings['outline']
type ImageCrop = BoardArtworkSettings['crop']

/** Left free along the edge of the board, unless it is set otherwise. */
export const MARGIN_MM = 2
/** The sides of an image on the board. */
export const SMALLEST_IMAGE_MM = 1
export const LARGEST_IMAGE_MM = 800

const radians = (degrees: number) => (degrees * Math.PI) / 180
const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))

/** Within [0, 360). */
export const normalizedDegrees = (degrees: number): number => ((degrees % 360) + 360) % 360

/** In the middle of the board, as large as it can be. */
export function fitArtPlacement(
  image: { width: number; height: number },
  boardWidth: number,
  boardHeight: number,
  rotationDeg = 0,
  margin = MARGIN_MM,
  crop: ImageCrop = 'none',
): ArtPlacement {
  const { width, height } = crop === 'circle' ? { width: 1, height: 1 } : image
  const box = turnedBox(width, height, rotationDeg)
  const scale = Math.min((boardWidth - 2 * margin) / box.width, (boardHeight - 2 * margin) / box.height)
  return {
    centerXmm: boardWidth / 2,
    centerYmm: boardHeight / 2,
    widthMm: width * scale,
    heightMm: height * scale,
    rotationDeg,
  }
}

/** Fails with a sentence for the user. */
export function validateArtPlacement(placement: ArtPlacement): ArtPlacement {
  const { centerXmm, centerYmm, widthMm, heightMm, rotationDeg, ...others } = placement
  for (const [key, value] of Object.entries({ centerXmm, centerYmm, widthMm, heightMm, rotationDeg })) {
    if (!Number.isFinite(value)) throw new Error(`placement.${key} must be finite`)
  }
  if (widthMm <= 0 || heightMm <= 0) throw new Error('artwork width and height must be positive')
  return { centerXmm, centerYmm, widthMm, heightMm, rotationDeg: normalizedDegrees(rotationDeg), ...others }
}

/**
 * A corner is dragged to a point of the board while the opposite one stays. `cornerX` and `cornerY` are 1 for the right and the
 * bottom of the image as it isn't turned, else -1. `lock` keeps the proportions.
 */
export function resizeArtwork(
  placement: ArtPlacement,
  x: number,
  y: number,
  cornerX: number,
  cornerY: number,
  lock: boolean,
): ArtPlacement {
  const { centerXmm, centerYmm, widthMm, heightMm, rotationDeg } = placement
  const [cos, sin] = [Math.cos(radians(rotationDeg)), Math.sin(radians(rotationDeg))]
  /** From the middle of an image of this size to the dragged corner. */
  const toCorner = (width: number, height: number) => [
    (cornerX * width * cos - cornerY * height * sin) / 2,
    (cornerX * width * sin + cornerY * height * cos) / 2,
  ]
  const [oldX, oldY] = toCorner(widthMm, heightMm) as [number, number]
  const [fixedX, fixedY] = [centerXmm - oldX, centerYmm - oldY]
  const [dx, dy] = [x - fixedX, y - fixedY]
  let width = clamp(cornerX * (dx * cos + dy * sin), SMALLEST_IMAGE_MM, LARGEST_IMAGE_MM)
  let height = clamp(cornerY * (-dx * sin + dy * cos), SMALLEST_IMAGE_MM, LARGEST_IMAGE_MM)
  if (lock) {
    const along = (width * widthMm + height * heightMm) / (widthMm ** 2 + heightMm ** 2)
    const largest = LARGEST_IMAGE_MM / Math.max(widthMm, heightMm)
    const scale = Math.max(SMALLEST_IMAGE_MM / Math.min(widthMm, heightMm), Math.min(largest, along))
    width = widthMm * scale
    height = heightMm * scale
  }
  const [newX, newY] = toCorner(width, height) as [number, number]
  return { ...placement, centerXmm: fixedX + newX, centerYmm: fixedY + newY, widthMm: width, heightMm: height }
}

/** The image goes along when the board gets another size or shape, and stays within its margins. */
export function placementAfterBoardResize<Placement extends ArtPlacement | null>(
  placement: Placement,
  oldWidth: number,
  oldHeight: number,
  width: number,
  height: number,
  outline: OutlineKind = 'rectangle',
  crop: ImageCrop = 'none',
): Placement {
  if (!placement) return placement
  const isCircle = crop === 'circle'
  const boxOf = (w: number, h: number) => (isCircle ? { width: w, height: h } : turnedBox(w, h, placement.rotationDeg))
  const bounds = boxOf(placement.widthMm, placement.heightMm)
  const scale = Math.min(
    width / oldWidth,
    height / oldHeight,
    (width - 2 * MARGIN_MM) / bounds.width,
    (height - 2 * MARGIN_MM) / bounds.height,
  )
  let widthMm = placement.widthMm * scale
  let heightMm = placement.heightMm * scale
  let centerXmm = (placement.centerXmm * width) / oldWidth
  let centerYmm = (placement.centerYmm * height) / oldHeight

  if (outline === 'circle') {
    const free = Math.min(width, height) / 2 - MARGIN_MM
    let radius = isCircle ? widthMm / 2 : Math.hypot(widthMm, heightMm) / 2
    if (radius > free) {
      widthMm *= free / radius
      heightMm *= free / radius
      radius = free
    }
    const [dx, dy] = [centerXmm - width / 2, centerYmm - height / 2]
    const distance = Math.hypot(dx, dy)
    if (distance > free - radius && distance > 0) {
      centerXmm = width / 2 + (dx / distance) * (free - radius)
      centerYmm = height / 2 + (dy / distance) * (free - radius)
    }
  } else {
    const box = boxOf(widthMm, heightMm)
    centerXmm = clamp(centerXmm, MARGIN_MM + box.width / 2, width - MARGIN_MM - box.width / 2)
    centerYmm = clamp(centerYmm, MARGIN_MM + box.height / 2, height - MARGIN_MM - box.height / 2)
  }
  return { ...placement, centerXmm, centerYmm, widthMm, heightMm }
}

function turnedBox(width: number, height: number, degrees: number): { width: number; height: number } {
  const [cos, sin] = [Math.abs(Math.cos(radians(degrees))), Math.abs(Math.sin(radians(degrees)))]
  return { width: width * cos + height * sin, height: width * sin + height * cos }
}
