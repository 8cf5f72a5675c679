import type { ArtConversion, ArtGrayImage, ArtPrimitive } from './artwork.ts'
import { resolveArtOptions, SMALLEST_COLOR_DOT, type RawArtOptions } from './options.ts'
import { clipToOutline } from './outline.ts'
import { MAX_PRIMITIVES, rasterize } from './rasterize.ts'
import { pointInArtworkCrop, sourceMap, type SourceMap } from './source-map.ts'

const MAX_RETRIES = 8
const COARSER = 1.35
const HALVINGS = 20

/** The marks that make an image on a board. Fails with a sentence for the user. */
export function convertImage(image: ArtGrayImage, raw: RawArtOptions): ArtConversion {
  const options = resolveArtOptions(raw)
  if (raw.pitchMm === undefined && options.style === 'realistic') {
    // On a small board the cells would be so small that not even a black one gets a dot that can be made.
    options.pitchMm = Math.max(options.pitchMm, options.minFeatureMm / SMALLEST_COLOR_DOT)
  }
  let marks = rasterize(image, options)
  for (let retry = 0; marks.length > MAX_PRIMITIVES && retry < MAX_RETRIES; retry++) {
    options.pitchMm *= COARSER
    marks = rasterize(image, options)
  }
  marks = marks.slice(0, MAX_PRIMITIVES)
  if (options.crop !== 'none') {
    const map = sourceMap(image, options)
    marks = marks.flatMap((mark) => cropped(mark, map, options.minFeatureMm) ?? [])
  }
  return { options, clipped: clipToOutline(marks, options) }
}

/** What is within the image's crop: whole dots, and of lines and rectangles the part around their middle. */
function cropped(mark: ArtPrimitive, map: SourceMap, minFeatureMm: number): ArtPrimitive | null {
  if (mark.kind === 'circle') return pointInArtworkCrop(map, mark.x, mark.y, mark.d / 2) ? mark : null
  const isLine = mark.kind === 'line'
  const [left, right] = isLine ? [mark.x1, mark.x2] : [mark.x, mark.x + mark.w]
  const [top, bottom] = isLine ? [mark.y1, mark.y2] : [mark.y, mark.y + mark.h]
  const inset = isLine ? mark.w / 2 : 0
  const isInside = (x: number) => pointInArtworkCrop(map, x, top, inset) && pointInArtworkCrop(map, x, bottom, inset)
  const middle = (left + right) / 2
  if (!isInside(middle)) return null
  const [x1, x2] = [lastInside(middle, left, isInside), lastInside(middle, right, isInside)]
  if (x2 - x1 < minFeatureMm) return null
  return isLine ? { ...mark, x1, x2 } : { ...mark, x: x1, w: x2 - x1 }
}

/** As far as one can go from a place inside towards another. */
function lastInside(inside: number, towards: number, isInside: (x: number) => boolean): number {
  if (isInside(towards)) return towards
  let [near, far] = [inside, towards]
  for (let halving = 0; halving < HALVINGS; halving++) {
    const middle = (near + far) / 2
    if (isInside(middle)) near = middle
    else far = middle
  }
  return near
}
