/*
 * Checks the limit on unfolding a saved file, with zeros that pack to far less than a thirtieth.
 */
import { gzipSync } from 'node:zlib'
import { sha256 } from '@orvenix/common/node/sha256'
import { expect, test } from 'vitest'
import { savedFile } from './saved-points.ts'

test('a saved file may not unfold to what no board holds', async () => {
  const read = (size: number) => {
    const data = Buffer.alloc(size)
    const point = { id: '1', label: 'First', savedAt: '2026-01-01T00:00:00.000Z', files: { a: sha256(data) } }
    return savedFile({ read: () => Promise.resolve(gzipSync(data, { level: 1 })) } as never, point, 'a')
  }
  expect((await read(1_000_000)).length).toBe(1_000_000)
  // The hash matches, so only the size is refused: 70,000,000 is over the 67,108,864 bytes allowed
  // here.
  await expect(read(70_000_000)).rejects.toThrow('The saved point "First" is damaged')
})
