/*
 * Checks the sentence, the placement and the board size that `savedBoardStatus` gives. Each case
 * changes a few facts of a board that passes all its checks, so what differs in the result comes
 * from that change.
 */
import { expect, test } from 'vitest'
import { type SavedBoardFacts, savedBoardStatus } from './saved-board-status.ts'

/**
 * 180 − 100 and 130 − 80 make 80 × 50 mm, the size of the artwork below.
 */
const bounds = { minX: 100, minY: 80, maxX: 180, maxY: 130 }
const board: SavedBoardFacts = {
  enabled: true,
  checking: false,
  failed: false,
  receipt: 'matches-source',
  nativeCoordinates: true,
  bounds,
  silkOnly: true,
  widthMm: 80,
  heightMm: 50,
  marks: 1200,
}

test.each<[string, Partial<SavedBoardFacts>, string]>([
  ['the board is drawn as it is', {}, 'Proposed silkscreen · 1200 marks · Not applied'],
  ['nothing of it is left', { marks: 0 }, 'No visible marks at this size · Try Line hatch or Solid silhouette'],
])('the artwork lies on the board when %s', (_case, change, text) => {
  expect(savedBoardStatus({ ...board, ...change })).toEqual({ text, isPlaced: true, fit: null })
})

/**
 * 0.0004 mm short of 80: far beyond the tolerance of 0.000001 mm, yet 80 when rounded to three
 * decimals. The text therefore names two equal sizes, while `fit` keeps 79.9996.
 */
const narrow = { ...bounds, maxX: 179.9996 }
// Several cases break two rules at once to hold the order of the checks: an unknown board comes
// before a running check, that before a changed source, and a failure before missing bounds.
test.each<[string, Partial<SavedBoardFacts>, string, object?]>([
  ['unknown boards', { enabled: false, checking: true }, 'Board source scope unverified · artwork overlay hidden'],
  ['a check that runs', { checking: true, receipt: 'source-changed' }, 'Checking saved PCB…'],
  ['a newer board', { receipt: 'source-changed' }, 'PCB changed since preview · artwork overlay hidden'],
  [
    'a drawing changed by others',
    { receipt: 'artifact-changed' },
    'PCB preview changed outside export · artwork overlay hidden',
  ],
  ['units of its own', { nativeCoordinates: false }, 'PCB preview unverified · artwork overlay hidden'],
  ['an outline that failed', { failed: true, bounds: null }, 'PCB preview unverified · artwork overlay hidden'],
  ['a round board', { bounds: null }, 'Saved PCB · Artwork placement unavailable for this boundary'],
  ['copper', { silkOnly: false }, 'Saved PCB · Circuit preview supports silkscreen artwork'],
  [
    'another size',
    { bounds: narrow },
    'Artwork canvas 80 × 50 mm · PCB 80 × 50 mm',
    { widthMm: 79.9996, heightMm: 50 },
  ],
])('the artwork is hidden for %s', (_case, change, text, fit = null as unknown as object) => {
  // Rows without a fourth value expect no `fit`.
  expect(savedBoardStatus({ ...board, ...change })).toEqual({ text, isPlaced: false, fit })
})
