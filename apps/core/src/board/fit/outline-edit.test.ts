/*
 * Replaces the edge of a sample board and reads the result back, once with its old edge whole and
 * once with a gap in it.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { readBoard } from '../pcb/scene.ts'
import { withOutlineEdit } from './outline-edit.ts'

const lamp = readFileSync(new URL('../fixtures/lamp.kicad_pcb', import.meta.url), 'utf8')
const corners = [
  [95, 45],
  [145, 45],
  [145, 75],
  [95, 75],
].map(([x = 0, y = 0]) => ({ x, y }))

test.each([
  ['closed', lamp],
  ['open', lamp.replace('(start 100 50) (end 130 50)', '(start 100 50) (end 120 50)')],
])('a new edge takes the place of one that is %s, and leaves the cut-out', async (_case, board) => {
  const { outline, box } = readBoard((await withOutlineEdit(board, { outline: corners }, undefined)).text)
  // The second loop is the cut-out that stayed. A leftover line of the old edge would count as
  // open.
  expect({ loops: outline.loops.length, open: outline.open, box }).toEqual({
    loops: 2,
    open: 0,
    box: { minX: 95, minY: 45, maxX: 145, maxY: 75 },
  })
})
