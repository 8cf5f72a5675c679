/*
 * Shows where the orders part: whether digits count as whole numbers, and whether letter case
 * makes a difference.
 */
import { expect, test } from 'vitest'
import { compareNames, compareReferences, compareTexts } from './collate.ts'

test('the orders differ in digits and in letter case', () => {
  expect(['R10', 'r2', 'R1'].toSorted(compareReferences)).toEqual(['R1', 'r2', 'R10'])
  expect(compareReferences('c1', 'C1')).toBe(0)
  expect(compareNames('c1', 'C1')).not.toBe(0)
  expect(['v2', 'v10'].toSorted(compareTexts)).toEqual(['v10', 'v2'])
})
