/*
 * Tells how dark an image is at a point of the board, given in millimetres. A SourceMap is built
 * once for an image and its placement and holds the turn and the scale. It moves a point into the
 * image's own axes, where both the crop and the pixel position are worked out. darknessAt first
 * drops points outside the crop or the image, then blends the neighbouring pixels, and inverts
 * last.
 */
import type { ArtGrayImage } from './artwork.ts'
import type { ResolvedArtOptions } from './options.ts'
import { fitArtPlacement, type ArtPlacement } from './placement.ts'

/**
 * Allows for rounding, so that a point exactly on a round edge counts as inside.
 */
const TINY = 1e-9

/** Where points of the board lie in the image, and whether they are within its crop. */
export class SourceMap {
  readonly #image: ArtGrayImage
  readonly #placement: ArtPlacement
  readonly #crop: ResolvedArtOptions['crop']
  readonly #cos: number
  readonly #sin: number
  /** A cropped image covers its place without being stretched: this many millimetres a pixel. */
  readonly #scale: number

  constructor(image: ArtGrayImage, placement: ArtPlacement, crop: ResolvedArtOptions['crop']) {
    const angle = (placement.rotationDeg * Math.PI) / 180
    this.#image = image
    this.#placement = placement
    this.#crop = crop
    this.#cos = Math.cos(angle)
    this.#sin = Math.sin(angle)
    // The larger ratio wins, so the image covers both sides. 100 by 100 pixels on 50 by 20 mm give
    // 0.5 mm a pixel: the image spans 50 by 50 mm, and its height is cut.
    this.#scale = Math.max(placement.widthMm / image.width, placement.heightMm / image.height)
  }

  imageX(x: number, y: number): number {
    const { width } = this.#image
    const along = this.#along(x, y)
    // Without a crop, width and height are stretched separately to fill the place; with one, both
    // use the same scale.
    return this.#crop === 'none' ? (along / this.#placement.widthMm + 0.5) * width : along / this.#scale + width / 2
  }

  imageY(x: number, y: number): number {
    const { height } = this.#image
    const across = this.#across(x, y)
    return this.#crop === 'none'
      ? (across / this.#placement.heightMm + 0.5) * height
      : across / this.#scale + height / 2
  }

  /** Whether a point lies at least `inset` within the crop. */
  inCrop(x: number, y: number, inset = 0): boolean {
    // Lets even points beside the image through, whatever the inset; darknessAt sorts them out by
    // their pixel position.
    if (this.#crop === 'none') return true
    const { widthMm, heightMm } = this.#placement
    const shorter = Math.min(widthMm, heightMm)
    const [along, across] = [Math.abs(this.#along(x, y)), Math.abs(this.#across(x, y))]
    if (this.#crop === 'circle') return Math.hypot(along, across) <= shorter / 2 - inset + TINY
    const [halfWidth, halfHeight] = [widthMm / 2 - inset, heightMm / 2 - inset]
    // An inset of more than half a side leaves nothing inside.
    if (halfWidth < 0 || halfHeight < 0 || along > halfWidth || across > halfHeight) return false
    // The corners shrink with the inset. A place of 50 by 40 with an inset of 1 has a radius of
    // 4.8 - 1 = 3.8, so a point at 23 along and 18 across is 2.8 past the corner's centre both
    // ways, about 3.96 away, and outside.
    const radius = Math.max(0, 0.12 * shorter - inset)
    const [dx, dy] = [Math.max(0, along - (halfWidth - radius)), Math.max(0, across - (halfHeight - radius))]
    return Math.hypot(dx, dy) <= radius + TINY
  }

  /** From the middle of the image, along its upper edge. */
  #along(x: number, y: number): number {
    return (x - this.#placement.centerXmm) * this.#cos + (y - this.#placement.centerYmm) * this.#sin
  }

  /**
   * From the middle of the image, at right angles to its upper edge. With a turn of 90 degrees, a
   * point 10 mm beyond the centre in x has an across of -10 and an along of 0.
   */
  #across(x: number, y: number): number {
    return (y - this.#placement.centerYmm) * this.#cos - (x - this.#placement.centerXmm) * this.#sin
  }
}

export function sourceMap(image: ArtGrayImage, options: ResolvedArtOptions): SourceMap {
  const { widthMm, heightMm, marginMm, crop } = options
  // A placement that the user has set wins, and the margin then plays no part here.
  const placement = options.placement ?? fitArtPlacement(image, widthMm, heightMm, 0, marginMm, crop)
  return new SourceMap(image, placement, crop)
}

/** How dark the image is at a point of the board, from 0 to 1. Beside the image there is nothing to draw, inverted or not. */
export function darknessAt(
  image: ArtGrayImage,
  options: Pick<ResolvedArtOptions, 'invert'>,
  map: SourceMap,
  x: number,
  y: number,
): number {
  if (!map.inCrop(x, y)) return 0
  const [imageX, imageY] = [map.imageX(x, y), map.imageY(x, y)]
  // This has to return before the inversion, which would turn the 0 into full darkness around the
  // image.
  if (imageX < -0.5 || imageY < -0.5 || imageX > image.width - 0.5 || imageY > image.height - 0.5) return 0
  const darkness = sampleDarkness(image, imageX, imageY)
  return options.invert ? 1 - darkness : darkness
}

/** Between four pixels. */
function sampleDarkness(image: ArtGrayImage, x: number, y: number): number {
  const [left, top] = [Math.floor(x), Math.floor(y)]
  // In the last column or row, a pixel is its own neighbour, so the blend does not reach beyond
  // that edge.
  const [right, bottom] = [Math.min(image.width - 1, left + 1), Math.min(image.height - 1, top + 1)]
  const [fx, fy] = [x - left, y - top]
  const upper = grayAt(image, left, top) * (1 - fx) + grayAt(image, right, top) * fx
  const lower = grayAt(image, left, bottom) * (1 - fx) + grayAt(image, right, bottom) * fx
  // Grey runs from 0 for black to 255 for white: a blend of 51 is a darkness of 0.8.
  return 1 - (upper * (1 - fy) + lower * fy) / 255
}

function grayAt({ width, height, pixels }: ArtGrayImage, x: number, y: number): number {
  // Counts as white, as does a pixel that the data lacks.
  if (x < 0 || y < 0 || x >= width || y >= height) return 255
  return pixels[y * width + x] ?? 255
}
