import { expect, test } from 'vitest'
import { decodeGray } from './image-intake.ts'

function picture(width: number, height: number, type = 'image/png'): Promise<Blob> {
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.fillStyle = '#f00'
  context.fillRect(0, 0, width / 2, height)
  return context.canvas.convertToBlob({ type, quality: 1 })
}

test('a picture becomes gray as on white paper, and keeps its colours', async () => {
  expect(await decodeGray(await picture(2, 1))).toEqual({
    width: 2,
    height: 1,
    pixels: Uint8Array.of(76, 255),
    rgba: Uint8Array.of(255, 0, 0, 255, 0, 0, 0, 0),
  })
})

test('a large picture is reduced to what a board can show', async () => {
  const { width, height, pixels, rgba } = await decodeGray(await picture(4000, 3000, 'image/jpeg'))
  expect([width, height, pixels.length, rgba!.length]).toEqual([2000, 1500, 3_000_000, 12_000_000])
})

test.each([
  ['a text', 'not a picture', /^only PNG is supported/],
  ['a file of more than 12 MB', new Uint8Array(12 * 1024 * 1024 + 1), /^image is larger than 12 MB$/],
])('refuses %s', (_case, content, message) => expect(decodeGray(new Blob([content]))).rejects.toThrow(message))
