/*
 * Checks the limits on a cloud key and its optional address.
 */
import { expect, test } from 'vitest'
import { SpeechCloudKeyInput } from './speech.ts'

// The first address has 202 characters and passes because trimming comes before the limit of 200.
test.each<[string, object, boolean]>([
  ['spaces around a long address', { apiKey: 'k', baseUrl: ` ${'a'.repeat(200)} ` }, true],
  ['an address that is too long', { apiKey: 'k', baseUrl: 'a'.repeat(201) }, false],
  ['no address', { apiKey: 'k', baseUrl: null }, true],
  ['no key', { apiKey: '' }, false],
  ['a key that is too long', { apiKey: 'k'.repeat(257) }, false],
])('a cloud key with %s', (_case, input, valid) => expect(SpeechCloudKeyInput.safeParse(input).success).toBe(valid))
