import type { ArtGrayImage } from './artwork.ts'
import type { ResolvedArtOptions } from './options.ts'
import { fitArtPlacement, type ArtPlacement } from './placement.ts'

/** The radius of a rounded crop's corners, as a part of its shorter side. */
export const CROP_CORNER = 0.12
const TINY = 1e-9

/** Where points of the board lie in the image, and whether they are within its crop. */
export interface SourceMap {
  placement: ArtPlacement
  crop: ResolvedArtOptions['crop']
  cos: number
  sin: number
  /** Pixels a millimetre, along the image's edges. */
  scaleX: number
  scaleY: number
  /** The middle of the image, in pixels. */
  middleX: number
  middleY: number
}

export function sourceMap(image: ArtGrayImage, options: ResolvedArtOptions): SourceMap {
  const { widthMm, heightMm, marginMm, crop } = options
  const placement = options.placement ?? fitArtPlacement(image, widthMm, heightMm, 0, marginMm, crop)
  const angle = (placement.rotationDeg * Math.PI) / 180
  const [scaleX, scaleY] = [image.width / placement.widthMm, image.height / placement.heightMm]
  // A cropped image covers its place without being stretched.
  const covering = Math.min(scaleX, scaleY)
  return {
    placement,
    crop,
    cos: Math.cos(angle),
    sin: Math.sin(angle),
    scaleX: crop === 'none' ? scaleX : covering,
    scaleY: crop === 'none' ? scaleY : covering,
    middleX: image.width / 2,
    middleY: image.height / 2,
  }
}

/** From the middle of the image along its upper edge, in millimetres. */
const along = ({ placement, cos, sin }: SourceMap, x: number, y: number): number =>
  (x - placement.centerXmm) * cos + (y - placement.centerYmm) * sin

/** The same along its left edge. */
const across = ({ placement, cos, sin }: SourceMap, x: number, y: number): number =>
  (y - placement.centerYmm) * cos - (x - placement.centerXmm) * sin

export const imageX = (map: SourceMap, x: number, y: number): number => along(map, x, y) * map.scaleX + map.middleX
export const imageY = (map: SourceMap, x: number, y: number): number => across(map, x, y) * map.scaleY + map.middleY

/** Whether a point lies at least `inset` within the image's crop. */
export function pointInArtworkCrop(map: SourceMap, x: number, y: number, inset = 0): boolean {
  return map.crop === 'none' || isWithin(map, Math.abs(along(map, x, y)), Math.abs(across(map, x, y)), inset)
}

function isWithin({ placement, crop }: SourceMap, u: number, v: number, inset: number): boolean {
  const shorter = Math.min(placement.widthMm, placement.heightMm)
  if (crop === 'circle') return Math.hypot(u, v) <= shorter / 2 - inset + TINY
  const halfWidth = placement.widthMm / 2 - inset
  const halfHeight = placement.heightMm / 2 - inset
  if (halfWidth < 0 || halfHeight < 0 || u > halfWidth || v > halfHeight) return false
  const radius = Math.max(0, CROP_CORNER * shorter - inset)
  return Math.hypot(Math.max(0, u - (halfWidth - radius)), Math.max(0, v - (halfHeight - radius))) <= radius + TINY
}

/** How dark the image is at a point of the board, from 0 to 1. Beside the image there is nothing to draw, inverted or not. */
export function darknessAt(image: ArtGrayImage, isInverted: boolean, map: SourceMap, x: number, y: number): number {
  if (!pointInArtworkCrop(map, x, y)) return 0
  const sourceX = imageX(map, x, y)
  const sourceY = imageY(map, x, y)
  const { width, height } = image
  if (sourceX < -0.5 || sourceY < -0.5 || sourceX > width - 0.5 || sourceY > height - 0.5) return 0
  const darkness = sampleDarkness(image, sourceX, sourceY)
  return isInverted ? 1 - darkness : darkness
}

/** Between four pixels. */
function sampleDarkness(image: ArtGrayImage, x: number, y: number): number {
  const left = Math.floor(x)
  const top = Math.floor(y)
  const right = Math.min(image.width - 1, left + 1)
  const bottom = Math.min(image.height - 1, top + 1)
  const fx = x - left
  const fy = y - top
  const upper = grayAt(image, left, top) * (1 - fx) + grayAt(image, right, top) * fx
  const lower = grayAt(image, left, bottom) * (1 - fx) + grayAt(image, right, bottom) * fx
  return 1 - (upper * (1 - fy) + lower * fy) / 255
}

/** Half a pixel left of the image and above it counts as paper. */
const grayAt = ({ width, pixels }: ArtGrayImage, x: number, y: number): number =>
  x < 0 || y < 0 ? 255 : (pixels[y * width + x] ?? 255)
