/*
 * Builds whole packages from an image of one red pixel and checks the file list, the figures and
 * the README sentences that depend on the options. It also pins down the size and the name of the
 * downloaded picture. `open` decodes the files so that tests can search them as text.
 */
import { expect, test } from 'vitest'
import type { RawArtOptions } from '@orvenix/model/artwork/options'
import { artImageName, artImageSize } from './art-png.ts'
import { buildBoardArt } from './board-art.ts'

const red = { width: 1, height: 1, pixels: new Uint8Array([76]), rgba: new Uint8Array([255, 0, 0, 255]) }
const badge: RawArtOptions = {
  widthMm: 10,
  heightMm: 10,
  color: 'blue',
  outline: 'rounded',
  style: 'realistic',
  pitchMm: 2,
}

function open(options: RawArtOptions) {
  const { files, zip, stats } = buildBoardArt(red, options)
  const texts = new Map(files.map(({ name, data }) => [name, new TextDecoder().decode(data)]))
  return { names: [...texts.keys()], textOf: (name: string) => texts.get(name) ?? '', zip, stats }
}

test('the package of a badge', () => {
  // The README below shows -90 as 270, so the options are expected to bring the angle into a full
  // turn.
  const placement = { centerXmm: 5, centerYmm: 4.5, widthMm: 6, heightMm: 6, rotationDeg: -90 }
  const { names, textOf, stats } = open({ ...badge, placement })
  expect(names).toEqual([
    'artwork-settings.json',
    ...['Edge_Cuts', 'F_Cu', 'B_Cu', 'F_Mask', 'B_Mask', 'F_Silkscreen', 'B_Silkscreen'].map(
      (layer) => `gerbers/board-${layer}.gbr`,
    ),
    'board.kicad_pcb',
    'board.kicad_pro',
    'preview.svg',
    'README.txt',
  ])
  expect(stats).toMatchObject({ primitives: 4, gerberFiles: 7, minFeatureMm: 0.2, pitchMm: 2 })
  expect(textOf('README.txt')).toContain(`
Board: 10 x 10 mm, blue soldermask, rounded outline
Layers: silk
Image crop: none
Artwork centre: 5 x 4.5 mm
Artwork size: 6 x 6 mm; rotation: 270 degrees clockwise
Minimum feature: 0.2 mm (typical fab silkscreen floor is 0.15 mm)
Pitch: 2.000 mm
Primitives: 4
`)
})

test('art in colors comes as a drawing, beside files of a blank board that say so', () => {
  const { names, textOf } = open({ ...badge, colorMode: 'multicolor', printedBackground: '#00FF00' })
  expect(names[1]).toBe('color-artwork-reference.svg')
  expect(textOf('color-artwork-reference.svg')).toContain('fill="#ff0000"')
  // `D03` is the command that flashes a mark, so its absence shows that no dots were written.
  expect(textOf('gerbers/board-F_Silkscreen.gbr')).not.toContain('D03')
  expect(textOf('board.kicad_pcb')).not.toContain('(layer "F.SilkS")')
  expect(textOf('README.txt')).toMatch(/Printed background: #00ff00; .*\nCOLOR REFERENCE ONLY/)
})

test.each([
  [{ layers: ['silk'] }, 'copper edge clearance'],
  [{ layers: ['silk', 'mask'], fillCopper: false }, 'silk over copper'],
  [{ layers: ['copper'] }, 'copper edge clearance'],
  [{ layers: ['copper'], outline: 'rectangle' }, undefined],
] as [Partial<RawArtOptions>, string | undefined][])('of %j the readme tells what KiCad reports', (options, told) => {
  // `exec` finds the first note only, and the one about the edge precedes the one about
  // silkscreen. The second case therefore turns the copper fill off.
  const reported = /\((copper edge clearance|silk over copper)\)/.exec(
    open({ ...badge, ...options }).textOf('README.txt'),
  )
  expect(reported?.[1]).toBe(told)
})

// At 300 dots per inch 80 mm give 944.9, so 945 pixels. For 400 mm the limit of 4096 sets the
// scale to 10.24, and 10 mm become 102. A side of 0.1 mm would round to 0 and is held at 1.
test.each([
  [80, 50, 945, 591],
  [400, 10, 4096, 102],
  [10, 10, 118, 118],
  [4000, 0.1, 4096, 1],
])('a board of %d x %d mm is painted in %d x %d pixels', (widthMm, heightMm, width, height) => {
  expect(artImageSize(widthMm, heightMm)).toEqual({ width, height })
})

// Only the last extension goes, and folders go with either slash. Of `.png` nothing is left, so
// the name falls back to `art`.
test.each([
  ['sketches/logo.final.png', 'logo.final-board.png'],
  ['C:\\scans\\cat.jpeg', 'cat-board.png'],
  ['.png', 'art-board.png'],
  [null, 'art-board.png'],
])('the picture of %s is saved as %s', (source, name) => expect(artImageName(source)).toBe(name))
