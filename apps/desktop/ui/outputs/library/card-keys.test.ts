/*
 * Checks where keys lead in a grid whose last row is not full: ArrowDown from 2 finds nothing at
 * left 200, so it lands on 4 at left 100.
 */
import { expect, test } from 'vitest'
import { cardDestination } from './card-keys.ts'

// Three cards a row, two in the last one.
const places = [0, 1, 2, 3, 4].map((index) => ({ left: (index % 3) * 100, top: Math.floor(index / 3) * 80 }))

test.each([
  [0, 'ArrowRight', 1],
  [0, 'ArrowLeft', undefined],
  [1, 'ArrowDown', 4],
  [2, 'ArrowDown', 4],
  [3, 'ArrowUp', 0],
  [4, 'ArrowDown', undefined],
  [1, 'End', 4],
  [1, 'a', undefined],
])('from card %i %s leads to %s', (from, key, to) => expect(cardDestination(places, from, key)).toBe(to))
