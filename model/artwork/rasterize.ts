/*
 * Turns an image into marks in board millimetres: dots, lines or rectangles, by colour mode and
 * style. Each way goes row by row over the board less its margin and looks up, through the source
 * map, what the image shows at the middle of a cell or at steps along the row. The limit on marks
 * is checked between rows, so a list can exceed `MAX_PRIMITIVES` by part of a row.
 */
import type { ArtCircle, ArtGrayImage, ArtLine, ArtPrimitive, ArtRect } from './artwork.ts'
import { SMALLEST_COLOR_DOT, type ResolvedArtOptions } from './options.ts'
import { luma, recoloring, type Rgb } from './recolor.ts'
import { darknessAt, imageX, imageY, pointInArtworkCrop, sourceMap } from './source-map.ts'

/** Of its cell, the largest dot takes this much. */
const LARGEST_DOT = 0.92
const TINY = 1e-9
/** More marks make drawings and files too heavy. Who meets more asks for coarser ones, so nobody goes on to the last row. */
export const MAX_PRIMITIVES = 12_000

export function rasterize(image: ArtGrayImage, options: ResolvedArtOptions): ArtPrimitive[] {
  if (options.colorMode === 'multicolor') return colorHalftone(image, options)
  if (options.style === 'realistic') return halftone(image, options)
  if (options.style === 'retro') return hatch(image, options)
  return threshold(image, options)
}

/** What the margin leaves of the board. */
const artBox = ({ widthMm, heightMm, marginMm }: ResolvedArtOptions) => ({
  x: marginMm,
  y: marginMm,
  width: widthMm - 2 * marginMm,
  height: heightMm - 2 * marginMm,
})

/** Dots, the larger the darker. */
export function halftone(image: ArtGrayImage, options: ResolvedArtOptions): ArtCircle[] {
  const { pitchMm, minFeatureMm } = options
  const [box, map] = [artBox(options), sourceMap(image, options)]
  // There is at least one cell, even when the pitch exceeds the box. A box of 76 mm at a pitch of
  // 1.5 mm has 50 columns, and the last millimetre on the right stays empty.
  const columns = Math.max(1, Math.floor(box.width / pitchMm))
  const rows = Math.max(1, Math.floor(box.height / pitchMm))
  const dots: ArtCircle[] = []
  for (let row = 0; row < rows && dots.length <= MAX_PRIMITIVES; row++) {
    const y = box.y + (row + 0.5) * pitchMm
    for (let column = 0; column < columns; column++) {
      const x = box.x + (column + 0.5) * pitchMm
      // Half dark at a pitch of 1 mm gives a dot of 0.46 mm. Full black gives 0.92 mm, so
      // neighbours don't touch.
      const d = darknessAt(image, options.invert, map, x, y) * pitchMm * LARGEST_DOT
      if (d >= minFeatureMm) dots.push({ kind: 'circle', x, y, d })
    }
  }
  return dots
}

/** Dots in the colours of the image, the larger the lighter. */
function colorHalftone(image: ArtGrayImage, options: ResolvedArtOptions): ArtCircle[] {
  const { width, height, rgba } = image
  if (!rgba) throw new Error('Reimport the source image to use Multicolor.')
  const { pitchMm, minFeatureMm, invert } = options
  const recolor = recoloring(options.recolor)
  const [box, map] = [artBox(options), sourceMap(image, options)]
  const columns = Math.floor(box.width / pitchMm)
  const rows = Math.floor(box.height / pitchMm)
  const dots: ArtCircle[] = []
  for (let row = 0; row < rows && dots.length <= MAX_PRIMITIVES; row++) {
    const y = box.y + (row + 0.5) * pitchMm
    for (let column = 0; column < columns; column++) {
      const x = box.x + (column + 0.5) * pitchMm
      if (!pointInArtworkCrop(map, x, y)) continue
      const pixelX = Math.floor(imageX(map, x, y))
      const pixelY = Math.floor(imageY(map, x, y))
      // Without a crop `pointInArtworkCrop` accepts every point, so this keeps out those beside
      // the image. An x past the right edge would otherwise read from the next row of pixels.
      if (pixelX < 0 || pixelY < 0 || pixelX >= width || pixelY >= height) continue
      const at = (pixelY * width + pixelX) * 4
      const color: Rgb = [rgba[at] ?? 0, rgba[at + 1] ?? 0, rgba[at + 2] ?? 0]
      const lightness = luma(color) / 255
      // Size follows the colour of the source, not the recoloured one, so an effect changes the
      // fill and leaves the dots as large as they were.
      const tone = invert ? 1 - lightness : lightness
      const widest = SMALLEST_COLOR_DOT + (LARGEST_DOT - SMALLEST_COLOR_DOT) * tone
      // The root makes the area of the dot, not its diameter, proportional to the opacity: a
      // quarter of the alpha halves `d`.
      const d = pitchMm * widest * Math.sqrt((rgba[at + 3] ?? 0) / 255)
      if (d >= minFeatureMm) dots.push({ kind: 'circle', x, y, d, color: hex(recolor(color)) })
    }
  }
  return dots
}

