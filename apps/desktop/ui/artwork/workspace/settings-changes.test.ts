/*
 * Runs single changes of the artwork settings against a plain store and compares the fields that
 * each should touch. Every row gives a name, what differs from `INITIAL_STATE`, the change and the
 * expected fields.
 */
import { expect, test } from 'vitest'
import { createStore } from 'zustand/vanilla'
import { type ArtworkState, INITIAL_STATE, resolvedPlacement } from './artwork-state.ts'
import { settingsChanges } from './settings-changes.ts'

/**
 * Twice as wide as high, 40 × 20 = 800 pixels, so a placement that keeps the proportions is 2:1 as
 * well: 40 × 20, 20 × 10 or 46 × 23 mm.
 */
const gray = { width: 40, height: 20, pixels: new Uint8Array(800) }
/**
 * Turned by 90 degrees, so the width of the image runs along the height of the board. Fitting
 * keeps the turn and gives 46 × 23 mm; a circular crop sets it back to 0 and gives 46 × 46.
 */
const placement = { centerXmm: 40, centerYmm: 25, widthMm: 40, heightMm: 20, rotationDeg: 90 }

test.each<
  [string, Partial<ArtworkState>, (changes: ReturnType<typeof settingsChanges>) => void, Partial<ArtworkState>]
>([
  ['the last layer stays', {}, (change) => change.toggleLayer('silk'), { layers: ['silk'] }],
  ['another layer is added', {}, (change) => change.toggleLayer('copper'), { layers: ['silk', 'copper'] }],
  [
    'coloured artwork is printed in dots',
    { layers: ['mask', 'copper'], style: 'poster' },
    (change) => change.chooseColorMode('multicolor'),
    { colorMode: 'multicolor', layers: ['silk'], style: 'realistic' },
  ],
  ['the usual ink goes with the mask', {}, (change) => change.chooseColor('white'), { inkColor: '#1a1a1a' }],
  [
    'an ink of the user’s own stays',
    { inkColor: '#ff0000' },
    (change) => change.chooseColor('white'),
    { color: 'white', inkColor: '#ff0000' },
  ],
  [
    'a round board is as wide as it is high',
    {},
    (change) => change.chooseOutline('circle'),
    { widthMm: 50, heightMm: 50, placement: null },
  ],
  [
    'the image shrinks with its board',
    { gray, placement: { ...placement, rotationDeg: 0 } },
    (change) => change.resizeBoard(40, 50),
    { placement: { centerXmm: 20, centerYmm: 25, widthMm: 20, heightMm: 10, rotationDeg: 0 } },
  ],
  [
    'fitting keeps how the image is turned, …',
    { gray, placement },
    (change) => change.fitToBoard(),
    { placement: { ...placement, widthMm: expect.closeTo(46), heightMm: expect.closeTo(23) } },
  ],
  [
    '… another crop doesn’t',
    { gray, placement, lockProportions: false },
    (change) => change.chooseCrop('circle'),
    { placement: { ...placement, widthMm: 46, heightMm: 46, rotationDeg: 0 }, lockProportions: true },
  ],
  [
    'the artwork takes on the saved board',
    { outline: 'circle' },
    (change) => change.fitToPcb(30, 20),
    { widthMm: 30, heightMm: 20, outline: 'rectangle', placement: null },
  ],
  ['the preview grows only so far', { zoom: 2.9 }, (change) => change.zoomIn(), { zoom: 3 }],
])('%s', (_case, given, change, expected) => {
  const start = { ...INITIAL_STATE, ...given }
  // The store doesn't derive `resolvedPlacement` by itself, so it is worked out here from the
  // row's own start, and the change finds a placement that matches it.
  const view = createStore<ArtworkState>(() => ({ ...start, resolvedPlacement: resolvedPlacement(start) }))
  change(settingsChanges({ view, set: (next) => view.setState(next) }))
  // Only the fields named in the row are compared; a side effect on another field goes unnoticed
  // unless the row lists it.
  expect(view.getState()).toMatchObject(expected)
})
