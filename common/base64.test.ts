import { expect, test } from 'vitest'
import { base64ToBytes, bytesToBase64 } from './base64.ts'

test('bytes survive the way through Base64, also more than one slice of them', () => {
  const bytes = Uint8Array.from({ length: 20_000 }, (_, i) => (i * 7) % 256)
  const base64 = bytesToBase64(bytes)
  expect(base64).toBe(Buffer.from(bytes).toString('base64'))
  expect(base64ToBytes(base64)).toEqual(bytes)
})
