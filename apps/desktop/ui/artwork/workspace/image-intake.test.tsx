/*
 * Runs `decodeImage` on pictures drawn here and on files it must refuse, from the sniffed type to
 * the worker's reply. It needs a browser's canvas and workers.
 */
import { expect, test } from 'vitest'
import { decodeImage } from './image-intake.ts'

function picture(width: number, height: number, type = 'image/png'): Promise<Blob> {
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.fillStyle = '#f00'
  // The right half stays transparent, which must come out as white.
  context.fillRect(0, 0, width / 2, height)
  return context.canvas.convertToBlob({ type, quality: 1 })
}

/** Of one pixel, in a frame of 12,000 by 9,000. */
function hugeGif(): Uint8Array<ArrayBuffer> {
  const bytes = Uint8Array.from(atob('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='), (one) =>
    one.charCodeAt(0),
  )
  const view = new DataView(bytes.buffer)
  // A GIF keeps its width and height here, low byte first: 12,000 × 9,000 is 108 million pixels,
  // over the limit of 100 million.
  view.setUint16(6, 12_000, true)
  view.setUint16(8, 9_000, true)
  return bytes
}

test('a picture becomes gray as on white paper, and keeps its colours', async () => {
  expect((await decodeImage(await picture(2, 1))).image).toEqual({
    width: 2,
    height: 1,
    pixels: Uint8Array.of(76, 255),
    rgba: Uint8Array.of(255, 0, 0, 255, 0, 0, 0, 0),
  })
})

test('a large picture is reduced to what a board can show', async () => {
  const { image, shown } = await decodeImage(await picture(4000, 3000, 'image/jpeg'))
  // 2000 × 1500 makes 3,000,000 gray bytes, and four times that in `rgba`.
  const { width, height, pixels, rgba } = image
  expect([width, height, pixels.length, rgba!.length]).toEqual([2000, 1500, 3_000_000, 12_000_000])
  expect((await createImageBitmap(shown)).width).toBe(2000)
})

// The last file is one byte over the limit, and is refused before its content is read.
test.each([
  ['a text', 'not a picture', /^only PNG is supported/],
  ['more pixels than fit into the memory', hugeGif(), /^This image has more than 100 million pixels/],
  ['a file of more than 12 MB', new Uint8Array(12 * 1024 * 1024 + 1), /^image is larger than 12 MB$/],
])('refuses %s', (_case, content, message) => expect(decodeImage(new Blob([content]))).rejects.toThrow(message))
