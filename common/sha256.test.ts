/*
 * Checks that both ways to a digest give the same results.
 */
import { expect, test, vi } from 'vitest'
import { sha256 } from './sha256.ts'

test.each(['with the digest of the platform', 'without it'])('%s', async (platform) => {
  // An empty object has no `subtle`, which sends sha256 to the digest in script.
  if (platform === 'without it') vi.stubGlobal('crypto', {})
  expect(await sha256('Ω')).toBe(await sha256(new Uint8Array([0xce, 0xa9])))
  expect(await sha256('abc')).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad')
})
