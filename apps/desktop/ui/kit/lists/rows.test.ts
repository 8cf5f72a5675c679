/*
 * Checks the key logic of lists without a browser: steps in a flat array of tree rows, and the
 * search by letters with a clock of its own.
 */
import { expect, test } from 'vitest'
import { LetterSearch, type Row, stepFor } from './rows.ts'

const TREE: Row[] = [
  { key: 'docs', text: 'docs', level: 1, isOpen: true },
  { key: 'wiring', text: 'wiring.png', level: 2 },
  { key: 'exports', text: 'exports', level: 1, isOpen: false },
  { key: 'board', text: 'board.kicad_pcb', level: 1 },
]

// With a page of 10, PageDown from row 1 aims at 11 and stops at 3. `fold: false` means unfold.
test.each([
  ['ArrowDown', 3, { to: 3 }],
  ['ArrowUp', 0, { to: 0 }],
  ['PageDown', 1, { to: 3 }],
  ['End', 0, { to: 3 }],
  ['ArrowRight', 0, { to: 1 }],
  ['ArrowRight', 1, undefined],
  ['ArrowRight', 2, { fold: false }],
  ['ArrowLeft', 0, { fold: true }],
  ['ArrowLeft', 1, { to: 0 }],
  ['ArrowLeft', 3, undefined],
])('%s on row %i of a tree', (key, from, step) => expect(stepFor(TREE, from, key, 10)).toEqual(step))

test('letters find a row, the same one again the next that begins with it', () => {
  const rows = ['C1', 'R1', 'R2', 'Crystal', 'CC'].map((text) => ({ key: text, text }))
  const letters = new LetterSearch()
  let time = 0
  const typing = (from: number, typed: string) => {
    // Longer than the 800 ms pause, so each call begins a new word; its letters are 100 ms apart.
    time += 5000
    return typed.split('').reduce((row, letter) => letters.find(rows, row, letter, (time += 100)) ?? row, from)
  }
  expect(rows[typing(0, 'cr')]?.text).toBe('Crystal')
  expect(rows[typing(0, 'cc')]?.text).toBe('CC')
  // No text begins with `rr`, so the repeated letter moves on from R1 to R2.
  expect(rows[typing(0, 'rr')]?.text).toBe('R2')
  expect(rows[typing(2, 'r')]?.text).toBe('R1')
  expect(rows[typing(2, 'x')]?.text).toBe('R2')
})
