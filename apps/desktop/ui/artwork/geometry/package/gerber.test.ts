/*
 * Checks the Gerber text itself: header and commands in order, the sharing of apertures, the turn
 * of the y axis, and which files get art or copper fill for a choice of layers.
 */
import { expect, test } from 'vitest'
import type { ArtPrimitive } from '@orvenix/model/artwork/artwork'
import { type ArtLayer, resolveArtOptions } from '@orvenix/model/artwork/options'
import { buildGerberSet, writeGerberLayer } from './gerber.ts'

const board = { widthMm: 80, heightMm: 50, color: 'green', outline: 'rectangle' } as const
const dot = (x: number, y: number, d: number): ArtPrimitive => ({ kind: 'circle', x, y, d })

test('a layer line by line', () => {
  // Without art the default options still fill the copper: a rectangle of 80 x 50 mm, flashed at
  // its centre, 40 and 25 mm in.
  const copper = buildGerberSet(resolveArtOptions(board), []).find(({ name }) => name === 'board-F_Cu.gbr')
  expect(copper?.body.split('\n')).toEqual([
    'G04 F.Cu*',
    '%TF.GenerationSoftware,Tallvine,board-art,0.1*%',
    '%TF.FileFunction,Copper,L1,Top*%',
    '%TF.FilePolarity,Positive*%',
    '%FSLAX46Y46*%',
    '%MOMM*%',
    '%LPD*%',
    'G01*',
    '%ADD10R,80X50*%',
    'D10*',
    'X40000000Y25000000D03*',
    'M02*',
    '',
  ])
})

test('marks of one size share an aperture, and lie in a frame that points up', () => {
  // Sizes are compared as written, with six decimals: 0.2000001 joins the aperture of 0.2, while
  // 0.2000006 rounds to 0.200001 and gets its own. The rectangle is flashed at x 10 + 2 and y 50 -
  // (20 + 1) = 29. The x of -0.0000004 must come out as `X0`, without a minus sign.
  const primitives: ArtPrimitive[] = [
    dot(1, 1, 0.2),
    dot(-0.0000004, 50, 0.2000001),
    { kind: 'line', x1: 0, y1: 0, x2: 10, y2: 0, w: 0.2 },
    { kind: 'rect', x: 10, y: 20, w: 4, h: 2 },
    dot(1, 1, 0.2000006),
    dot(1, 1, 0.2),
  ]
  const layer = writeGerberLayer({ functionComment: '', fileFunction: '', primitives, heightMm: 50 })
  const expected = `
    %ADD10C,0.200000*% %ADD11R,4X2*% %ADD12C,0.200001*%
    D10* X1000000Y49000000D03* X0Y0D03* X0Y50000000D02* X10000000Y50000000D01*
    D11* X12000000Y29000000D03*
    D12* X1000000Y49000000D03*
    D10* X1000000Y49000000D03*
    M02*`
  // The first eight lines are the header, which the test above covers.
  expect(layer.trim().split('\n').slice(8)).toEqual(expected.trim().split(/\s+/))
})

test.each<[ArtLayer[], art: string[], filled: string[]]>([
  [['silk'], ['F_Silkscreen'], ['F_Cu', 'B_Cu']],
  [
    ['mask', 'silk'],
    ['F_Mask', 'F_Silkscreen'],
    ['F_Cu', 'B_Cu'],
  ],
  [['copper'], ['F_Cu'], []],
])('art on %s stands in these files only, and copper fills the others of its kind', (layers, art, filled) => {
  const files = buildGerberSet(resolveArtOptions({ ...board, layers }), [dot(1, 1, 0.3)])
  // The art is found by its 0.3 mm aperture, the copper fill by that of the whole board.
  const holding = (text: string) => files.filter(({ body }) => body.includes(text)).map(({ name }) => name)
  const named = (names: string[]) => names.map((name) => `board-${name}.gbr`)
  expect([holding('C,0.300000'), holding('R,80X50')]).toEqual([named(art), named(filled)])
  expect(holding('FilePolarity,Negative')).toEqual(named(['F_Mask', 'B_Mask']))
})
