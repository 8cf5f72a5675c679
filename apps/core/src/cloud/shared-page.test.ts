/*
 * Reads one picture twice at once and once more later: `read` makes a new Buffer per call, so
 * identical results prove sharing.
 */
import { expect, test } from 'vitest'
import { readPicture } from './shared-page.ts'

test('a model is in memory once, however many load it at the same time', async () => {
  const files = { read: async () => Buffer.from('glTF') }
  const read = () => readPicture(files, 'garden', 'digest')
  const [first, second] = await Promise.all([read(), read()])
  expect([second, await read()].every((model) => model === first)).toBe(true)
})
