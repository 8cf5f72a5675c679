/*
 * Holds the canvas painting against the SVG drawing of the same conversion, value by value, since
 * both have to show the same board. It also checks the overlay and talks to a real preview worker.
 * Images, canvases and workers are the platform's own, so the tests need a browser.
 */
import { expect, test } from 'vitest'
import { convertImage } from '@orvenix/model/artwork/convert'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import { paintOverlay, paintPreview } from './preview-picture.ts'
import { previewSvg } from '@orvenix/model/artwork/preview-svg'
import type { ArtPreviewRequest, ArtPreviewResult } from './preview.ts'

const board: RawArtOptions = { widthMm: 40, heightMm: 30, color: 'green', outline: 'rectangle', marginMm: 1 }
/**
 * With a surround of 4 mm the board of 40 x 30 mm takes 48 x 38 mm, so a millimetre is 20 pixels
 * both ways.
 */
const SIZE = { width: 960, height: 760 }
const image = (() => {
  const [width, height] = [64, 48]
  // Waves between 0 and 254, so the values fit a byte without wrapping.
  const shade = (index: number) => 127 + 127 * Math.sin((index % width) / 9) * Math.cos(Math.floor(index / width) / 7)
  const pixels = Uint8Array.from({ length: width * height }, (_, index) => shade(index))
  // Red is the grey value, green a half and blue a quarter of it: 200 gives 200, 100, 50. Alpha is
  // full.
  const rgba = Uint8Array.from({ length: width * height * 4 }, (_, at) =>
    at % 4 === 3 ? 255 : pixels[at >> 2]! >> (at % 4),
  )
  return { width, height, pixels, rgba }
})()

test.each<[string, Partial<RawArtOptions>, boolean?]>([
  ['dots on a round board', { style: 'realistic', outline: 'circle', widthMm: 30, crop: 'circle' }],
  ['lines on a rounded board', { style: 'retro', outline: 'rounded' }],
  ['copper areas without a ground around the board', { style: 'poster', layers: ['copper', 'silk'] }, true],
  ['openings in the solder mask', { style: 'poster', layers: ['mask'] }],
  ['colours', { colorMode: 'multicolor', printedBackground: '#123456' }],
])('a painted preview shows what the drawing shows: %s', async (_case, given, boardOnly = false) => {
  const conversion = convertImage(image, { ...board, ...given })
  const drawing = Object.assign(new Image(), {
    src: URL.createObjectURL(
      new Blob([previewSvg(conversion.options, conversion.clipped, false, boardOnly)], { type: 'image/svg+xml' }),
    ),
  })
  // The drawing has to be decoded before `drawImage` can paint it.
  await drawing.decode()
  const context = new OffscreenCanvas(SIZE.width, SIZE.height).getContext('2d')!
  context.drawImage(drawing, 0, 0, SIZE.width, SIZE.height)
  const [drawn, painted] = [context.canvas, paintPreview(conversion, SIZE, boardOnly)].map(pixelsOf)
  const differences = drawn!.map((value, at) => Math.abs(value - painted![at]!))
  // Edges may be smoothed differently, so a few values may be far off: less than 0.2% of the 960 x
  // 760 x 4 = 2,918,400 by more than 64. The average below catches a faint difference spread over
  // the whole picture.
  const different = differences.filter((difference) => difference > 64).length / differences.length
  expect(different).toBeLessThan(0.002)
  expect(differences.reduce((sum, difference) => sum + difference, 0) / differences.length).toBeLessThan(1)
})

test('the overlay has nothing but the marks, all in one colour', () => {
  const conversion = convertImage(image, { ...board, colorMode: 'multicolor' })
  const pixels = pixelsOf(paintOverlay(conversion, { width: 800, height: 600 }))
  const colors = new Set<string>()
  for (let at = 0; at < pixels.length; at += 4) {
    // Partly covered pixels at the rim of a mark are skipped, as their values may be inexact. What
    // is left is empty or fully painted.
    if ([0, 255].includes(pixels[at + 3]!)) colors.add(pixels.slice(at, at + 4).join(' '))
  }
  expect([...colors]).toEqual(['0 0 0 0', '244 189 79 255'])
})

test('the worker keeps the image, and answers each request with a picture or with what is wrong', async () => {
  const worker = new Worker(new URL('./preview-worker.ts', import.meta.url), { type: 'module' })
  // Takes the next message as the answer, so requests must be asked one after the other.
  const ask = (request: ArtPreviewRequest) =>
    new Promise<ArtPreviewResult>((resolve) => {
      worker.addEventListener('message', ({ data }) => resolve(data), { once: true })
      worker.postMessage(request)
    })
  try {
    expect(await ask({ kind: 'render', id: 1, options: board, pixels: 400 })).toEqual({
      id: 1,
      error: 'Upload an image to preview.',
    })
    // Nothing is awaited here: messages arrive in order, so the next request already finds this
    // image, which lacks its colors.
    worker.postMessage({ kind: 'image', image: { ...image, rgba: undefined } })
    expect(await ask({ kind: 'render', id: 2, options: { ...board, colorMode: 'multicolor' }, pixels: 400 })).toEqual({
      id: 2,
      error: 'Reimport the source image to use Multicolor.',
    })
    const drawn = await ask({ kind: 'render', id: 3, options: board, pixels: 400, overlay: true })
    expect(drawn).toMatchObject({ id: 3, picture: expect.any(ImageBitmap), overlay: expect.any(Blob) })
  } finally {
    worker.terminate()
  }
})

/**
 * A canvas hands out the same 2D context again, so this reads what was painted.
 */
function pixelsOf(canvas: OffscreenCanvas): Uint8ClampedArray {
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data
}
