/*
 * Pins down how outline, cutouts and parts follow a new board size, which findings come back, and
 * what is refused. The session is edited in place, so each test reads the outcome from the one it
 * passed in.
 */
import { expect, test } from 'vitest'
import { arranged, outlines, part, places } from '../../../../../../tests/arranged-board.ts'
import { resizeBoard } from './resize.ts'

test('the outline is stretched, a cutout keeps its size, and parts move along', () => {
  const parts = [
    part('A', 40, 20),
    part('B', 10, 20, { locked: true }),
    part('C', 47, 10, { anchor: { edge: 'right', offset: -3 } }),
  ]
  const session = arranged(parts, { contours: outlines([0, 0, 50, 40], [30, 30, 34, 34]), outlineInferred: false })
  // The width halves, so A goes from 40 to 20, and the cutout's middle from 32 to 16. C keeps its
  // 3 mm to the right edge: 25 - 3 = 22.
  expect(resizeBoard(session, 25, 40)).toEqual([])
  expect(session).toMatchObject({ board: { x: 0, y: 0, w: 25, h: 40 }, resized: true, contourRoles: ['outer', 'hole'] })
  expect(session.contours).toEqual(outlines([0, 0, 25, 40], [14, 30, 18, 34]))
  expect(places(session)).toEqual({ A: [20, 20], B: [10, 20], C: [22, 10] })
})

test('without adjustment parts stay, and what they lose is found', () => {
  const session = arranged([part('C', 47, 10, { anchor: { edge: 'right', offset: -3 } })])
  // To keep its anchor, C would have to stand at 60 - 3 = 57.
  expect(resizeBoard(session, 60, 40, false)).toMatchObject([{ kind: 'anchor', ids: ['C'] }])
  expect(places(session)).toEqual({ C: [47, 10] })
})

test('cutouts that no longer fit, or run into each other, are found', () => {
  const cutouts = outlines([0, 0, 50, 40], [10, 10, 14, 14], [16, 11, 20, 15], [30, 10, 32, 36])
  const session = arranged([part('A', 2, 2)], { contours: cutouts, outlineInferred: false })
  const text = 'A cutout no longer fits inside the outer board contour.'
  // The first two cutouts end up at 4 to 8 and 7 to 11 across, so they overlap, and each is
  // reported.
  expect(resizeBoard(session, 25, 40, false).map((finding) => finding.text)).toEqual([text, text])
  // Goes on from the board of 25 × 40; the third cutout, 26 high, can't fit into 20.
  expect(resizeBoard(session, 25, 20, false).map((finding) => finding.text)).toEqual([text, text, text])
})

test.each([
  [4.9, 40, {}, 'Board dimensions must be between 5 and 2000 mm.'],
  [50, Number.NaN, {}, 'Board dimensions must be between 5 and 2000 mm.'],
  [50, 40, { outlineInferred: false }, 'Close the board outline before resizing.'],
])('%d × %d mm is refused before anything changes', (w, h, more, message) => {
  const session = arranged([part('A', 10, 10)], more)
  const before = structuredClone(session)
  expect(() => resizeBoard(session, w, h)).toThrow(message)
  expect(session).toEqual(before)
})
