/*
 * Runs convertImage on small images built in memory and compares the marks that come out of
 * rasterizing, coarsening, cropping and clipping to the board's edge. Helpers lay a case's options
 * over one base board and round the results to four decimals, so that the expected numbers stay
 * readable. Gray images hold a single byte for each point, while the coloured cases add rgba bytes
 * to a one-pixel image.
 */
import { expect, test } from 'vitest'
import type { ArtCircle, ArtGrayImage, ArtLine, ArtPrimitive, ArtRect } from './artwork.ts'
import { convertImage } from './convert.ts'
import type { RawArtOptions } from './options.ts'

/**
 * The shorter side less two default margins of 2 mm leaves 46 mm, and 90 cells across it give the
 * default pitch of 46 / 90 = 0.5111 mm.
 */
const board: RawArtOptions = { widthMm: 80, heightMm: 50, color: 'green', outline: 'rectangle' }
/**
 * Pixels are laid out row by row, so index `at` is column at % width of row floor(at / width).
 */
const gray = (width: number, height: number, value: (x: number, y: number) => number): ArtGrayImage => ({
  width,
  height,
  pixels: Uint8Array.from({ length: width * height }, (_, at) => value(at % width, Math.floor(at / width))),
})
const black = gray(100, 100, () => 0)
const white = gray(100, 100, () => 255)
const marks = (image: ArtGrayImage, options: Partial<RawArtOptions>) =>
  convertImage(image, { ...board, ...options }).clipped
/**
 * Kinds and colours pass unchanged, and a missing mark becomes an empty object, so the comparison
 * fails instead of the helper.
 */
const rounded = (mark: ArtPrimitive | undefined) =>
  Object.fromEntries(
    Object.entries(mark ?? {}).map(([key, value]) => [
      key,
      typeof value === 'number' ? Math.round(value * 1e4) / 1e4 : value,
    ]),
  )

// The square image covers 90 by 90 cells, which makes 8100 dots but only 90 bars or lines, one for
// each row. Its first column begins 29 cells after the margin: 2 + 29 * 0.5111 = 16.8222, and a
// dot sits half a cell further, at 17.0778.
test.each<[RawArtOptions['style'], number, ArtPrimitive]>([
  ['realistic', 8100, { kind: 'circle', x: 17.0778, y: 2.2556, d: 0.4702 }],
  ['poster', 90, { kind: 'rect', x: 16.8222, y: 2, w: 46, h: 0.5111 }],
  ['retro', 90, { kind: 'line', x1: 16.8222, y1: 2.2556, x2: 62.8222, y2: 2.2556, w: 0.4083 }],
])('a black square in the style "%s"', (style, count, first) => {
  const art = marks(black, { style })
  expect(art).toHaveLength(count)
  expect(rounded(art[0])).toEqual(first)
  expect(marks(white, { style })).toEqual([])
  expect(marks(white, { style, invert: true })).toHaveLength(count)
})

test('with threshold 0 every row of the board is one rectangle', () => {
  // Of the 76 mm between the margins, 148 whole cells of 0.5111 mm fit (76 / 0.5111 = 148.7),
  // hence the expected width.
  const rows = marks(white, { style: 'poster', threshold: 0 }) as ArtRect[]
  expect(rows).toHaveLength(90)
  expect(rows.every(({ x, w }) => x === 2 && Math.abs(w - (148 * 46) / 90) < 1e-9)).toBe(true)
})

/** One opaque pixel stretched over the board. */
const pixel = (...rgba: [number, number, number, number]): ArtGrayImage => ({
  ...gray(1, 1, () => 0),
  rgba: Uint8Array.from(rgba),
})
const colored: Partial<RawArtOptions> = {
  colorMode: 'multicolor',
  pitchMm: 1,
  placement: { centerXmm: 40, centerYmm: 25, widthMm: 80, heightMm: 50, rotationDeg: 0 },
}

// The diameters fit a dot that grows with lightness from 0.55 to 0.92 of the 1 mm cell: red has a
// lightness of 0.299, and 0.55 + 0.37 * 0.299 = 0.6606. Recolouring leaves that size alone. An
// alpha of 64 scales the area: 0.92 * sqrt(64 / 255) = 0.4609.
test.each<[string, ArtGrayImage, Partial<RawArtOptions>, number, string]>([
  ['red', pixel(255, 0, 0, 255), {}, 0.6606, '#ff0000'],
  ['red as gray', pixel(255, 0, 0, 255), { recolor: { mode: 'grayscale' } }, 0.6606, '#4c4c4c'],
  ['red between two colours', pixel(255, 0, 0, 255), { recolor: { mode: 'duotone' } }, 0.6606, '#6e5b6d'],
  ['black, half recoloured', pixel(0, 0, 0, 255), { recolor: { mode: 'duotone', amount: 0.5 } }, 0.55, '#181028'],
  ['black, inverted', pixel(0, 0, 0, 255), { invert: true }, 0.92, '#000000'],
  ['white that shines through', pixel(255, 255, 255, 64), {}, 0.4609, '#ffffff'],
])('dots in colours: %s', (_case, image, options, d, color) => {
  const dots = marks(image, { ...colored, ...options })
  expect(dots).toHaveLength(76 * 46)
  expect(rounded(dots[0])).toEqual({ kind: 'circle', x: 2.5, y: 2.5, d, color })
})

