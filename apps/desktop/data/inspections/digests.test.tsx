/*
 * Checks that files and texts get the digest of their UTF-8 bytes, and that asking again returns
 * the very same promise.
 */
import { sha256 } from '@orvenix/common/sha256'
import { expect, test } from 'vitest'
import { sha256Blob, sha256Text } from './digests.ts'

// Ten "Ω" make 20 bytes, digested in the page; 3,000,000 make 6,000,000, more than WORKER_SIZE, so
// the worker digests them.
test.each([10, 3_000_000])('a file and a text of %i characters have the digest of their bytes', async (length) => {
  const text = 'Ω'.repeat(length)
  const digest = await sha256(text)
  expect(await Promise.all([sha256Blob(new Blob([text])), sha256Text(text)])).toEqual([digest, digest])
})

test('whoever asks for the same file or text shares its digest', () => {
  const file = new Blob(['copper'])
  expect(sha256Blob(file)).toBe(sha256Blob(file))
  expect(sha256Text('copper')).toBe(sha256Text('copper'))
})
