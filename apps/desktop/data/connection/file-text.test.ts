/*
 * Checks that `fileText` gets the same text out of four encodings, and that a byte order mark is
 * not part of it.
 */
import { expect, test } from 'vitest'
import { fileText } from './file-text.ts'

test.each([
  ['UTF-8', Buffer.from('10 µF, größer')],
  ['UTF-8 with its mark', Buffer.from('\uFEFF10 µF, größer')],
  ['UTF-16', Buffer.from('\uFEFF10 µF, größer', 'utf16le')],
  ['the letters of Windows', Buffer.from('10 µF, größer', 'latin1')],
])('reads %s', (_name, bytes) => {
  // Copies the bytes into a buffer of their own: a small `Buffer` may lie in a shared pool, and
  // its `buffer` would then be the whole pool.
  expect(fileText(new Uint8Array(bytes).buffer)).toBe('10 µF, größer')
})
