/*
 * Compares the joined text over three calls, which share the blocks remembered from the call
 * before.
 */
import { expect, test } from 'vitest'
import { fileOfPieces } from './file-of-pieces.ts'

test('of a long text, what has changed since the last file is in the next one', async () => {
  const pieces = Array.from({ length: 120 }, (_, index) => `${index} `)
  // With blocks of 50, piece 70 changes the second only; 101 pieces leave one in the third.
  for (const changed of [pieces, pieces.with(70, 'moved '), pieces.slice(0, 101)]) {
    expect(await fileOfPieces(changed).text()).toBe(changed.join(''))
  }
})
