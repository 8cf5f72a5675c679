/*
 * Checks that files in a streamed JSON record end up under the right names.
 */
import { expect, test } from 'vitest'
import { jsonWithFiles } from './json-with-files.ts'

test('each file comes where the record names it, also one that was asked for later', async () => {
  const answer = jsonWithFiles((textOf) => {
    // Asked for first but placed second. 400,000 bytes also take three pieces of 196,608.
    const model = textOf(Buffer.alloc(400_000, 'glTF'))
    return { preview: textOf(Buffer.from('PNG')), model }
  })
  const { preview, model } = (await answer.json()) as Record<string, string>
  expect(Buffer.from(preview ?? '', 'base64').toString()).toBe('PNG')
  expect(model).toBe(Buffer.alloc(400_000, 'glTF').toString('base64'))
})
