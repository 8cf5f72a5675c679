import { expect, test } from 'vitest'
import { issues } from '../tests/issues.ts'
import { SavedBoardArtwork } from './board-artwork.ts'

const sha256 = 'a1'.repeat(32)
const path = `artwork/sources/${sha256}.png`
const source = { path, name: 'Logo.PNG', sha256, bytes: 12_582_912 }
const placement = { centerXmm: 0, centerYmm: 0, widthMm: 800, heightMm: 1, rotationDeg: -720 }
const settings = {
  style: 'retro',
  color: 'green',
  printedBackground: null,
  inkColor: '#aBcDeF',
  crop: 'none',
  outline: 'circle',
  widthMm: 400,
  heightMm: 30,
  invert: false,
  threshold: 0.5,
  layers: ['silk', 'silk'],
  placement,
  lockProportions: true,
}
const artwork = {
  contract: 'tallvine.board-artwork.v1',
  owner: { projectId: 'lamp', board: 'root' },
  source,
  settings,
  view: { zoom: 0.5, placing: false },
  savedAt: '2026-05-04T12:30:00Z',
}

test('a saved artwork comes back as it was', () => expect(SavedBoardArtwork.parse(artwork)).toEqual(artwork))

test('the source image is named by its own hash', () => {
  expect(issues(SavedBoardArtwork, { ...artwork, source: { ...source, sha256: 'b2'.repeat(32) } })).toEqual([
    ': Artwork source path must identify its bytes.',
  ])
})

test.each<[string, object]>([
  ['an image of another type', { source: { ...source, path: `artwork/sources/${sha256}.PNG` } }],
  ['an image above 12 MiB', { source: { ...source, bytes: 12_582_913 } }],
  ['a board above 400 mm', { settings: { ...settings, widthMm: 400.5 } }],
  ['no layer', { settings: { ...settings, layers: [] } }],
  ['a short colour', { settings: { ...settings, inkColor: '#abc' } }],
  ['no word about the placement', { settings: { ...settings, placement: undefined } }],
  ['a placement above 800 mm', { settings: { ...settings, placement: { ...placement, widthMm: 801 } } }],
  ['a member board', { owner: { projectId: 'lamp', board: 'left' } }],
])('%s is refused', (_case, change) => {
  expect(SavedBoardArtwork.safeParse({ ...artwork, ...change }).success).toBe(false)
})