/**
 * The 1 above the 24 bits preserves leading zeros and is then sliced off: [0, 10, 255] gives
 * 1000aff, then #000aff. Channels have to be whole numbers from 0 to 255.
 */
const hex = ([red, green, blue]: Rgb) => `#${((1 << 24) | (red << 16) | (green << 8) | blue).toString(16).slice(1)}`

/** Horizontal lines, the thicker the darker. */
function hatch(image: ArtGrayImage, options: ResolvedArtOptions): ArtLine[] {
  const { pitchMm, minFeatureMm } = options
  const [box, map] = [artBox(options), sourceMap(image, options)]
  const [left, right] = [box.x, box.x + box.width]
  const rows = Math.max(1, Math.floor(box.height / pitchMm))
  const step = Math.max(minFeatureMm / 2, pitchMm / 4)
  const darkFrom = Math.max(0.12, options.threshold / 2)
  const lines: ArtLine[] = []
  for (let row = 0; row < rows && lines.length <= MAX_PRIMITIVES; row++) {
    const y = box.y + (row + 0.5) * pitchMm
    let [start, sum, samples] = [0, 0, 0]
    // A run that is too short is dropped, but its sums are reset all the same, so they don't leak
    // into the next one. A mean darkness of 0.5 at a pitch of 1 mm gives a width of 0.4, unless
    // `minFeatureMm` is more. The cap of 0.85 is applied last, which leaves a gap between rows.
    const endAt = (end: number) => {
      if (samples > 0 && end - start >= minFeatureMm) {
        const w = Math.min(0.85 * pitchMm, Math.max(minFeatureMm, (sum / samples) * 0.8 * pitchMm))
        lines.push({ kind: 'line', x1: start, y1: y, x2: end, y2: y, w })
      }
      sum = samples = 0
    }
    // Repeated addition gathers rounding errors in `x`; the slack keeps a sample that should fall
    // right on the edge.
    for (let x = left; x <= right + TINY; x += step) {
      const darkness = darknessAt(image, options.invert, map, x, y)
      if (darkness < darkFrom) {
        endAt(x)
        continue
      }
      if (samples === 0) start = x
      sum += darkness
      samples++
    }
    endAt(right)
  }
  return lines
}

/** Solid areas, one rectangle for each run of dark cells in a row. */
function threshold(image: ArtGrayImage, options: ResolvedArtOptions): ArtRect[] {
  const [box, map] = [artBox(options), sourceMap(image, options)]
  const cell = Math.max(options.minFeatureMm, options.pitchMm)
  const columns = Math.max(1, Math.floor(box.width / cell))
  const rows = Math.max(1, Math.floor(box.height / cell))
  const rects: ArtRect[] = []
  for (let row = 0; row < rows && rects.length <= MAX_PRIMITIVES; row++) {
    const y = box.y + (row + 0.5) * cell
    let start = 0
    // The extra pass after the last column counts as light and closes a run that reaches the edge.
    // With cells 2 to 4 dark, `start` is 2 when light cell 5 ends the run, so the rectangle is 3
    // cells wide.
    for (let column = 0; column <= columns; column++) {
      const x = box.x + (column + 0.5) * cell
      if (column < columns && darknessAt(image, options.invert, map, x, y) >= options.threshold) continue
      if (column > start) {
        rects.push({
          kind: 'rect',
          x: box.x + start * cell,
          y: box.y + row * cell,
          w: (column - start) * cell,
          h: cell,
        })
      }
      start = column + 1
    }
  }
  return rects
}
