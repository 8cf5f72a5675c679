/*
 * Checks what resolveArtOptions fills in, corrects or refuses, each case laying a few fields over
 * the same plain board. The first table compares only the fields it names; the second expects an
 * exact message, as users get to read it.
 */
import { expect, test } from 'vitest'
import { resolveArtOptions, type RawArtOptions, type ResolvedArtOptions } from './options.ts'

const board: RawArtOptions = { widthMm: 80, heightMm: 50, color: 'green', outline: 'rectangle' }
/**
 * Margins leave 6 mm, and 6 / 90 = 0.067 mm is below the smallest feature, so the pitch rises to
 * 0.2 mm, or to 0.2 / 0.55 in colours.
 */
const small = { widthMm: 10, heightMm: 10 }
const duotone = { mode: 'duotone', amount: 1, shadow: '#30204f', highlight: '#ffe4b5' }
const placement = { centerXmm: 1, centerYmm: 2, widthMm: 3, heightMm: 4, rotationDeg: -90 }

// A multicolor board turns white, yet its ink is still looked up by the colour that was asked for:
// green gives '#f4efd8', where white would give '#1a1a1a'. Numbers out of range are moved to the
// nearest limit, whereas a threshold that is no number falls back to 0.5.
test.each<[string, object, Partial<ResolvedArtOptions>]>([
  [
    'nothing more than the board',
    {},
    {
      minFeatureMm: 0.2,
      marginMm: 2,
      pitchMm: 46 / 90,
      layers: ['silk'],
      inkColor: '#f4efd8',
      threshold: 0.5,
      fillCopper: true,
    },
  ],
  ['a finer feature than can be printed', { minFeatureMm: 0.1, marginMm: -1 }, { minFeatureMm: 0.15, marginMm: 0 }],
  ['a small board', small, { pitchMm: 0.2 }],
  ['a small board in colours', { ...small, colorMode: 'multicolor' }, { pitchMm: 0.2 / 0.55 }],
  ['a pitch below the smallest feature', { pitchMm: 0.1 }, { pitchMm: 0.2 }],
  ['a pitch of its own', { pitchMm: 1 }, { pitchMm: 1 }],
  ['colours on a green board', { colorMode: 'multicolor', layers: [] }, { color: 'white', inkColor: '#f4efd8' }],
  ['part of a colour effect', { recolor: { mode: 'duotone' } }, { recolor: duotone } as object],
  ['an ink in capitals', { inkColor: '#ABCDEF' }, { inkColor: '#abcdef' }],
  ['values of other kinds', { threshold: 'x', invert: 'yes', fillCopper: 0 }, { threshold: 0.5, invert: false }],
  ['a threshold beyond its end', { threshold: 1.7 }, { threshold: 1 }],
  ['a placement turned backwards', { placement }, { placement: { ...placement, rotationDeg: 270 } }],
])('completes %s', (_case, given, resolved) =>
  expect(resolveArtOptions({ ...board, ...given } as RawArtOptions)).toMatchObject(resolved),
)

const HEX = 'Use a six-digit hex color, such as #1D3F7A.'
const ONLY_SILK = 'Multicolor artwork supports printed silkscreen only, not copper or mask openings.'
// A height of 4.2 mm less 4 mm of margins leaves just the smallest feature, which is not enough.
// The name 'constructor' would be found by a plain property lookup, so it shows that the list of
// colours decides. With both centre and width wrong, the centre is reported.
test.each<[string, object, string]>([
  ['no width', { widthMm: 0 }, 'widthMm must be a positive number'],
  ['a height in words', { heightMm: '80' }, 'heightMm must be a positive number'],
  ['a board as narrow as its margins', { heightMm: 4.2 }, 'board is too small for the margin and minimum feature size'],
  ['an unknown way of colouring', { colorMode: 'sepia' }, 'Unknown artwork color mode'],
  ['copper in colours', { colorMode: 'multicolor', layers: ['silk', 'copper'] }, ONLY_SILK],
  ['an unknown colour effect', { recolor: { mode: 'sepia' } }, 'Unknown artwork color effect.'],
  ['too strong an effect', { recolor: { amount: 1.5 } }, 'Color effect strength must be between 0 and 1.'],
  ['a short colour', { printedBackground: '#abc' }, HEX],
  ['a board colour that nobody makes', { color: 'constructor' }, 'Unknown board color'],
  [
    'a placement without a centre or a width',
    { placement: { ...placement, centerXmm: undefined, widthMm: 0 } },
    'placement.centerXmm must be finite',
  ],
  [
    'a placement without a width',
    { placement: { ...placement, widthMm: 0 } },
    'artwork width and height must be positive',
  ],
])('refuses %s', (_case, given, message) =>
  expect(() => resolveArtOptions({ ...board, ...given } as RawArtOptions)).toThrow(new Error(message)),
)