test('colours need an image that has them, and draw nothing where it is transparent', () => {
  expect(() => marks(black, colored)).toThrow('Reimport the source image to use Multicolor.')
  // White would get the largest dot, so it is the alpha of 0 alone that keeps the board empty.
  expect(marks(pixel(255, 255, 255, 0), colored)).toEqual([])
})

test('a finer grid than can be made is made coarser, and at last cut off', () => {
  const { options, clipped } = convertImage(black, { ...board, style: 'realistic', pitchMm: 0.25 })
  // The square takes about 184² cells at 0.25 mm and 136² at 0.3375 mm, both over 12,000; the
  // second retry, at 0.4556 mm, gets down to about 101².
  expect(options.pitchMm).toBeCloseTo(0.25 * 1.35 ** 2, 12)
  expect(clipped.length).toBeLessThanOrEqual(12_000)
  // Even eight retries, up to 0.3 * 1.35 ** 8 = 3.31 mm, leave about 149² marks here, so the list
  // is cut.
  const huge = { widthMm: 500, heightMm: 500, style: 'realistic', pitchMm: 0.3 } as const
  expect(marks(black, huge)).toHaveLength(12_000)
})

test('a small board has dots, too', () => {
  const { options, clipped } = convertImage(black, { ...board, widthMm: 10, heightMm: 10, style: 'realistic' })
  // The usual pitch would be 0.2 mm, where even a dot of 0.92 of the cell is thinner than the
  // smallest feature. At 0.3636 mm, 16 whole cells fit into the 6 mm between the margins.
  expect(options.pitchMm).toBeCloseTo(0.2 / 0.55)
  expect(clipped).toHaveLength(16 ** 2)
})

test('a turned image lies on its side', () => {
  const leftHalf = gray(100, 50, (x) => (x < 50 ? 0 : 255))
  const placement = { centerXmm: 40, centerYmm: 25, widthMm: 40, heightMm: 20, rotationDeg: 90 }
  const dots = marks(leftHalf, { style: 'realistic', placement }) as ArtCircle[]
  const [xs, ys] = [dots.map(({ x }) => x), dots.map(({ y }) => y)]
  const ends = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)]
  // Turned by 90 degrees, the 40 by 20 mm image spans x 30 to 50 and y 5 to 45, with its black
  // left half on top. A turn the other way would put the dots at y 25 to 45. The tolerance is a
  // little more than one cell.
  for (const [index, end] of [30, 50, 5, 25].entries()) expect(Math.abs(ends[index]! - end)).toBeLessThan(0.6)
})

/** The farthest corners of a mark, with the round ends of lines. */
const reach = (mark: ArtPrimitive, distance: (x: number, y: number) => number): number => {
  if (mark.kind === 'circle') return distance(mark.x, mark.y) + mark.d / 2
  if (mark.kind === 'rect') {
    const { x, y, w, h } = mark
    // The farthest point of a rectangle from a given place is one of its corners, so four
    // distances are enough.
    return Math.max(distance(x, y), distance(x + w, y), distance(x, y + h), distance(x + w, y + h))
  }
  return Math.max(distance(mark.x1, mark.y1), distance(mark.x2, mark.y2)) + mark.w / 2
}

test.each(['realistic', 'poster', 'retro'] as const)(
  'in the style "%s" a round crop leaves nothing outside',
  (style) => {
    const art = marks(black, { style, crop: 'circle' })
    const farthest = Math.max(...art.map((mark) => reach(mark, (x, y) => Math.hypot(x - 40, y - 25))))
    expect(farthest).toBeLessThanOrEqual(23 + 1e-6)
    // Without this lower bound, a crop that cut away far too much would pass as well.
    expect(farthest).toBeGreaterThan(22.9)
  },
)

test('a rounded crop cuts its corners, and a round board what reaches over its edge', () => {
  const placement = { centerXmm: 25, centerYmm: 25, widthMm: 50, heightMm: 50, rotationDeg: 0 }
  const round = { widthMm: 50, heightMm: 50, marginMm: 0, placement, style: 'retro' } as const
  // The board's outline is still the rectangle here, so only the crop can move the start of the
  // first line inwards.
  const [first] = marks(black, { ...round, crop: 'rounded' }) as ArtLine[]
  expect(first!.x1).toBeGreaterThan(3)
  // No crop is given this time, which leaves the shortening to the clipping at the round edge.
  const art = marks(black, { ...round, outline: 'circle' })
  expect(Math.max(...art.map((mark) => reach(mark, (x, y) => Math.hypot(x - 25, y - 25))))).toBeLessThanOrEqual(25)
})
